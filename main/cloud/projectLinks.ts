import { join, resolve } from 'node:path';
import type { ProjectLink } from '../../bridge/records/cloud';
import type { Platform } from '../../shell';
import { createJsonFile, isJsonObject, type JsonObject } from '../ground/jsonFileStore';

/** Which cloud session belongs to which local video. */
export interface ProjectLinkStore {
  get(videoPath: string): Promise<ProjectLink | null>;
  /** Null forgets it. */
  set(videoPath: string, link: ProjectLink | null): Promise<void>;
}

export function isProjectLink(value: unknown): value is ProjectLink {
  return isJsonObject(value) && typeof value.sessionId === 'string';
}

export function createProjectLinkStore(userDataFolder: string, platform: Platform) {
  const file = createJsonFile(join(userDataFolder, 'quillary-project-links.json'), isJsonObject);

  function keyOf(videoPath: string): string {
    const path = resolve(videoPath);
    return platform === 'win32' ? path.toLowerCase() : path;
  }

  const store: ProjectLinkStore = {
    async get(videoPath) {
      const links = ((await file.read()) ?? {}) as JsonObject;
      const link = links[keyOf(videoPath)];
      return isProjectLink(link) ? link : null;
    },
    set: (videoPath, link) =>
      file.change((current) => {
        const { [keyOf(videoPath)]: _, ...others } = (current ?? {}) as JsonObject;
        return link ? { ...others, [keyOf(videoPath)]: link } : others;
      }),
  };
  return store;
}
