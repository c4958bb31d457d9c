import { resolve } from 'node:path';
import { renameProjectMedia } from './projectMedia';

/** By the path of the file that the editor shows instead, a name that leads to a disk that is away. */
type Names = ReadonlyMap<string, string>;

/** Keeps the way back to files whose disk was away when a project was opened. */
export interface AwayNames {
  noteAwayNames(projectPath: string, names: Names): void;
  /** The project as it has to be stored at `path`, after it was opened from the other one. */
  withAwayNames<T>(project: T, path: string, openedFrom: string): T;
}

export function createAwayNames(): AwayNames {
  const known = new Map<string, Names>();
  return {
    noteAwayNames: (projectPath, names) => void known.set(resolve(projectPath), names),
    withAwayNames(project, path, openedFrom) {
      const names = known.get(resolve(openedFrom));
      if (!names) return project;
      known.set(resolve(path), names);
      return names.size === 0
        ? project
        : renameProjectMedia(project, (name) => names.get(name) ?? name);
    },
  };
}
