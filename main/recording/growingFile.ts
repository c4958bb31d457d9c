import { constants } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { deleteFile } from '../ground/deleteFile';
import { hasErrorCode } from '../ground/hasErrorCode';

/**
 * The one way to begin a file that is read, or has to outlive the program, while it grows; others take their
 * place once they are complete. Whatever lies there makes room first: it may be a link to the user's own
 * files, or belong to somebody who would read along.
 */
export async function createGrowingFile(path: string): Promise<FileHandle> {
  for (;;) {
    await deleteFile(path);
    try {
      return await open(path, 'wx+');
    } catch (error) {
      // Somebody was faster.
      if (!hasErrorCode(error, 'EEXIST')) throw error;
    }
  }
}

/** One that an earlier run has left. Fails for a link. */
export const reopenGrowingFile = (path: string): Promise<FileHandle> =>
  open(path, constants.O_RDWR | constants.O_NOFOLLOW);
