import { readdir, writeFile } from 'node:fs/promises';
import { extname, join, resolve } from 'node:path';
import type { MainContext } from '../context';
import { hasErrorCode } from '../ground/hasErrorCode';
import { isJsonObject } from '../ground/jsonFileStore';
import { normalizeLocalPath, parseJsonText, realpathOrNull } from '../ground/localPaths';
import { isOwnRecording, neededMarkPath } from '../ground/recordingFiles';
import { isProjectFilePath } from './projectPaths';
import { readProjectText } from './readProjectText';
import { createRecentProjects } from './recentProjects';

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
function listMedia(project: unknown): string[] {
  if (!isJsonObject(project)) return [];
  const editor = isJsonObject(project.editor) ? project.editor : {};
  const sounds = Array.isArray(editor.audioRegions) ? editor.audioRegions : [];
  return [
    project.videoPath,
    isJsonObject(editor.webcam) ? editor.webcam.sourcePath : null,
    ...sounds.map((sound) => (isJsonObject(sound) ? sound.audioPath : null)),
  ]
    .map(normalizeLocalPath)
    .filter((path) => path !== null);
}

async function readMediaPaths(projectPath: string): Promise<string[]> {
  try {
    return listMedia(parseJsonText(await readProjectText(projectPath)));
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
  const recordings = listMedia(project).filter(isOwnRecording);
  const mark = async (path: string) => {
    const file = await realpathOrNull(path);
    if (file !== null) await writeFile(neededMarkPath(file), '', { flag: 'wx' });
  };
  // It is there already, or the folder takes no files, and then nothing can be deleted from it.
  await Promise.allSettled(recordings.map(mark));
}

/** Every media file, and what it links to, that a project known to the program needs. */
export async function collectProjectMediaReferences(
  { directories, activeMedia }: Pick<MainContext, 'directories' | 'activeMedia'>,
  recordingsFolder: string,
): Promise<Set<string>> {
  const projects = [
    ...(await listProjects(
      join(recordingsFolder, 'Projects'),
      (name) => isProjectFilePath(name) || isJsonPath(name),
    )),
    ...(await listProjects(recordingsFolder, isProjectFilePath)),
    ...(await createRecentProjects(directories).readRecentProjects()),
    activeMedia.currentProjectPath,
  ].filter((path) => path !== null);
  const unique = [...new Set(projects.map((path) => resolve(path)))];
  const media: string[] = [];
  // One after another, because all of them together may not fit into memory.
  for (const project of unique) {
    media.push(...(await readMediaPaths(project)).map((path) => resolve(path)));
  }
  const realPaths = await Promise.all(media.map(realpathOrNull));
  return new Set([...media, ...realPaths.filter((path) => path !== null)]);
}
