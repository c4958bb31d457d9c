import { unlink } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { hasErrorCode } from './hasErrorCode';

const lockedTries = 5;

/**
 * Deletes one file, or a link but never what it leads to; one that is gone already is no failure.
 * Node's `rm` must not be used for this: in a folder that several people share, it goes through a link
 * that belongs to somebody else, and deletes the user's own files behind it.
 */
export async function deleteFile(path: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      await unlink(path);
      return;
    } catch (error) {
      if (hasErrorCode(error, 'ENOENT')) return;
      // What was written a moment ago may still be locked.
      if (!hasErrorCode(error, 'EBUSY') || tries === lockedTries) throw error;
      await wait(200);
    }
  }
}
