import { dirname, join, resolve } from 'node:path';
import type { Directories } from '../ground/directories';
import { listAnswering } from '../ground/folderReach';
import { createJsonFile, isJsonObject } from '../ground/jsonFileStore';
import { exists } from '../ground/localPaths';
import { findMovedFile, mayComeBack } from '../ground/movedFiles';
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

  /** Once a whole home was moved, its projects are found under their new paths. */
  async function followMovedProjects() {
    const paths = readPaths(await file.read());
    const answering = await listAnswering(paths.map(dirname));
    const found = new Map<string, string[]>();
    const find = async (path: string) => {
      if (!answering.has(dirname(path)) || (await exists(path))) return;
      const present = await findMovedFile(path, [userData]);
      if (present) found.set(path, (await mayComeBack(path)) ? [present, path] : [present]);
    };
    await Promise.all(paths.map(find));
    if (found.size === 0) return;
    await changeRecentProjects((now) => now.flatMap((path) => found.get(path) ?? path));
  }
  let followed: Promise<void> | undefined;

  return {
    async readRecentProjects() {
      followed ??= followMovedProjects().catch((error) =>
        console.error('Failed to find moved projects:', error),
      );
      await followed;
      return readPaths(await file.read());
    },
    changeRecentProjects,
    async rememberRecentProject(path) {
      if (!isProjectFilePath(path)) return;
      await changeRecentProjects((paths) => [path, ...paths]).catch((error) =>
        console.error('Failed to update the recent projects:', error),
      );
    },
  };
}
