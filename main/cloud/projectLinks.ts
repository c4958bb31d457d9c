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

/** `readUserId` tells whose account is used now; null without one. */
export function createProjectLinkStore(
  userDataFolder: string,
  platform: Platform,
  readUserId: () => Promise<string | null>,
) {
  const file = createJsonFile(join(userDataFolder, 'quillary-project-links.json'), isJsonObject);

  function keyOf(videoPath: string): string {
    const path = resolve(videoPath);
    return platform === 'win32' ? path.toLowerCase() : path;
  }

  /** A second account that uses the same video has a name of its own for it. */
  function findKey(links: JsonObject, videoPath: string, userId: string | null): string {
    const key = keyOf(videoPath);
    const link = links[key];
    const owner = isProjectLink(link) ? link.userId : undefined;
    return userId === null || owner === undefined || owner === userId ? key : `${key}\n${userId}`;
  }

  const store: ProjectLinkStore = {
    async get(videoPath) {
      const links = ((await file.read()) ?? {}) as JsonObject;
      const link = links[findKey(links, videoPath, await readUserId())];
      return isProjectLink(link) ? link : null;
    },
    async set(videoPath, link) {
      const userId = await readUserId();
      await file.change((current) => {
        const links = (current ?? {}) as JsonObject;
        const key = findKey(links, videoPath, userId);
        const { [key]: _, ...others } = links;
        return link ? { ...others, [key]: userId === null ? link : { ...link, userId } } : others;
      });
    },
  };
  return store;
}
