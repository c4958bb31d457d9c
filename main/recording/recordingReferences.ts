/*
 * Collects the media paths named by the projects in two folders, in the recent list and in the one
 * now open. Each project file is read once, and its paths go into the set both resolved and with
 * links followed, so a lookup by either form finds them.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { MainContext } from '../app/context';
import { normalizeLocalPath, parseJsonText, realpathOrNull } from '../app/localPaths';
import { isProjectFilePath } from '../projects/projectPaths';
import { createRecentProjects } from '../projects/recentProjects';
import { isJsonObject } from '../settings/jsonFileStore';

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

async function listProjects(folder: string): Promise<string[]> {
  // A folder that doesn't exist holds no projects. Other errors end the collection, since projects
  // could be missed.
  const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  return entries
    .filter((entry) => entry.isFile() && isProjectFilePath(entry.name))
    .map(({ name }) => join(folder, name));
}

/** The media files that a project needs to be opened as it was. */
async function readMediaPaths(projectPath: string): Promise<string[]> {
  let project: unknown;
  try {
    project = parseJsonText(await readFile(projectPath, 'utf8'));
  } catch (error) {
    // The recent list also names projects that are gone.
    if (isMissing(error)) return [];
    // One unreadable project fails the whole collection, because its media would otherwise be
    // absent from the set without notice.
    throw new Error(`The saved project ${projectPath} is unreadable`, { cause: error });
  }
  // JSON of another shape adds no paths. Below, each part is checked by itself, so a damaged
  // editor section doesn't lose the video path.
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

/** Every media file, and what it links to, that a project known to the program needs. */
export async function collectProjectMediaReferences(
  { directories, activeMedia }: Pick<MainContext, 'directories' | 'activeMedia'>,
  recordingsFolder: string,
): Promise<Set<string>> {
  const projects = [
    ...(await listProjects(join(recordingsFolder, 'Projects'))),
    ...(await listProjects(recordingsFolder)),
    ...(await createRecentProjects(directories).readRecentProjects()),
    activeMedia.currentProjectPath,
  ].filter((path) => path !== null);
  // The same project can come from a folder, the recent list and the open one. Resolving first
  // makes equal paths compare as equal.
  const unique = [...new Set(projects.map((path) => resolve(path)))];
  const media = (await Promise.all(unique.map(readMediaPaths))).flat().map((path) => resolve(path));
  // Where no real path is found, the resolved path still stays in the set.
  const realPaths = await Promise.all(media.map(realpathOrNull));
  return new Set([...media, ...realPaths.filter((path) => path !== null)]);
}
