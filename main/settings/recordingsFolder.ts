import { mkdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Directories } from '../app/directories';
import { createJsonFileStore, type JsonFileStore } from './jsonFileStore';

export interface RecordingsFolder {
  /** The chosen recordings folder, created when missing. */
  resolveRecordingsDirectory(): Promise<string>;
  saveRecordingsDirectorySetting(path: string): Promise<void>;
  /** Recording preferences live in the same file, so both writers share this store. */
  readonly preferencesStore: JsonFileStore;
}

export function createRecordingsFolder(
  directories: Pick<Directories, 'userData' | 'defaultRecordings'>,
): RecordingsFolder {
  const preferencesStore = createJsonFileStore(
    join(directories.userData, 'recordings-settings.json'),
  );
  let chosen: Promise<string | null> | undefined;

  async function readChosenFolder(): Promise<string | null> {
    const { recordingsDir } = await preferencesStore.read();
    return typeof recordingsDir === 'string' && recordingsDir.trim() !== ''
      ? resolve(recordingsDir)
      : null;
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
      chosen = Promise.resolve(folder);
      await preferencesStore.update({ recordingsDir: folder });
    },
  };
}
