import { dirname, join, relative, resolve, sep } from 'node:path';
import type { Directories } from './directories';
import { isPathInside } from './localPaths';

/** The settings lie in a folder for those of all programs, such as `~/.config`. */
export const homeOf = ({ userData }: Pick<Directories, 'userData'>) => dirname(dirname(userData));

/** Where a path leads after a folder was moved, if it lies in there. */
export function followMove(path: string, from: unknown, to: string): string {
  const hasMoved = typeof from === 'string' && isPathInside(path, from);
  return hasMoved ? join(to, relative(from, path)) : resolve(path);
}

/**
 * Which folder may have been moved with a file and a project that names it by its whole path alone, as
 * earlier versions did: one whose name both still share, or the home. It was only moved if it is gone.
 */
export function listMoves(path: string, projectFolder: string, home: string) {
  const [names, own] = [path.split(sep), projectFolder.split(sep)];
  const shared = names.findLastIndex(
    (name, index) => index < names.length - 1 && own.includes(name),
  );
  const homes = dirname(home);
  return [
    {
      from: names.slice(0, shared + 1).join(sep),
      to: own.slice(0, own.lastIndexOf(names[shared]!) + 1).join(sep),
    },
    { from: join(homes, relative(homes, path).split(sep)[0]!), to: home },
  ];
}
