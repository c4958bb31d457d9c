import { join, resolve } from 'node:path';
import type { Directories } from '../ground/directories';
import { createJsonFile, isJsonObject } from '../ground/jsonFileStore';
import { isProjectFilePath } from './projectPaths';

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

function readPaths(stored: unknown): string[] {
  const paths = isJsonObject(stored) && Array.isArray(stored.paths) ? stored.paths : [];
  return paths.filter((path): path is string => typeof path === 'string' && path.trim() !== '');
}

export function createRecentProjects({ userData }: Pick<Directories, 'userData'>): RecentProjects {
  const file = createJsonFile(join(userData, 'recent-projects.json'));
  const changeRecentProjects: RecentProjects['changeRecentProjects'] = (next) =>
    file.change((stored) => {
      const paths = next(readPaths(stored)).map((path) => resolve(path));
      return { paths: [...new Set(paths)].slice(0, limit) };
    });
  return {
    readRecentProjects: async () => readPaths(await file.read()),
    changeRecentProjects,
    async rememberRecentProject(path) {
      if (!isProjectFilePath(path)) return;
      await changeRecentProjects((paths) => [path, ...paths]).catch((error) =>
        console.error('Failed to update the recent projects:', error),
      );
    },
  };
}
