/*
 * Tests how exports are streamed into temp files and how those files are cleaned up. A page opens
 * a stream, writes pieces at positions and closes or aborts it, after which the temp file is kept,
 * discarded or removed. The tests compare the answers with what really lies in the temp folder,
 * covering cancelled exports, closed windows, a quit and folders left by an earlier run.
 */
import { existsSync } from 'node:fs';
import {
  chmod,
  chown,
  mkdir,
  readdir,
  readFile,
  rm,
  stat,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createTestContext } from '../testContext';
import { createManagedExportTemps, removeAbandonedExports } from './managedExportTemps';
import { registerExportStreamIpc } from './registerExportStreamIpc';

const bytes = (...values: number[]) => Uint8Array.from(values);

/**
 * The registry of temp files is made here and handed back, so tests can ask it directly whether a
 * path is still managed.
 */
function start() {
  const context = createTestContext();
  const temps = createManagedExportTemps();
  registerExportStreamIpc(context, temps);
  const page = context.page();
  const open = async (extension?: string) => {
    const { streamId = '', tempPath = '' } = await page.request('export-stream-open', {
      extension,
    });
    return { streamId, tempPath };
  };
  return {
    ...context,
    temps,
    page,
    open,
    leftovers: () => readdir(context.directories.lastingTemp),
  };
}

test('pieces land at their positions, also over each other and beyond the end', async () => {
  const { page, open, temps } = start();
  const { streamId, tempPath } = await open();
  const write = (position: number, data: Uint8Array) =>
    page.request('export-stream-write', streamId, position, data);
  // Sent without waiting in between, yet the later piece has to win where two overlap: positions 2
  // and 3 end up as 2, not 1. Nothing is written at position 5, which reads as 0.
  await Promise.all([write(0, bytes(1, 1, 1, 1)), write(6, bytes(3)), write(2, bytes(2, 2, 2))]);
  expect(await write(-1, bytes(9))).toMatchObject({ success: false });
  // 7 is the end of the furthest piece, at position 6 with one byte; the pieces add up to 8 bytes.
  expect(await page.request('export-stream-close', streamId)).toEqual({
    success: true,
    tempPath,
    bytesWritten: 7,
  });
  expect([...(await readFile(tempPath))]).toEqual([1, 1, 2, 2, 2, 0, 3]);
  expect(temps.isManagedExportTemp(join(tempPath, '..', 'other', '..', basename(tempPath)))).toBe(
    true,
  );
  // Closing forgets the stream, so a second close and a late write get the same answer as an
  // unknown id.
  const gone = { success: false, error: `Error: Export stream not found: ${streamId}` };
  expect(await page.request('export-stream-close', streamId)).toEqual(gone);
  expect(await write(0, bytes(1))).toEqual(gone);
});

test('an export that is cancelled while its last pieces are written leaves nothing', async () => {
  const { page, open, temps, leftovers } = start();
  const { streamId, tempPath } = await open();
  const writes = [0, 1, 2].map((position) =>
    page.request('export-stream-write', streamId, position, bytes(position)),
  );
  // Neither request is awaited before the next is sent, so the abort arrives while the close and
  // the writes may still be under way. It wins: the close also reports no file and no bytes.
  const closed = page.request('export-stream-close', streamId);
  const aborted = page.request('export-stream-close', streamId, { abort: true });
  expect(await aborted).toEqual({ success: true, tempPath: null, bytesWritten: 0 });
  expect(await closed).toEqual(await aborted);
  // Waited for so that a late write can't bring the file back after the check; whether the writes
  // succeeded is left open.
  await Promise.all(writes);
  expect(await leftovers()).toEqual([]);
  expect(temps.isManagedExportTemp(tempPath)).toBe(false);
});

// Covers capitals, a space, a dot, a path, nothing at all, and too many characters: "ninechars" is
// plain lower case and fails by its length alone.
test.each(['MP4', 'a b', 'tar.gz', '../x', '', 'ninechars'])(
  'the extension %j is refused',
  async (extension) => {
    const { page, leftovers } = start();
    expect(await page.request('export-stream-open', { extension })).toEqual({
      success: false,
      error: `Error: Invalid export stream extension: ${extension}`,
    });
    // The refusal comes before anything is created on disk.
    expect(await leftovers()).toEqual([]);
  },
);

