/*
 * Checks that `FrameFile.create` starts another try when the first one hangs, with a stub in place
 * of the browser's private file system.
 */
import { expect, test, vi } from 'vitest';
import { FrameFile } from './FrameFile';

test('a file whose creation the browser never answers doesn’t hold up its thread for ever', async () => {
  const access = { write: (bytes: Uint8Array) => bytes.length, close() {} };
  // Only the first request hangs; the second, made once `CREATION_MS` has passed, gets its handle.
  const getFileHandle = vi
    .fn(async () => ({ createSyncAccessHandle: async () => access }))
    .mockReturnValueOnce(new Promise(() => {}));
  const folder = { getFileHandle };
  const getDirectory = async () => ({ getDirectoryHandle: async () => folder });
  vi.stubGlobal('navigator', { storage: { getDirectory } });
  expect(await FrameFile.create()).toBeInstanceOf(FrameFile);
});
