import { basename, dirname, join, relative, resolve } from 'node:path';
import { isOwnRecording } from '../ground/recordingFiles';
import type { NamedFile } from './projectMedia';

/** Where a file may lie now. */
interface Place {
  path: string;
  /** While this is still there, the place may hold another file of that name, unless it is a copy. */
  movedFrom: string;
}

/** A folder with all those that it lies in. */
const withAbove = (folder: string): string[] =>
  dirname(folder) === folder ? [] : [folder, ...withAbove(dirname(folder))];

/**
 * A folder that was moved with all in it has kept its name or its place. `folder` lies in there now. The
 * more of a path is found again, and the nearer to `folder`, the less likely is it another file's.
 */
const listMoves = (path: string, folder: string): Place[] =>
  withAbove(dirname(path))
    .reverse()
    .flatMap((from) =>
      withAbove(folder)
        .filter((to) => (basename(from) === basename(to)) !== (dirname(from) === dirname(to)))
        .map((to) => ({ path: resolve(to, relative(from, path)), movedFrom: from })),
    );

/** Likeliest first. Copies come before what they were copied from, which may be deleted later. */
export function listPlaces(
  { path, projectFolder, savedIn }: NamedFile,
  home: string,
  recordingsFolders: readonly string[],
): Place[] {
  const inHome = listMoves(path, home);
  const places = [
    path,
    ...(isOwnRecording(path) ? [projectFolder, ...recordingsFolders] : []).map((folder) =>
      join(folder, basename(path)),
    ),
  ];
  return [
    ...(savedIn === null
      ? [...inHome, ...listMoves(path, projectFolder)]
      : [{ path: resolve(projectFolder, relative(savedIn, path)), movedFrom: path }, ...inHome]),
    ...places.map((place) => ({ path: place, movedFrom: path })),
  ];
}
