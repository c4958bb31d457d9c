import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';

test('the desktop has a screen', () => {
  expect(execFileSync('xwininfo', ['-root'], { encoding: 'utf8' })).toContain('Width: 1920');
});
