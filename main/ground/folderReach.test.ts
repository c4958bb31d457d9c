/*
 * Puts a slow `stat` first in `PATH`, to check that lateness alone doesn't count against a disk.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { isDiskAnswering } from './folderReach';

test('a folder is in reach on a computer that is too busy to answer anything soon', async () => {
  const programs = await mkdtemp(join(tmpdir(), 'quillary-busy-'));
  onTestFinished(() => rm(programs, { recursive: true }));
  // At 2 seconds a second scout starts; it ends at 4.5, after the first one's answer at 2.5.
  await writeFile(join(programs, 'stat'), '#!/bin/sh\nsleep 2.5\n', { mode: 0o755 });
  vi.stubEnv('PATH', `${programs}:${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(await isDiskAnswering(programs)).toBe(true);
});
