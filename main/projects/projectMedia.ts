import { readlink } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { listProjectFiles, renameProjectFiles } from '../../bridge/records/projectFiles';
import type { MainContext } from '../context';
import { measurePresent } from '../ground/folderReach';
import { homeOf } from '../ground/followMove';
import { isJsonObject } from '../ground/jsonFileStore';
import { normalizeLocalPath } from '../ground/localPaths';
import { listPlaces } from './listPlaces';
import type { ProjectEnvelope } from './projectEnvelope';

/** False for colours, for what lies in the web, and for the backgrounds that the program brings along. */
export function isLocalMedia(name: unknown): name is string {
  const path = normalizeLocalPath(name);
  return path !== null && /^(\/|\\\\|[a-z]:[\\/])/i.test(path) && !path.startsWith('/wallpapers/');
}

const listLocalNames = (project: unknown) => [
  ...new Set(listProjectFiles(project).filter(isLocalMedia)),
];

/** Where the relative paths of a project begin, also when it is reached by a link. */
export async function findProjectFolder(projectPath: string): Promise<string> {
  const target = await readlink(projectPath).catch(() => '');
  return dirname(resolve(dirname(projectPath), target || projectPath));
}

/** The project as it is stored at a path: from the folder it lies in, the way leads to all that it names. */
export async function withFolder({ editor, ...head }: ProjectEnvelope, projectPath: string) {
  // What the library reads stands before the edit, which can be long.
  return { ...head, savedIn: await findProjectFolder(projectPath), editor };
}

/** A file as a project names it. */
export interface NamedFile {
  path: string;
  projectFolder: string;
  /** Where the project lay when it was saved; earlier versions didn’t store it. */
  savedIn: string | null;
}

export function readNamedFile(project: unknown, name: string, projectFolder: string): NamedFile {
  const savedIn = isJsonObject(project) ? project.savedIn : undefined;
  return {
    path: normalizeLocalPath(name)!,
    projectFolder,
    savedIn: typeof savedIn === 'string' ? savedIn : null,
  };
}

/**
 * Where files lie now that projects name; null for those that are gone. Only the program's own recordings
 * are looked for by name: no two have the same.
 */
export async function findNamedFiles(
  files: readonly NamedFile[],
  { recordingsFolder, directories }: Pick<MainContext, 'recordingsFolder' | 'directories'>,
): Promise<(string | null)[]> {
  const recordingsFolders = await recordingsFolder.listKnownDirectories();
  const home = homeOf(directories);
  const places = files.map((file) => listPlaces(file, home, recordingsFolders));
  const sizes = await measurePresent(
    places.flat().flatMap(({ path, movedFrom }) => [path, movedFrom]),
  );
  return files.map(({ path }, index) => {
    const place = places[index]!.find(
      ({ path: place, movedFrom }) =>
        sizes.has(place) && (!sizes.has(movedFrom) || sizes.get(place) === sizes.get(path)),
    );
    return place?.path ?? null;
  });
}

/** Puts in place of every file that was moved the path that it has now. */
export async function findProjectMedia<T>(
  project: T,
  projectPath: string,
  context: Pick<MainContext, 'recordingsFolder' | 'directories'>,
): Promise<T> {
  const folder = await findProjectFolder(projectPath);
  const names = listLocalNames(project);
  const files = names.map((name) => readNamedFile(project, name, folder));
  const found = await findNamedFiles(files, context);
  const moved = new Map(
    names.flatMap((name, index) => {
      const path = found[index];
      return path && path !== files[index]!.path ? [[name, path]] : [];
    }),
  );
  return renameProjectFiles(project, (name) => moved.get(name) ?? name);
}
