import { lstat, rm } from 'node:fs/promises';
import { deleteFile } from './deleteFile';

/** Where a system has no such numbers, every user has a temporary folder of his own. */
const ownUserId = process.getuid?.() ?? null;

/**
 * Deletes a file, or a folder with all that is in it, from the temporary folder. Everybody can write
 * there, and may have put something of the same name in its place. So what belongs to others stays,
 * and so does a folder that others can write to: the links in it may lead to the user's own files.
 */
export async function deleteTemporary(path: string): Promise<void> {
  const status = await lstat(path).catch(() => null);
  if (!status || (ownUserId !== null && status.uid !== ownUserId)) return;
  if (!status.isDirectory()) return deleteFile(path);
  const isOpenToOthers = ownUserId !== null && (status.mode & 0o022) !== 0;
  if (!isOpenToOthers) await rm(path, { recursive: true, force: true });
}
