import { readlink } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { listProjectFiles, renameProjectFiles } from '../../bridge/records/projectFiles';
import type { MainContext } from '../context';
import { listPresent } from '../ground/folderReach';
import { homeOf } from '../ground/followMove';
import { isJsonObject } from '../ground/jsonFileStore';
import { normalizeLocalPath } from '../ground/localPaths';
import { isOwnRecording } from '../ground/recordingFiles';
import { listMovedPlaces, type Place } from './listMovedPlaces';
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

/**
 * The project as it is stored at a path: beside the whole path of each file stands the way to it from the
 * project, which holds when both are moved together.
 */
export async function withRelativePaths(project: ProjectEnvelope, projectPath: string) {
  const folder = await findProjectFolder(projectPath);
  const relativePaths = Object.fromEntries(
    listLocalNames(project).map((name) => [name, relative(folder, normalizeLocalPath(name)!)]),
  );
  const { editor, ...head } = project;
  // What the library reads stands before the edit, which can be long.
  return { ...head, relativePaths, editor };
}

/** A file as a project names it. */
export interface NamedFile {
  path: string;
  projectFolder: string;
  /** Projects of earlier versions don't have it. */
  relativePath: string | null;
}

export function readNamedFile(project: unknown, name: string, projectFolder: string): NamedFile {
  const stored = isJsonObject(project) ? project.relativePaths : undefined;
  const relativePath = isJsonObject(stored) ? stored[name] : undefined;
  return {
    path: normalizeLocalPath(name)!,
    projectFolder,
    relativePath: typeof relativePath === 'string' ? relativePath : null,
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
  const places = files.map(({ path, projectFolder, relativePath }): Place[] => {
    const folders = [projectFolder, dirname(projectFolder), ...recordingsFolders];
    return [
      { path },
      ...(relativePath === null
        ? listMovedPlaces(path, projectFolder, homeOf(directories))
        : [{ path: resolve(projectFolder, relativePath) }]),
      ...(isOwnRecording(path) ? folders : []).map((folder) => ({
        path: join(folder, basename(path)),
      })),
    ];
  });
  const present = await listPresent(
    places.flat().flatMap(({ path, movedFrom = path }) => [path, movedFrom]),
  );
  const isThere = ({ path, movedFrom }: Place) =>
    present.has(path) && (movedFrom === undefined || !present.has(movedFrom));
  return places.map((ofFile) => ofFile.find(isThere)?.path ?? null);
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
