import { randomUUID } from 'node:crypto';
import { copyFile, open, rename, stat } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { deleteFile } from './deleteFile';
import { hasErrorCode } from './hasErrorCode';
import { makeFolder } from './makeFolder';

/** Together with everything around it, this stays below the 255 bytes that a name may have. */
const longestNameBytes = 180;

function shorten(name: string): string {
  const start = Buffer.from(name).subarray(0, longestNameBytes).toString();
  // The cut may have gone through a letter.
  return start.replace(/\uFFFD+$/, '');
}

/** A hidden neighbour, so that the last step to the destination is a rename on one volume. */
function partialExportPath(destination: string): string {
  const { dir, name, ext } = parse(destination);
  return join(dir, `.quillary-partial-${shorten(name)}-${randomUUID().slice(0, 8)}${ext}`);
}

/** They are being written at the moment. */
const partials = new Set<string>();

/** For the end of the program, after which nobody would complete them. */
export async function removePartialExports(): Promise<void> {
  await Promise.all([...partials].map(deleteFile));
}

async function refuseFolder(destination: string) {
  const status = await stat(destination).catch(() => null);
  if (status?.isDirectory()) throw new Error(`There is a folder of this name: ${destination}`);
}

/** Some systems don't rename onto a file that is locked or read-only; then the old one steps aside. */
async function replaceByHand(partial: string, destination: string) {
  const backup = partialExportPath(destination);
  const hadFile = await rename(destination, backup).then(
    () => true,
    (error) => {
      if (hasErrorCode(error, 'ENOENT')) return false;
      throw error;
    },
  );
  try {
    await rename(partial, destination);
  } catch (error) {
    if (hadFile) await rename(backup, destination).catch(() => undefined);
    throw error;
  }
  if (!hadFile) return;
  await deleteFile(backup).catch((error) => {
    console.warn(`[export] Failed to remove backup file after replace (${backup}):`, error);
  });
}

/** The destination holds its old file until the new one is complete. */
async function fillInPlace(destination: string, fill: (partial: string) => Promise<void>) {
  const partial = partialExportPath(destination);
  partials.add(partial);
  try {
    await fill(partial);
    await rename(partial, destination).catch((error) => {
      if (!hasErrorCode(error, 'EEXIST', 'EPERM')) throw error;
      return replaceByHand(partial, destination);
    });
  } catch (error) {
    await deleteFile(partial).catch(() => undefined);
    throw error;
  } finally {
    partials.delete(partial);
  }
}

export const writeInPlace = (destination: string, data: string | Uint8Array): Promise<void> =>
  produceInPlace(destination, async () => data);

/** Asks for the content once it is sure that the file can be written: it may cost the user something. */
export async function produceInPlace(
  destination: string,
  produce: () => Promise<string | Uint8Array>,
): Promise<void> {
  await refuseFolder(destination);
  await makeFolder(dirname(destination));
  await fillInPlace(destination, async (partial) => {
    const file = await open(partial, 'w');
    try {
      await file.writeFile(await produce());
    } finally {
      await file.close();
    }
  });
}

/** Moves a finished export, also to another volume. */
export async function moveExportToDestination(source: string, destination: string): Promise<void> {
  await refuseFolder(destination);
  await makeFolder(dirname(destination));
  try {
    await rename(source, destination);
    return;
  } catch (error) {
    if (!hasErrorCode(error, 'EXDEV', 'EPERM', 'ENOTEMPTY', 'EEXIST')) throw error;
  }
  await fillInPlace(destination, (partial) => copyFile(source, partial));
  await deleteFile(source).catch((error) => {
    console.warn(`[export] Failed to remove temp file after cross-volume copy (${source}):`, error);
  });
}
