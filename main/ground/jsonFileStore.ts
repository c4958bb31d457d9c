import { readFile } from 'node:fs/promises';
import { followLinks, parseJsonText } from './localPaths';
import { writeInPlace } from './replaceFile';

export type JsonObject = Record<string, unknown>;

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** A settings file that can't be understood is copied here before a write replaces it. */
export function brokenCopyPath(path: string): string {
  return `${path}.broken`;
}

/** Settings may be a link that the user has made to a file elsewhere. */
export async function writeJsonFile(path: string, value: unknown): Promise<void> {
  await writeInPlace(await followLinks(path), JSON.stringify(value, null, 2));
}

/** One JSON settings file; its changes are carried out one after another. */
interface JsonFile {
  /** What it holds once every earlier change has finished; `undefined` when it holds nothing usable. */
  read(): Promise<unknown>;
  change(next: (current: unknown) => unknown): Promise<void>;
}

export function createJsonFile(
  path: string,
  isUsable: (value: unknown) => boolean = () => true,
): JsonFile {
  let queue: Promise<unknown> = Promise.resolve();

  async function readValue(): Promise<unknown> {
    let text: string;
    try {
      text = await readFile(path, 'utf8');
    } catch {
      return undefined;
    }
    try {
      const value = parseJsonText(text);
      if (isUsable(value)) return value;
    } catch {
      // Handled like a value of the wrong kind.
    }
    console.warn(`Ignoring the broken settings file ${path}`);
    await writeInPlace(brokenCopyPath(path), text).catch(() => undefined);
    return undefined;
  }

  return {
    async read() {
      await queue;
      return readValue();
    },
    change(next) {
      const change = queue.then(async () => writeJsonFile(path, next(await readValue())));
      queue = change.catch(() => undefined);
      return change;
    },
  };
}

/** A settings file that holds one object; an update merges a patch into it. */
export interface JsonFileStore {
  /** The stored object once every earlier update has finished; empty when there is none. */
  read(): Promise<JsonObject>;
  update(patch: JsonObject): Promise<void>;
}

export function createJsonFileStore(path: string): JsonFileStore {
  const file = createJsonFile(path, isJsonObject);
  return {
    read: async () => ((await file.read()) as JsonObject | undefined) ?? {},
    update: (patch) => file.change((current) => ({ ...(current as JsonObject), ...patch })),
  };
}
