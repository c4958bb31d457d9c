import { open, readdir } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { listProjectFiles } from '../../bridge/records/projectFiles';
import type { MainContext } from '../context';
import { listAnswering, measurePresent } from '../ground/folderReach';
import { hasErrorCode } from '../ground/hasErrorCode';
import { normalizeLocalPath, parseJsonText } from '../ground/localPaths';
import { isOwnRecording, neededMarkPath } from '../ground/recordingFiles';
import { isLocalMedia } from './projectMedia';
import { isProjectFilePath, realpathOrResolved } from './projectPaths';
import { projectsFolderIn } from './projectsFolder';
import { isTooDeep } from './readProjectFile';
import { readProjectText } from './readProjectText';

/** The dialog for saving offers this extension, too. */
const isJsonPath = (path: string) => extname(path).toLowerCase() === '.json';

async function listProjects(
  folder: string,
  isProject: (name: string) => boolean,
): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
    if (hasErrorCode(error, 'ENOENT')) return [];
    throw error;
  });
  return entries
    .filter((entry) => entry.isFile() && isProject(entry.name))
    .map(({ name }) => join(folder, name));
}

/** The media files that a project needs to be opened as it was. */
const listMedia = (project: unknown) =>
  listProjectFiles(project)
    .filter(isLocalMedia)
    .map((name) => normalizeLocalPath(name)!);

async function readMediaPaths(projectPath: string): Promise<string[]> {
  try {
    const project = parseJsonText(await readProjectText(projectPath));
    return isTooDeep(project) ? [] : listMedia(project);
  } catch (error) {
    // The recent list also names projects that are gone, and JSON may be anything.
    if (hasErrorCode(error, 'ENOENT') || isJsonPath(projectPath)) return [];
    throw new Error(`The saved project ${projectPath} is unreadable`, { cause: error });
  }
}

/**
 * Keeps the recordings of a project that is saved or opened: nobody could find them out later when
 * it lies in another folder, or has another extension.
 */
export async function markNeededRecordings(project: unknown): Promise<void> {
  await markRecordings(await findFiles(listMedia(project)));
}

/** The files that are in reach, without links. */
async function findFiles(paths: readonly string[]): Promise<string[]> {
  return Promise.all([...(await measurePresent(paths)).keys()].map(realpathOrResolved));
}

async function markRecordings(files: readonly string[]): Promise<void> {
  const mark = async (file: string) => (await open(neededMarkPath(file), 'wx')).close();
  // It is there already, or the folder takes no files, and then nothing can be deleted from it.
  await Promise.allSettled(files.filter(isOwnRecording).map(mark));
}

interface ProjectMediaReferences {
  /**
   * The names of the recordings that projects known to the program need. Their folders don't matter: a
   * project that was moved finds its recording by name.
   */
  needed: ReadonlySet<string>;
  /** False while projects may lie on a disk that is away. */
  isComplete: boolean;
}

/** The place of a disk that is away is empty or missing. */
async function isDiskThere(folder: string): Promise<boolean> {
  const names = await readdir(folder).catch((error) => {
    if (hasErrorCode(error, 'ENOENT')) return [];
    throw error;
  });
  return names.length > 0;
}

/** Reads all projects that the program knows of, and marks the recordings that they need. */
export async function collectProjectMediaReferences({
  directories,
  activeMedia,
  recordingsFolder,
  recentProjects,
}: Pick<
  MainContext,
  'directories' | 'activeMedia' | 'recordingsFolder' | 'recentProjects'
>): Promise<ProjectMediaReferences> {
  const known = (await recordingsFolder.listKnownDirectories()).map((path) => resolve(path));
  const others = [...(await recentProjects.readRecentProjects()), activeMedia.currentProjectPath]
    .filter((path) => path !== null)
    .map((path) => resolve(path));
  const folders = new Set([...known, ...others.map(dirname)]);
  const answering = [...(await listAnswering(folders))];
  const areThere = await Promise.all(answering.map(isDiskThere));
  const there = new Set(answering.filter((_, index) => areThere[index]));

  const inFolders = known
    .filter((folder) => there.has(folder))
    .flatMap((folder) => [
      listProjects(projectsFolderIn(folder), (name) => isProjectFilePath(name) || isJsonPath(name)),
      listProjects(folder, isProjectFilePath),
    ]);
  const projects = new Set([
    ...(await Promise.all(inFolders)).flat(),
    ...others.filter((path) => there.has(dirname(path))),
  ]);
  const media: string[] = [];
  // One after another, because all of them together may not fit into memory.
  for (const project of projects) media.push(...(await readMediaPaths(project)));
  const names = new Set(media.map((path) => basename(path)).filter(isOwnRecording));
  const moved = known.flatMap((folder) => [...names].map((name) => join(folder, name)));
  const files = await findFiles([...media, ...moved]);
  await markRecordings(files);
  const missing = [...folders].filter((folder) => !there.has(folder));
  return {
    needed: new Set([...names, ...files.map((path) => basename(path))]),
    // The program's own folder only has no recordings yet.
    isComplete: missing.every((folder) => folder === directories.defaultRecordings),
  };
}
