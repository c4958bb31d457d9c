import { randomUUID } from 'node:crypto';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { deleteFile } from '../ground/deleteFile';

const abandonedAfterMs = 24 * 60 * 60 * 1000;

/** The small copies of videos that are on their way to the service. */
export interface ProxyFolder {
  readonly path: string;
  /** A path for a new one, named after who makes it. */
  createPath(kind: 'ai-proxy' | 'fast'): Promise<string>;
  /** Leaves every file alone that isn't one. */
  discard(path: string): Promise<void>;
}

export function createProxyFolder(path: string): ProxyFolder {
  /** What is left of a program that ended in the middle of it. */
  async function removeAbandoned() {
    for (const name of await readdir(path)) {
      const file = join(path, name);
      const { mtimeMs } = await stat(file);
      if (Date.now() - mtimeMs > abandonedAfterMs) await deleteFile(file);
    }
  }

  return {
    path,
    async createPath(kind) {
      await mkdir(path, { recursive: true });
      await removeAbandoned().catch((error) =>
        console.warn('[quillary] Old copies of videos are still there:', error),
      );
      return join(path, `${kind}-${randomUUID()}.mp4`);
    },
    async discard(file) {
      if (dirname(resolve(file)) === resolve(path)) await deleteFile(resolve(file));
    },
  };
}
