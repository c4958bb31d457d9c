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

/** `readOwner` tells for whose account something is being done; null without one. */
export function createProjectLinkStore(
  userDataFolder: string,
  platform: Platform,
  readOwner: () => Promise<string | null>,
): ProjectLinkStore {
  const file = createJsonFile(join(userDataFolder, 'quillary-project-links.json'), isJsonObject);

  function keyOf(videoPath: string): string {
    const path = resolve(videoPath);
    return platform === 'win32' ? path.toLowerCase() : path;
  }

  /**
   * The first account that uses a video has it under its path, each further one under a name of its
   * own. A link from before accounts were told apart may be anybody's: whoever changes it takes it over,
   * and a link to another session doesn't take its place.
   */
  function findKey(
    links: JsonObject,
    videoPath: string,
    owner: string | null,
    sessionId?: string,
  ): string {
    const key = keyOf(videoPath);
    const ownKey = `${key}\n${owner}`;
    const link = links[key];
    if (owner === null || !isProjectLink(link) || link.userId === owner) return key;
    const isAnybodys = link.userId === undefined && !(ownKey in links);
    return isAnybodys && (sessionId ?? link.sessionId) === link.sessionId ? key : ownKey;
  }

  return {
    async get(videoPath) {
      const links = ((await file.read()) ?? {}) as JsonObject;
      const link = links[findKey(links, videoPath, await readOwner())];
      return isProjectLink(link) ? link : null;
    },
    async set(videoPath, link) {
      const owner = link?.userId ?? (await readOwner());
      await file.change((current) => {
        const links = (current ?? {}) as JsonObject;
        const key = findKey(links, videoPath, owner, link?.sessionId);
        const { [key]: _, ...others } = links;
        return link
          ? { ...others, [key]: owner === null ? link : { ...link, userId: owner } }
          : others;
      });
    },
  };
}
