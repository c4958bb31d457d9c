import { mkdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Directories } from '../ground/directories';
import { createJsonFileStore, type JsonFileStore } from '../ground/jsonFileStore';

const rememberedFolders = 10;

export interface RecordingsFolder {
  /** The chosen recordings folder, created when missing. */
  resolveRecordingsDirectory(): Promise<string>;
  saveRecordingsDirectorySetting(path: string): Promise<void>;
  /** The recordings folder and those that were chosen before it; some may be gone. */
  listKnownDirectories(): Promise<string[]>;
  /** Recording preferences live in the same file, so both writers share this store. */
  readonly preferencesStore: JsonFileStore;
}

export function createRecordingsFolder(
  directories: Pick<Directories, 'userData' | 'defaultRecordings'>,
): RecordingsFolder {
  const preferencesStore = createJsonFileStore(
    join(directories.userData, 'recordings-settings.json'),
  );
  const isText = (value: unknown): value is string =>
    typeof value === 'string' && value.trim() !== '';
  let chosen: Promise<string | null> | undefined;

  async function readChosenFolder(): Promise<string | null> {
    const { recordingsDir } = await preferencesStore.read();
    return isText(recordingsDir) ? resolve(recordingsDir) : null;
  }

  async function readEarlierFolders(): Promise<string[]> {
    const { earlierRecordingsDirs } = await preferencesStore.read();
    return Array.isArray(earlierRecordingsDirs) ? earlierRecordingsDirs.filter(isText) : [];
  }

  return {
    preferencesStore,
    async resolveRecordingsDirectory() {
      chosen ??= readChosenFolder();
      const folder = (await chosen) ?? directories.defaultRecordings;
      await mkdir(folder, { recursive: true });
      return folder;
    },
    async saveRecordingsDirectorySetting(path) {
      const folder = resolve(path);
      const previous = await (chosen ?? readChosenFolder());
      chosen = Promise.resolve(folder);
      const earlierRecordingsDirs = previous
        ? [...new Set([previous, ...(await readEarlierFolders())])].slice(0, rememberedFolders)
        : undefined;
      await preferencesStore.update({ recordingsDir: folder, earlierRecordingsDirs });
    },
    async listKnownDirectories() {
      const current = (await (chosen ?? readChosenFolder())) ?? directories.defaultRecordings;
      const earlier = await readEarlierFolders();
      return [...new Set([current, directories.defaultRecordings, ...earlier])];
    },
  };
}
