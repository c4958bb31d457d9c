/*
 * Tells whether recordings can be saved by writing a small file into their folder and deleting it
 * again.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { IpcResult } from '../../bridge/records/ipcResult';
import { deleteFile } from '../ground/deleteFile';
import { writeInPlace } from '../ground/replaceFile';
import type { RecordingsFolder } from '../settings/recordingsFolder';

/** Found out by writing: permissions alone don't tell of a full or write-protected disk. */
export async function checkRecordingsFolder(
  folders: Pick<RecordingsFolder, 'resolveRecordingsDirectory' | 'listKnownDirectories'>,
): Promise<IpcResult<{ path: string }>> {
  try {
    const path = await folders.resolveRecordingsDirectory();
    // The random part keeps two checks at once from sharing a file.
    const trial = join(path, `.quillary-trial-${randomUUID()}`);
    try {
      await writeInPlace(trial, 'Recordings can be saved here.');
    } finally {
      // A throw from here would replace the error of the write, or turn a success into a failure.
      await deleteFile(trial).catch(() => {});
    }
    return { success: true, path };
  } catch (error) {
    // Finding the folder may be what failed, so the path comes from the known ones.
    const [path] = await folders.listKnownDirectories();
    return { success: false, path, error: String(error) };
  }
}