test('without the system’s folder a film is written beside the recordings', async () => {
  const { open, directories, page } = start();
  await rm(directories.lastingTemp, { recursive: true });
  const { streamId, tempPath } = await open();
  // The film lies in a folder of its own, hence two steps up to the user data folder.
  expect(dirname(dirname(tempPath))).toBe(directories.userData);
  // The mask strips the file type from the mode and leaves the permissions, which admit the owner
  // alone.
  expect((await stat(dirname(tempPath))).mode & 0o777).toBe(0o700);
  await page.request('export-stream-close', streamId);
  expect(await page.request('discard-exported-temp', tempPath)).toEqual({ success: true });
  // Discarding takes that folder along, not just the film in it.
  expect(existsSync(dirname(tempPath))).toBe(false);
});

test('only files that exports made can be discarded, and once', async () => {
  const { page, open, directories, leftovers } = start();
  const { streamId, tempPath } = await open('gif');
  await page.request('export-stream-close', streamId);
  // Lies in the same temp folder, so its place alone must not make it discardable.
  const foreign = join(directories.lastingTemp, 'foreign.mp4');
  await writeFile(foreign, '');
  const refused = { success: false, error: 'Temp path is not an app-managed export temp' };
  const discard = (path: string) => page.request('discard-exported-temp', path);
  expect(await discard(foreign)).toEqual(refused);
  expect(await discard('')).toEqual({ success: false, error: 'Invalid temp path' });
  expect(await discard(tempPath)).toEqual({ success: true });
  expect(await discard(tempPath)).toEqual(refused);
  expect(await leftovers()).toEqual(['foreign.mp4']);
});

test('what a closed window was writing is deleted, what it had finished stays until the quit', async () => {
  const { page, open, shell, leftovers } = start();
  const finished = await open();
  await page.request('export-stream-close', finished.streamId);
  const unfinished = await open();
  page.window.close();
  // Closing a window has no answer to await, so the test polls until the cleanup has run.
  await vi.waitFor(() => expect(existsSync(dirname(unfinished.tempPath))).toBe(false));
  expect(existsSync(finished.tempPath)).toBe(true);

  // A second window opens a stream and leaves it unfinished, so the quit has to deal with one
  // finished and one open file.
  const other = await shell.channels.request(
    shell.windows.create({ bounds: { x: 0, y: 0, width: 9, height: 9 } }),
    'export-stream-open',
  );
  expect(other).toMatchObject({ success: true });
  shell.app.quit();
  await shell.app.cleanup;
  expect(await leftovers()).toEqual([]);
});

test('what a killed program has left goes after a day, and nothing else', async () => {
  const { directories, leftovers } = start();
  // A folder can be given to another owner by root alone. For anyone else the "foreign" folder
  // stays their own, counts as abandoned like "old" and is deleted, so the expected list depends
  // on this.
  const isRoot = process.getuid?.() === 0;
  // 25 hours, just past the limit of a day.
  const yesterday = new Date(Date.now() - 25 * 60 * 60 * 1000);
  const names = ['old', 'new', 'open', 'foreign'].map((name) => `quillary-export-${name}`);
  // One folder for each reason to delete or spare: "old" fits in every respect and goes, "new" is
  // too recent, "open" can be written by others, "foreign" has another owner, and "photos" lacks
  // the name of an export.
  for (const name of [...names, 'photos']) {
    const folder = join(directories.lastingTemp, name);
    await mkdir(folder, { mode: 0o700 });
    await writeFile(join(folder, 'film.mp4'), '');
    // Others may have put links to the user's own files into these two.
    if (name === 'quillary-export-open') await chmod(folder, 0o777);
    if (name === 'quillary-export-foreign' && isRoot) await chown(folder, 65534, 65534);
    // Has to come after the film is written, because creating a file inside a folder sets the
    // folder's time to the present.
    if (name !== 'quillary-export-new') await utimes(folder, yesterday, yesterday);
  }
  await removeAbandonedExports([directories.lastingTemp]);
  expect(await leftovers()).toEqual([
    'photos',
    // Only root can give a folder away.
    ...(isRoot ? ['quillary-export-foreign'] : []),
    'quillary-export-new',
    'quillary-export-open',
  ]);
});
