import { readdir, readlink, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { listAnswering } from './folderReach';

/** A folder and all that it lies in, but for the root, which says nothing about where something lay. */
function listUpwards(folder: string): string[] {
  const above = dirname(folder);
  return above === folder ? [] : [folder, ...listUpwards(above)];
}

/**
 * The same path in the home of `folder`, which has another user's name: what differs first is taken from
 * there, and nothing else.
 */
export function pathInHomeOf(folder: string, path: string): string {
  const [own, names] = [folder.split(sep), path.split(sep)];
  const at = names.findIndex((name, index) => name !== own[index]);
  return at === -1 ? path : [...own.slice(0, at + 1), ...names.slice(at + 1)].join(sep);
}

/**
 * Where a file may lie now, likeliest first: the more folders above it still have their names, the surer
 * it is the same file. By its bare name it is only looked for in the given folders themselves.
 */
function listPlaces(file: string, near: readonly string[]): string[] {
  const names = file.split(sep).slice(1);
  const around = [...new Set(near.flatMap(listUpwards))];
  const inTheirFolders = names
    .slice(0, -1)
    .flatMap((_, first) => around.map((folder) => join(folder, ...names.slice(first))));
  const places = [
    ...inTheirFolders,
    ...near.map((folder) => join(folder, basename(file))),
    ...near.map((folder) => pathInHomeOf(folder, file)),
  ];
  return [...new Set(places)].filter((place) => place !== file);
}

const isFile = (path: string) =>
  stat(path).then(
    (status) => status.isFile(),
    () => false,
  );

/**
 * Files name each other by whole paths, which no longer fit once all of them were moved to another
 * folder, home or computer. This finds a file that isn't where it is said to be by the way in which it
 * lies near others; null when it isn't there, either.
 */
export async function findMovedFile(path: string, near: readonly string[]): Promise<string | null> {
  const places = listPlaces(
    resolve(path),
    near.map((folder) => resolve(folder)),
  );
  const answering = await listAnswering(places.map(dirname));
  for (const place of places) {
    if (answering.has(dirname(place)) && (await isFile(place))) return place;
  }
  return null;
}

/** Below these folders, desktops make one for each disk that is plugged in. */
const placesForDisks = /^\/(media|mnt|run)\//;

const isLink = (path: string) =>
  readlink(path).then(
    () => true,
    () => false,
  );

/**
 * Whether a file that isn't there may only lie on a disk that is away. The place of such a disk is empty
 * or missing, and links to it lead nowhere. `ownFolder` is never a disk's place.
 */
export async function mayComeBack(path: string, ownFolder?: string): Promise<boolean> {
  const file = resolve(path);
  const folder = dirname(file);
  if (!(await listAnswering([folder])).has(folder)) return true;
  for (const above of listUpwards(file)) {
    const names = await readdir(above).catch(() => null);
    if (names?.length === 0) return above !== ownFolder;
    if (names) return above !== folder && placesForDisks.test(file);
    if (await isLink(above)) return true;
  }
  return placesForDisks.test(file);
}
