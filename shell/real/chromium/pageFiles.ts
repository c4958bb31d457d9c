import { rmSync } from 'node:fs';
import {
  type FileHandle,
  lstat,
  mkdtemp,
  open,
  readdir,
  readlink,
  rm,
  statfs,
  symlink,
} from 'node:fs/promises';
import { freemem } from 'node:os';
import { join } from 'node:path';

/** Where the browser keeps the files of pages, under names of its own. */
const findFolder = (profileFolder: string) => join(profileFolder, 'Default', 'File System');

/** A folder whose files the system keeps in memory. Every user can write there. */
const memoryFolder = '/dev/shm/';
const ownBeginning = `${memoryFolder}quillary-`;

/** An export of a large film in many threads takes a third of it. */
const neededRoom = 2 * 2 ** 30;

async function measureRoom(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}

/** What a program that was killed has left in memory. */
async function removeLeftOver(folder: string): Promise<void> {
  const target = await readlink(folder).catch(() => '');
  const status = target.startsWith(ownBeginning) ? await lstat(target).catch(() => null) : null;
  if (status?.uid === process.getuid!()) await rm(target, { recursive: true, force: true });
  await rm(folder, { recursive: true, force: true });
}

/**
 * Lets the files of pages lie in memory, because pictures go through them to x264: a home on a slow disk
 * would let through only a few each second. Pages keep nothing there for the next start. Answers how to
 * free the memory; where there is little of it, the files stay in the profile.
 */
export async function keepPageFilesInMemory(
  profileFolder: string,
  freeBytes = freemem(),
): Promise<() => void> {
  const folder = findFolder(profileFolder);
  try {
    await removeLeftOver(folder);
    if (Math.min(await measureRoom(memoryFolder), freeBytes) < neededRoom) return () => {};
    // Nobody else can enter it.
    const target = await mkdtemp(ownBeginning);
    await symlink(target, folder);
    return () => {
      for (const path of [target, folder]) rmSync(path, { recursive: true, force: true });
    };
  } catch (error) {
    console.warn('The pictures of recordings and exports go through the disk:', error);
    return () => {};
  }
}

async function beginsWith(file: FileHandle, beginning: Buffer): Promise<boolean> {
  const { buffer } = await file.read(Buffer.alloc(beginning.length), 0, beginning.length, 0);
  return buffer.equals(beginning);
}

/** See `ShellApp.openPageFile`. */
export async function openPageFile(
  profileFolder: string,
  beginning: string,
  neededBytes = 0,
): Promise<FileHandle | null> {
  const folder = findFolder(profileFolder);
  const room = await measureRoom(folder).catch(() => 0);
  if (room < neededBytes) return null;
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    if (!entry.isFile()) continue;
    // The browser deletes others of its files meanwhile.
    const file = await open(join(entry.parentPath ?? entry.path, entry.name)).catch(() => null);
    if (!file) continue;
    if (await beginsWith(file, Buffer.from(beginning))) return file;
    await file.close();
  }
  return null;
}
