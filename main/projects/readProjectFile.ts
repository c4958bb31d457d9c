/*
 * Turns the file at a path into a project that can be opened, or fails with an error whose message
 * is worded for the user. The text is read and parsed, then its shape, nesting and version are
 * checked. Whether the video and webcam files are present is a separate check that takes the
 * parsed project, and two lists pick the local and the web files out of it.
 */
import { basename } from 'node:path';
import { errorMessage } from '../../bridge/errorMessage';
import { listEditFiles, listProjectFiles } from '../../bridge/records/projectFiles';
import { projectFileVersion } from '../../bridge/records/projects';
import { measurePresent } from '../ground/folderReach';
import { isJsonObject } from '../ground/jsonFileStore';
import { isWebAddress, normalizeLocalPath, parseJsonText } from '../ground/localPaths';
import { say } from '../texts/say';
import { isProjectEnvelope, type ProjectEnvelope } from './projectEnvelope';
import { isLocalMedia } from './projectMedia';
import { projectBackupPath } from './projectPaths';
import { readProjectText } from './readProjectText';

/** A project that can't be opened; its message tells the user why. */
export class UnusableProjectError extends Error {
  override readonly name = 'UnusableProjectError';
}

/**
 * A backup that is missing, too large, not JSON or no project counts as none, so the error never
 * points to a file that couldn't help.
 */
async function hasReadableBackup(path: string): Promise<boolean> {
  try {
    return isProjectEnvelope(parseJsonText(await readProjectText(projectBackupPath(path))));
  } catch {
    return false;
  }
}

async function readJson(path: string): Promise<unknown> {
  try {
    return parseJsonText(await readProjectText(path));
  } catch (error) {
    // Looked for only after the read has failed; the backup is mentioned in the message, not
    // opened in place of the project.
    const backup = (await hasReadableBackup(path))
      ? `. ${say('The version before it is kept in “{{name}}”.', { name: basename(projectBackupPath(path)) })}`
      : '';
    const reason = errorMessage(error);
    throw new UnusableProjectError(
      say('Failed to read project file: {{reason}}', { reason }) + backup,
    );
  }
}

/** Far more than any project has. */
const deepest = 100;

/** Whatever walks through such a file runs out of room. */
export function isTooDeep(value: unknown, limit = deepest): boolean {
  if (typeof value !== 'object' || value === null) return false;
  // The limit falls by one per level: with 100, a hundred nested objects or arrays pass and the
  // next one inside ends the walk, which keeps this recursion short as well.
  return limit === 0 || Object.values(value).some((inner) => isTooDeep(inner, limit - 1));
}

/** Only reads: a file that isn't understood stays as it is. */
export async function readProjectFile(path: string): Promise<ProjectEnvelope> {
  const project = await readJson(path);
  if (!isProjectEnvelope(project) || isTooDeep(project))
    throw new UnusableProjectError(say('Invalid project file format'));
  // Equal and older versions pass.
  if (project.version > projectFileVersion) {
    throw new UnusableProjectError(
      say('This project was saved by a newer version of Quillary. Update Quillary to open it.'),
    );
  }
  return project;
}

interface ProjectMedia {
  videoPath: string;
  webcamPath: string | null;
}

export async function validateProjectMedia(project: unknown): Promise<ProjectMedia> {
  if (!isJsonObject(project)) throw new UnusableProjectError(say('Invalid project file format'));
  if (typeof project.videoPath !== 'string') {
    throw new UnusableProjectError(say('Project file is missing a video path'));
  }
  const videoPath = normalizeLocalPath(project.videoPath);
  if (videoPath === null) {
    throw new UnusableProjectError(say('Project file is missing a valid video path'));
  }
  const editor = isJsonObject(project.editor) ? project.editor : {};
  const webcam = isJsonObject(editor.webcam) ? normalizeLocalPath(editor.webcam.sourcePath) : null;
  const present = await measurePresent(webcam === null ? [videoPath] : [videoPath, webcam]);
  if (!present.has(videoPath)) {
    throw new UnusableProjectError(
      say('Project video file not found: {{path}}', { path: videoPath }),
    );
  }
  // A missing webcam file becomes null and the project still opens, whereas a missing video has
  // thrown above.
  return { videoPath, webcamPath: webcam !== null && present.has(webcam) ? webcam : null };
}

/** The sounds and the background of a project, which the editor has to be let to play. */
export function listProjectMedia({ editor }: ProjectEnvelope): string[] {
  // The null has to come after the spread, or the project's own webcam would replace it.
  return listEditFiles({ ...editor, webcam: null }).filter(isLocalMedia);
}

/** Whatever a project takes from the web. */
export const listRemoteMedia = (project: ProjectEnvelope) =>
  listProjectFiles(project).filter(isWebAddress);
