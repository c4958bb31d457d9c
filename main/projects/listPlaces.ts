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

/** For projects of earlier versions: a folder that was moved with all in it has kept its name. */
function findSharedFolder(path: string, projectFolder: string): [from: string, to: string] {
  const [names, own] = [dirname(path).split(sep), projectFolder.split(sep)];
  const shared = names.findLastIndex((name) => own.includes(name));
  const to = own.slice(0, own.lastIndexOf(names[shared]!) + 1);
  return [names.slice(0, shared + 1).join(sep), to.join(sep)];
}

/** One that was renamed where it lay still lies in the same folder. */
function findRenamedFolder(path: string, projectFolder: string): [from: string, to: string] {
  const [names, own] = [dirname(path).split(sep), projectFolder.split(sep)];
  const count = own.findIndex((name, index) => name !== names[index]) + 1;
  return [names.slice(0, count).join(sep), own.slice(0, count).join(sep)];
}

/** Likeliest first. Copies come before what they were copied from, which may be deleted later. */
export function listPlaces(
  { path, projectFolder, savedIn }: NamedFile,
  home: string,
  recordingsFolders: readonly string[],
): Place[] {
  const follow = (from: string, to: string) => ({
    path: followMove(path, from, to),
    movedFrom: from,
  });
  const homes = dirname(home);
  const [user = ''] = relative(homes, path).split(sep);
  const inNewHome = follow(join(homes, user), home);
  const places = [
    path,
    ...(isOwnRecording(path) ? [projectFolder, ...recordingsFolders] : []).map((folder) =>
      join(folder, basename(path)),
    ),
  ];
  return [
    ...(savedIn === null
      ? [inNewHome, follow(...findSharedFolder(path, projectFolder))]
      : [{ path: resolve(projectFolder, relative(savedIn, path)), movedFrom: path }, inNewHome]),
    ...places.map((place) => ({ path: place, movedFrom: path })),
    ...(savedIn === null ? [follow(...findRenamedFolder(path, projectFolder))] : []),
  ];
}
