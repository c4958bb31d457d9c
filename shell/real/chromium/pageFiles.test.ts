/*
 * Checks on the real /dev/shm that the page files move there and are cleared away again; with less
 * than 2 GiB free there no link is made, and `readlink` fails.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { keepPageFilesInMemory, openPageFile } from './pageFiles';

test('the files of pages lie in memory, and leave it also after a run that was killed', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'profile-'));
  const folder = join(profile, 'Default/File System');
  await mkdir(folder, { recursive: true });
  await keepPageFilesInMemory(profile, 2 ** 40);
  const first = await readlink(folder);
  await writeFile(join(folder, 'frames'), 'name and frames');
  const file = await openPageFile(profile, 'name', 1000);
  expect(await file?.readFile('utf8')).toBe('name and frames');
  await file?.close();
  // More than the folder has room for, so the answer is null although the file is there.
  expect(await openPageFile(profile, 'name', 2 ** 50)).toBeNull();

  // The first run's cleanup was not called, just as after a kill.
  const free = await keepPageFilesInMemory(profile, 2 ** 40);
  const second = await readlink(folder);
  expect([first, second].map(existsSync)).toEqual([false, true]);
  free();
  expect(existsSync(second)).toBe(false);
});
