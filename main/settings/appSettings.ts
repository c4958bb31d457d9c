import { readFileSync, statfsSync } from 'node:fs';
import { join } from 'node:path';
import type { ShellApp } from '../../shell';
import type { Directories } from '../ground/directories';
import { brokenCopyPath, isJsonObject, writeJsonFile } from '../ground/jsonFileStore';
import { parseJsonText } from '../ground/localPaths';
import { writeInPlace } from '../ground/replaceFile';
import { moveOutPictures } from './ownPictures';

/** Long enough to gather the changes of a dragged slider into one write. */
const writeDelayMs = 200;

/** The free-form settings that pages read and write without waiting for the disk. */
export interface AppSettings {
  /** `null` for a key that was never stored. */
  readAppSetting(key: string): unknown;
  /**
   * Takes effect at once and reaches the file shortly after; `undefined` removes the key. Throws for
   * a value that no JSON can hold, and while the file can't be written, as on a full disk.
   */
  writeAppSetting(key: string, value: unknown): void;
  /** Settles when everything stored so far is in the file. */
  flush(): Promise<void>;
}

function readSettings(path: string): Map<string, unknown> {
  let text: string;
  try {
    text = readFileSync(path, 'utf8');
  } catch {
    return new Map();
  }
  try {
    const value = parseJsonText(text);
    if (isJsonObject(value)) return new Map(Object.entries(value));
  } catch {
    // Handled like a value that is no object.
  }
  console.warn(`Starting with empty settings: ${path} is broken`);
  writeInPlace(brokenCopyPath(path), text).catch(() => undefined);
  return new Map();
}

export function createAppSettings(
  directories: Pick<Directories, 'userData'>,
  app: Pick<ShellApp, 'onQuitCleanup'>,
): AppSettings {
  const path = join(directories.userData, 'app-settings.json');
  let settings: Map<string, unknown> | undefined;
  let timer: NodeJS.Timeout | undefined;
  let writing: Promise<void> = Promise.resolve();
  let writeError: unknown;

  function read(): Map<string, unknown> {
    settings ??= new Map(
      [...readSettings(path)].map(([key, value]) => [key, moveOutPictures(directories, value)]),
    );
    return settings;
  }

  function write() {
    clearTimeout(timer);
    timer = undefined;
    writing = writing.then(async () => {
      try {
        await writeJsonFile(path, Object.fromEntries(read()));
        writeError = undefined;
      } catch (error) {
        writeError = error;
        console.error('Failed to save app setting:', error);
      }
    });
  }

  /** Asked before the write, which the page doesn't wait for. Some disks don't tell how large they are. */
  function hasRoom() {
    try {
      const { blocks, bavail } = statfsSync(directories.userData);
      return blocks === 0 || bavail > 0;
    } catch {
      return true;
    }
  }

  async function flush(): Promise<void> {
    if (timer !== undefined || writeError !== undefined) write();
    await writing;
  }

  app.onQuitCleanup(flush);

  return {
    readAppSetting: (key) => read().get(key) ?? null,
    writeAppSetting(key, value) {
      const text = JSON.stringify(value);
      if (text === undefined) read().delete(key);
      else read().set(key, moveOutPictures(directories, JSON.parse(text)));
      timer ??= setTimeout(write, writeDelayMs);
      if (writeError !== undefined) throw writeError;
      if (!hasRoom()) throw new Error(`The disk is full: ${path}`);
    },
    flush,
  };
}

/** Stores something that is only a convenience, so a failure is ignored. */
export function rememberAppSetting(
  { writeAppSetting }: Pick<AppSettings, 'writeAppSetting'>,
  key: string,
  value: unknown,
): void {
  try {
    writeAppSetting(key, value);
  } catch {
    // The problem with the settings file has been logged already.
  }
}
