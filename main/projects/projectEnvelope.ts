import { randomUUID } from 'node:crypto';
import type { ProjectSaveMode } from '../../bridge/records/projects';
import { isJsonObject, type JsonObject } from '../ground/jsonFileStore';

/**
 * What this side reads of a project: the editor keeps, checks and upgrades the rest.
 */
export interface ProjectEnvelope {
  version: number;
  projectId?: string;
  videoPath: string;
  editor: JsonObject;
}

const isFilledText = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '';

export function isProjectEnvelope(value: unknown): value is ProjectEnvelope {
  return (
    isJsonObject(value) &&
    typeof value.version === 'number' &&
    (value.projectId === undefined || typeof value.projectId === 'string') &&
    isFilledText(value.videoPath) &&
    isJsonObject(value.editor)
  );
}

function projectIdOf(project: unknown): string | null {
  return isJsonObject(project) && isFilledText(project.projectId) ? project.projectId : null;
}

export function videoPathOf(project: unknown): string | null {
  return isJsonObject(project) && typeof project.videoPath === 'string' ? project.videoPath : null;
}

export function withProjectId(project: unknown, projectId: string): unknown {
  if (!isJsonObject(project)) return project;
  // The editor puts the id in the same place, so that its next save changes only the lines of the
  // edit.
  const { version, projectId: _, ...rest } = project;
  return { version, projectId, ...rest };
}

export function ensureProjectId(project: unknown): { projectId: string; projectData: unknown } {
  const ownId = projectIdOf(project);
  if (ownId !== null) return { projectId: ownId, projectData: project };
  const projectId = randomUUID();
  return { projectId, projectData: withProjectId(project, projectId) };
}

export function normalizeProjectSaveMode(mode: unknown): ProjectSaveMode {
  return mode === 'copy' ? 'copy' : 'rename';
}

/**
 * "same-video" is the answer for projects from before there were ids: nothing else can be compared.
 */
type ProjectIdentity = 'same' | 'same-video' | 'different' | 'unknown';

export function compareProjects(a: unknown, b: unknown): ProjectIdentity {
  const [firstId, secondId] = [projectIdOf(a), projectIdOf(b)];
  if (firstId !== null && secondId !== null) return firstId === secondId ? 'same' : 'different';
  const [firstVideo, secondVideo] = [videoPathOf(a), videoPathOf(b)];
  if (firstVideo === null || secondVideo === null) return 'unknown';
  return firstVideo === secondVideo ? 'same-video' : 'different';
}
