import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { followMove } from '../ground/followMove';
import { isOwnRecording } from '../ground/recordingFiles';
import type { NamedFile } from './projectMedia';

/** Where a file may lie now. */
interface Place {
  path: string;
  /** While this is still there, the place may hold another file of that name, unless it is a copy. */
  movedFrom: string;
}

const follow = (path: string, from: string, to: string): Place => ({
  path: followMove(path, from, to),
  movedFrom: from,
});

/** A folder with all those that it lies in. */
const withAbove = (folder: string): string[] =>
  dirname(folder) === folder ? [] : [folder, ...withAbove(dirname(folder))];

/** For projects of earlier versions: a folder that was moved with all in it has kept its name or its place. */
const listMoves = (path: string, projectFolder: string) =>
  withAbove(dirname(path)).flatMap((from) =>
    withAbove(projectFolder)
      .filter((to) => basename(from) === basename(to) || dirname(from) === dirname(to))
      .map((to) => follow(path, from, to)),
  );

/** Likeliest first. Copies come before what they were copied from, which may be deleted later. */
export function listPlaces(
  { path, projectFolder, savedIn }: NamedFile,
  home: string,
  recordingsFolders: readonly string[],
): Place[] {
  const homes = dirname(home);
  const [user = ''] = relative(homes, path).split(sep);
  const inNewHome = follow(path, join(homes, user), home);
  const places = [
    path,
    ...(isOwnRecording(path) ? [projectFolder, ...recordingsFolders] : []).map((folder) =>
      join(folder, basename(path)),
    ),
  ];
  return [
    ...(savedIn === null
      ? [inNewHome, ...listMoves(path, projectFolder)]
      : [{ path: resolve(projectFolder, relative(savedIn, path)), movedFrom: path }, inNewHome]),
    ...places.map((place) => ({ path: place, movedFrom: path })),
  ];
}
