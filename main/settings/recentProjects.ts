import { extname, join, resolve } from 'node:path';
import type { Directories } from '../ground/directories';
import { followMove, homeOf } from '../ground/followMove';
import { createJsonFile, isJsonObject } from '../ground/jsonFileStore';

/** Enough for every project that lies outside of the known folders: nothing else tells of them. */
const limit = 1000;

/** The projects that were opened or saved last, newest first. */
export interface RecentProjects {
  readRecentProjects(): Promise<string[]>;
  /** Replaces the list by what `next` makes of it, without losing a change made meanwhile. */
  changeRecentProjects(next: (paths: string[]) => string[]): Promise<void>;
  /** Never fails: the project itself was opened or saved. */
  rememberRecentProject(path: string): Promise<void>;
}

export function createRecentProjects(directories: Pick<Directories, 'userData'>): RecentProjects {
  const file = createJsonFile(join(directories.userData, 'recent-projects.json'));
  const home = homeOf(directories);
  const readPaths = (stored: unknown) => {
    if (!isJsonObject(stored) || !Array.isArray(stored.paths)) return [];
    return stored.paths
      .filter((path): path is string => typeof path === 'string' && path.trim() !== '')
      .map((path) => followMove(path, stored.home, home));
  };
  const changeRecentProjects: RecentProjects['changeRecentProjects'] = (next) =>
    file.change((stored) => {
      const paths = next(readPaths(stored)).map((path) => resolve(path));
      return { paths: [...new Set(paths)].slice(0, limit), home };
    });

  return {
    readRecentProjects: async () => readPaths(await file.read()),
    changeRecentProjects,
    async rememberRecentProject(path) {
      if (extname(path).toLowerCase() !== '.quillary') return;
      await changeRecentProjects((paths) => [path, ...paths]).catch((error) =>
        console.error('Failed to update the recent projects:', error),
      );
    },
  };
}
