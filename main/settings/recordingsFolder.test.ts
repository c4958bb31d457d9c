/*
 * Checks what becomes of a chosen recordings folder that is missing, lies on an absent disk or is
 * really a file. Each test puts something in the folder's place, saves the choice and then looks
 * at how resolving it ends.
 */
import { stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { UnreachableFolderError } from '../ground/folderReach';
import { createTestContext } from '../testContext';

async function choose(name: string, prepare = async (_folder: string) => {}) {
  const { directories, recordingsFolder } = createTestContext();
  const folder = join(directories.temp, name);
  await prepare(folder);
  await recordingsFolder.saveRecordingsDirectorySetting(folder);
  // Wrapped in an object, because an async function would wait for a bare promise and fail here
  // instead of in the test's own expectation.
  return { folder, resolving: recordingsFolder.resolveRecordingsDirectory() };
}

test('a chosen recordings folder that was deleted is made anew, with those above it', async () => {
  const { folder, resolving } = await choose('work/Screencasts');
  expect(await resolving).toBe(folder);
  expect((await stat(folder)).isDirectory()).toBe(true);
});

test.each([
  // The system says of a new folder there that the one above it is missing, which it isn't.
  ['on a share that isn’t connected', '/proc'],
  ['behind a link to a disk that is away', '/media/ada/stick'],
])('a recordings folder %s is out of reach', async (_, disk) => {
  // The link takes the place of `disk`, the folder above, so `films` would have to be made behind
  // it.
  const { resolving } = await choose('disk/films', async (folder) =>
    symlink(disk, join(folder, '..')),
  );
  await expect(resolving).rejects.toThrow(UnreachableFolderError);
});

test('a file in the place of the recordings folder is none', async () => {
  const { resolving } = await choose('films', (folder) => writeFile(folder, ''));
  await expect(resolving).rejects.toThrow('EEXIST');
});
