import { dirname, relative, sep } from 'node:path';
import { followMove } from '../ground/followMove';

/** Where a file may lie now. */
export interface Place {
  path: string;
  /** It was only moved to there if this folder is gone. */
  movedFrom?: string;
}

/**
 * For projects of earlier versions, which name files by whole paths alone: one that was moved together with
 * its project still shares the name of a folder with it, or lies in the user's new home as in the old one.
 */
export function listMovedPlaces(path: string, projectFolder: string, home: string): Place[] {
  const [names, own] = [dirname(path).split(sep), projectFolder.split(sep)];
  const shared = names.findLastIndex((name) => own.includes(name));
  const homes = dirname(home);
  const [user = ''] = relative(homes, path).split(sep);
  const moves = [
    [names.slice(0, shared + 1), own.slice(0, own.lastIndexOf(names[shared]!) + 1)],
    [[homes, user], [home]],
  ] as const;
  return moves.map(([from, to]) => ({
    path: followMove(path, from.join(sep), to.join(sep)),
    movedFrom: from.join(sep),
  }));
}
