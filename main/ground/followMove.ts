import { dirname, relative, resolve } from 'node:path';
import type { Directories } from './directories';
import { isPathInside } from './localPaths';

/** The settings lie in a folder for those of all programs, such as `~/.config`. */
export const homeOf = ({ userData }: Pick<Directories, 'userData'>) => dirname(dirname(userData));

/** Where a path leads after a folder was moved, if it lies in there. */
export function followMove(path: string, from: unknown, to: string): string {
  const hasMoved = typeof from === 'string' && isPathInside(path, from);
  return hasMoved ? resolve(to, relative(from, path)) : resolve(path);
}
