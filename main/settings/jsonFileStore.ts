/*
 * Keeps one JSON object per file and lets several writers change it without losing each other's
 * keys. An update waits in a queue, reads the file afresh, merges its patch and replaces the file
 * by a rename, so readers meet the old text or the new one.
 */
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { parseJsonText } from '../app/localPaths';

export type JsonObject = Record<string, unknown>;

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** One JSON settings file; updates are queued and merge a patch into the stored object. */
export interface JsonFileStore {
  /** The stored object once every earlier update has finished; empty when there is none. */
  read(): Promise<JsonObject>;
  update(patch: JsonObject): Promise<void>;
}

export async function writeJsonFile(path: string, value: unknown): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  // The name differs between processes but not between calls, so writes to one path within a
  // process must not overlap; the queue below sees to that.
  const temporaryPath = `${path}.${process.pid}.tmp`;
  try {
    await writeFile(temporaryPath, JSON.stringify(value, null, 2), 'utf8');
    await rename(temporaryPath, path);
  } catch (error) {
    await rm(temporaryPath, { force: true });
    throw error;
  }
}

export function createJsonFileStore(path: string): JsonFileStore {
  let queue: Promise<unknown> = Promise.resolve();

  async function readObject(): Promise<JsonObject> {
    try {
      const value = parseJsonText(await readFile(path, 'utf8'));
      return isJsonObject(value) ? value : {};
    } catch {
      return {};
    }
  }

  return {
    async read() {
      await queue;
      return readObject();
    },
    update(patch) {
      const update = queue.then(async () => {
        await writeJsonFile(path, { ...(await readObject()), ...patch });
      });
      // The caller gets the failure through `update`, while the queue goes on without it.
      queue = update.catch(() => undefined);
      return update;
    },
  };
}
