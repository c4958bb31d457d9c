import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, renameSync, unlinkSync, writeFileSync } from 'node:fs';
import { chmod, type FileHandle, lstat, open, rename, stat } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { deleteFile } from './deleteFile';
import { hasErrorCode } from './hasErrorCode';
import { makeFolder } from './makeFolder';
import { openPlainFile } from './plainFile';

/**
 * A hidden neighbour, so that the last step to the destination is a rename on one volume. Its name is short,
 * because some encrypted disks take no long ones.
 */
const partialPath = (destination: string): string =>
  join(dirname(destination), `.quillary-partial-${randomUUID()}${extname(destination)}`);

/** They are being written at the moment. */
const partials = new Set<string>();

/** Enough for all that is short, such as settings that were changed last. */
const momentMs = 500;

/** For the end of the program, after which nobody would complete them. */
export async function removePartialExports(): Promise<void> {
  const end = Date.now() + momentMs;
  while (partials.size > 0 && Date.now() < end) await sleep(10);
  await Promise.all([...partials].map(deleteFile));
}

async function refuseFolder(destination: string) {
  const status = await stat(destination).catch(() => null);
  if (status?.isDirectory()) throw new Error(`There is a folder of this name: ${destination}`);
}

/**
 * What may be done with the file that is replaced; null when there is none, or only a link. The new one has
 * to be written first, also where the old one was read-only.
 */
async function readMode(destination: string): Promise<number | null> {
  const status = await lstat(destination).catch(() => null);
  return status?.isFile() ? (status.mode & 0o777) | 0o600 : null;
}

/** The new file is readable to nobody who couldn't read the old one. */
async function keepMode(path: string, mode: number | null) {
  // Some disks know no permissions.
  if (mode !== null) await chmod(path, mode).catch(() => {});
}

/** Some systems don't rename onto a file that is locked or read-only; then the old one steps aside. */
async function replaceByHand(partial: string, destination: string) {
  const backup = partialPath(destination);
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

/**
 * The one way to write a file beside others. The destination holds its old file until the new one is
 * complete, and a link that lies there is replaced: it may have come with a stranger's film, and lead to
 * the user's own files. Where the user himself may have put a link, `followLinks` finds the file first.
 * `fill` writes to an empty file whose name nobody can know.
 */
export async function fillInPlace(
  destination: string,
  fill: (partial: string) => Promise<unknown>,
): Promise<void> {
  await refuseFolder(destination);
  await makeFolder(dirname(destination));
  const partial = partialPath(destination);
  partials.add(partial);
  try {
    const mode = await readMode(destination);
    await (await open(partial, 'wx', mode ?? undefined)).close();
    await keepMode(partial, mode);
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
export const produceInPlace = (
  destination: string,
  produce: () => Promise<string | Uint8Array>,
): Promise<void> =>
  fillInPlace(destination, async (partial) => {
    // The network places of GNOME refuse a file that could also be read.
    const file = await open(partial, 'w');
    try {
      await file.writeFile(await produce());
    } finally {
      await file.close();
    }
  });

/** For what a page waits for without going on. */
export function writeInPlaceSync(destination: string, data: Uint8Array): void {
  mkdirSync(dirname(destination), { recursive: true });
  const partial = partialPath(destination);
  try {
    writeFileSync(partial, data, { flag: 'wx' });
    renameSync(partial, destination);
  } catch (error) {
    if (existsSync(partial)) unlinkSync(partial);
    throw error;
  }
}

/**
 * The copy is readable to those who could read the file that is copied. Node's own way fails on disks that
 * know no permissions, as the network places of GNOME.
 */
async function copyInto(copy: FileHandle, source: string): Promise<void> {
  try {
    // It may have come with a stranger's film, too, and copying a pipe would never end.
    const file = await openPlainFile(source);
    await copy.chmod((await file.stat()).mode).catch(() => {});
    // In the usual small pieces, a film takes more than twice as long.
    const content = file.createReadStream({ highWaterMark: 2 ** 20 });
    await pipeline(content, copy.createWriteStream());
  } finally {
    await copy.close();
  }
}

export const copyInPlace = (source: string, destination: string): Promise<void> =>
  fillInPlace(destination, async (partial) => copyInto(await open(partial, 'w'), source));

/** Fails with "EEXIST" where anything has the name of the copy already, even a link that leads nowhere. */
export async function copyToFreeName(source: string, destination: string): Promise<void> {
  const copy = await open(destination, 'wx');
  await copyInto(copy, source).catch(async (error) => {
    await deleteFile(destination);
    throw error;
  });
}

/** Moves a finished file, also to another volume. */
export async function moveExportToDestination(source: string, destination: string): Promise<void> {
  await refuseFolder(destination);
  await makeFolder(dirname(destination));
  await keepMode(source, await readMode(destination));
  try {
    await rename(source, destination);
    return;
  } catch (error) {
    if (!hasErrorCode(error, 'EXDEV', 'EPERM', 'ENOTEMPTY', 'EEXIST')) throw error;
  }
  await copyInPlace(source, destination);
  await deleteFile(source).catch((error) => {
    console.warn(`Failed to remove a file that was copied to another volume (${source}):`, error);
  });
}
