/*
 * Saves a project to its own file or to one picked in a dialog, and holds the writing step that
 * saving by name shares. saveProject gives the project an id, checks or asks for the path, and
 * lets writeProject write the file. Only after that do the current project path, the thumbnail and
 * the recent projects follow, so a failed write changes none of them.
 */
import { extname, join, resolve } from 'node:path';
import type { ProjectData, ProjectSaveResult } from '../../bridge/records/projects';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import { addMissingExtension } from '../ground/addMissingExtension';
import { isPathInside } from '../ground/localPaths';
import type { RecentProjects } from '../settings/recentProjects';
import { say } from '../texts/say';
import { spreadOwnPicture } from './ownPicture';
import { ensureProjectId, isProjectEnvelope, videoPathOf } from './projectEnvelope';
import type { ProjectFileWriter } from './projectFileWriter';
import { withFolder } from './projectMedia';
import { isProjectFilePath, projectExtension, sanitizeProjectName } from './projectPaths';
import { findFolderForProject, projectsFolderIn } from './projectsFolder';
import { writeProjectThumbnail } from './projectThumbnail';
import { largestProjectBytes } from './readProjectText';
import { markNeededRecordings } from './recordingReferences';

export type ProjectStores = ProjectFileWriter & RecentProjects;

/**
 * Hands the writer a function that makes the text, and passes on the other version it reports, if
 * there is one.
 */
export async function writeProject(
  context: MainContext,
  { writeProjectFileAtomically }: ProjectStores,
  path: string,
  project: ProjectData,
): Promise<{ otherVersion?: string }> {
  // A text that couldn't be opened again must not replace a project.
  if (!isProjectEnvelope(project)) throw new Error('This is not a complete project');
  const otherVersion = await writeProjectFileAtomically(path, async () => {
    const text = JSON.stringify(await withFolder(project, path), null, 2);
    // Counts bytes, not characters, since "é" is one character but two bytes in UTF-8. A text of
    // exactly the limit still passes.
    if (Buffer.byteLength(text) > largestProjectBytes) throw new Error('This project is too large');
    return text;
  });
  // Runs once the project file is written. If either step fails the save is reported as failed,
  // although the new text is already in place.
  await Promise.all([
    markNeededRecordings(project),
    spreadOwnPicture(context, path, project.editor.wallpaper),
  ]);
  // Callers spread this into their reply, so the key is left out when there is nothing to tell.
  return otherVersion === null ? {} : { otherVersion };
}

/**
 * Returns null when the user closes the dialog. A suggested name that can't be used is replaced by
 * "project-" and the current time in milliseconds.
 */
async function askForPath(
  context: MainContext,
  suggestedName: unknown,
  parent: ShellWindow | null,
): Promise<string | null> {
  const { dialogs } = context.shell;
  const folder = await findFolderForProject(context);
  const name = sanitizeProjectName(suggestedName) ?? `project-${Date.now()}`;
  const title = say('Save Quillary Project');
  const chosen = await dialogs.saveFile({
    title,
    defaultPath: join(folder, name + projectExtension),
    filters: [
      { name: say('Quillary Project'), extensions: ['quillary'] },
      { name: 'JSON', extensions: ['json'] },
    ],
    parent,
  });
  if (!chosen) return null;
  const path = resolve(chosen);
  // A name such as "film.JSON" is kept as typed, while a plain "film" still has to get the project
  // extension.
  return isProjectFilePath(path) || extname(path).toLowerCase() === '.json'
    ? path
    : addMissingExtension(dialogs, path, { title, extension: projectExtension });
}

interface ProjectSave {
  project: ProjectData;
  /**
   * Used only for the dialog, so it has no effect when existingPath is given.
   */
  suggestedName?: string | null;
  /** The file that the editor believes to be its own. */
  existingPath?: string | null;
  thumbnail?: string | null;
  /** The window that asks, for a dialog. */
  parent: ShellWindow | null;
}

/**
 * Whether what was saved is what the editor has open. A save may end after another document was
 * opened, which then stays the current one.
 */
function isStillOpen(
  { currentProjectPath, currentVideoPath }: MainContext['activeMedia'],
  path: string,
  project: ProjectData,
): boolean {
  // With a project open, its path alone decides: if A is still being saved when B is opened, the
  // paths differ and B stays current.
  if (currentProjectPath !== null) return resolve(currentProjectPath) === path;
  // Without a project the video decides, and with neither open nothing stands against the saved
  // one.
  return currentVideoPath === null || currentVideoPath === videoPathOf(project);
}

/** Whether the editor may write to the file that it names as its own. */
async function isTrusted(
  { activeMedia, recordingsFolder }: MainContext,
  path: string,
): Promise<boolean> {
  // The extension is required even for the current project. Beyond that project, only files inside
  // the projects folder of the first known recordings directory are accepted.
  if (!isProjectFilePath(path)) return false;
  const { currentProjectPath } = activeMedia;
  if (currentProjectPath !== null && resolve(currentProjectPath) === resolve(path)) return true;
  const [recordings] = await recordingsFolder.listKnownDirectories();
  return isPathInside(path, projectsFolderIn(recordings));
}

/** Saves to the project's own file, or to one that the user chooses. */
export async function saveProject(
  context: MainContext,
  stores: ProjectStores,
  { project, suggestedName, existingPath, thumbnail, parent }: ProjectSave,
): Promise<ProjectSaveResult> {
  const { activeMedia } = context;
  const { projectId, projectData } = ensureProjectId(project);
  // Checked only for a path that the page names. Without one the user picks the file in a dialog,
  // and that choice is the permission.
  if (existingPath && !(await stores.inTurn(() => isTrusted(context, existingPath)))) {
    return {
      success: false,
      message: say('Project path is no longer trusted. Use Save As to choose a project file.'),
    };
  }

  const path = existingPath
    ? resolve(existingPath)
    : await askForPath(context, suggestedName, parent);
  if (path === null) return { success: false, canceled: true, message: 'Save project canceled' };
  const written = await writeProject(context, stores, path, projectData);
  // A file just chosen in the dialog becomes current in any case. For an existing one, activeMedia
  // is read now, after the write, to notice a document opened in the meantime.
  if (!existingPath || isStillOpen(activeMedia, path, projectData)) {
    activeMedia.currentProjectPath = path;
  }
  await writeProjectThumbnail(path, thumbnail);
  await stores.rememberRecentProject(path);
  return { success: true, path, projectId, ...written, message: 'Project saved successfully' };
}
