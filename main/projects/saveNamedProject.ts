import { randomUUID } from 'node:crypto';
import { access, rename } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { ProjectData, ProjectSaveResult } from '../../bridge/records/projects';
import type { MainContext } from '../context';
import { deleteFile } from '../ground/deleteFile';
import { isDiskAnswering } from '../ground/folderReach';
import { hasErrorCode } from '../ground/hasErrorCode';
import { parseJsonText } from '../ground/localPaths';
import { copyInPlace } from '../ground/replaceFile';
import { say } from '../texts/say';
import {
  compareProjects,
  ensureProjectId,
  normalizeProjectSaveMode,
  withProjectId,
} from './projectEnvelope';
import { findProjectMedia } from './projectMedia';
import {
  isSameFile,
  isSameProjectPath,
  projectBackupPath,
  projectExtension,
  projectThumbnailPath,
  realpathOrResolved,
  sanitizeProjectName,
} from './projectPaths';
import { findFolderForProject } from './projectsFolder';
import { writeProjectThumbnail } from './projectThumbnail';
import { readProjectText } from './readProjectText';
import { type ProjectStores, writeProject } from './saveProject';

const readProject = async (path: string) => parseJsonText(await readProjectText(path));

async function exists(path: string): Promise<boolean> {
  try {
    await access(path);
    return true;
  } catch (error) {
    if (hasErrorCode(error, 'ENOENT')) return false;
    throw error;
  }
}

/** Why a project may not be written over the one that has this name, or null when it may. */
async function refuseToOverwrite(
  target: string,
  project: ProjectData,
  current: string | null,
): Promise<string | null> {
  if (!(await exists(target))) return null;
  try {
    const identity = compareProjects(await readProject(target), project);
    if (identity === 'same') {
      // The project itself when it was renamed outside; beside its own file it is a copy.
      const isCopy = current !== null && (await exists(current));
      return isCopy ? say('A copy of this project already uses this name') : null;
    }
    if (identity === 'different') return say('A different project already uses this name');
  } catch (error) {
    console.error('Failed to verify existing named project before overwrite:', error);
  }
  return say('Unable to verify project identity for the chosen name');
}

/** Where "Film" and "film" are the same file, writing it alone would keep the old spelling. */
async function renameInPlace(current: string, target: string) {
  if (resolve(current) === target || !(await isSameFile(current, target))) return;
  await rename(current, target);
  for (const pathBeside of [projectThumbnailPath, projectBackupPath]) {
    await rename(pathBeside(current), pathBeside(target)).catch(() => {});
  }
}

/**
 * Removes the file that a project had before it was renamed. The file may have become another
 * project's since the editor read it, or hold a version from elsewhere, and is then left alone.
 */
async function removeRenamedProject(
  context: MainContext,
  stores: ProjectStores,
  old: string,
  project: ProjectData,
) {
  if (await stores.isFromElsewhere(old)) return;
  let identity: ReturnType<typeof compareProjects>;
  try {
    // After a move, the editor knows the recording by another path than this file.
    const stored = await findProjectMedia(await readProject(old), old, context);
    identity = compareProjects(stored, project);
  } catch (error) {
    if (!hasErrorCode(error, 'ENOENT')) {
      console.error('Keeping the unreadable project that was renamed:', error);
    }
    return;
  }
  if (identity !== 'same' && identity !== 'same-video') return;

  const realPath = await realpathOrResolved(old);
  const listed = await stores.readRecentProjects();
  const listedFiles = await Promise.all(listed.map(realpathOrResolved));
  const forgotten = new Set(listed.filter((_, index) => listedFiles[index] === realPath));
  await deleteFile(old);
  for (const pathBeside of [projectThumbnailPath, projectBackupPath]) {
    await deleteFile(pathBeside(old)).catch(() => {});
  }
  await stores.changeRecentProjects((paths) => paths.filter((path) => !forgotten.has(path)));
}

interface NamedProjectSave {
  project: ProjectData;
  name: unknown;
  thumbnail?: string | null;
  mode: unknown;
}

/** Saves into the projects folder: as a new project, or as the open one under its new name. */
export async function saveNamedProject(
  context: MainContext,
  stores: ProjectStores,
  { project, name, thumbnail, mode }: NamedProjectSave,
): Promise<ProjectSaveResult> {
  const cleanName = sanitizeProjectName(name);
  if (cleanName === null) return { success: false, message: say('Project name is required') };
  const { activeMedia } = context;
  const target = join(await findFolderForProject(context), cleanName + projectExtension);
  const open = activeMedia.currentProjectPath;
  // A file whose disk doesn't answer can neither be compared nor removed.
  const current = open !== null && (await isDiskAnswering(dirname(open))) ? open : null;
  const isOwnFile = current !== null && (await isSameProjectPath(current, target));
  const isCopy = normalizeProjectSaveMode(mode) === 'copy';

  const newId = randomUUID();
  const { projectId, projectData } =
    isCopy && !isOwnFile
      ? { projectId: newId, projectData: withProjectId(project, newId) }
      : ensureProjectId(project);
  const refusal = isOwnFile ? null : await refuseToOverwrite(target, projectData, current);
  if (refusal !== null) return { success: false, message: refusal };

  if (isOwnFile) await renameInPlace(current, target);
  const written = await writeProject(context, stores, target, projectData);
  if (thumbnail === undefined && !isCopy && !isOwnFile && current !== null) {
    await copyInPlace(projectThumbnailPath(current), projectThumbnailPath(target)).catch(() => {});
  }
  await writeProjectThumbnail(target, thumbnail);
  await stores.rememberRecentProject(target);
  if (!isCopy && !isOwnFile && current !== null) {
    await removeRenamedProject(context, stores, current, projectData).catch((error) =>
      // As on a disk that is read-only. The project is saved under its new name all the same.
      console.warn('The project that was renamed also keeps its old file:', error),
    );
  }
  activeMedia.currentProjectPath = target;
  return {
    success: true,
    path: target,
    projectId,
    ...written,
    message: 'Project saved successfully',
  };
}
