import { mkdtemp, statfs } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Directories } from './directories';

const exportFolderPrefix = 'quillary-export-';

/** Folders that a killed program has left are found by their name, and deleted later. */
export const isExportFolder = (path: string) => basename(path).startsWith(exportFolderPrefix);

/** A place with less is nearly full: a long film may need more. */
const enoughBytes = 4 * 2 ** 30;

async function findRoom(folder: string): Promise<number> {
  const disk = await statfs(folder).catch(() => null);
  return disk ? Math.min(disk.bavail * disk.bsize, enoughBytes) : 0;
}

export type ExportPlaces = Pick<Directories, 'lastingTemp' | 'userData'>;

/**
 * A new folder that only this user can look into: others shall not see what is exported. It lies on a disk,
 * because a long film doesn't fit into memory. The recordings' disk takes over when the system's folder
 * is missing, closed or nearly full.
 */
export async function createExportFolder({ lastingTemp, userData }: ExportPlaces): Promise<string> {
  const hasRoom = (await findRoom(lastingTemp)) >= (await findRoom(userData));
  const [first, second] = hasRoom ? [lastingTemp, userData] : [userData, lastingTemp];
  const createIn = (place: string) => mkdtemp(join(place, exportFolderPrefix));
  return createIn(first).catch(() => createIn(second));
}
