/*
 * Checks that both the full list of switches and the short one for a second call hold
 * `--test-type`, whether or not the program runs as root.
 */
import { expect, test } from 'vitest';
import { browserArguments, commonArguments } from './switches';

test.each([true, false])('no window begins with a warning about switches (root: %s)', (isRoot) => {
  const settings = {
    profileFolder: '/profile',
    pagePort: 1,
    scaleFactor: 1,
    isHeadless: false,
    isRoot,
    hasLittleSharedMemory: false,
    hasGraphicsCard: true,
    captureSwitches: [],
    requested: new Map(),
  };
  expect(browserArguments(settings)).toContain('--test-type');
  expect(commonArguments(settings)).toContain('--test-type');
});
