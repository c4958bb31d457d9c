import { join, resolve } from 'node:path';
import type { Directories } from '../ground/directories';
import { isDiskAnswering, UnreachableFolderError } from '../ground/folderReach';
import { followMove, homeOf } from '../ground/followMove';
import { hasErrorCode } from '../ground/hasErrorCode';
import { createJsonFileStore, type JsonFileStore } from '../ground/jsonFileStore';
import { makeFolder } from '../ground/makeFolder';

const rememberedFolders = 10;

export interface RecordingsFolder {
  /** The chosen recordings folder, created when missing. Fails while its disk is away. */
  resolveRecordingsDirectory(): Promise<string>;
  saveRecordingsDirectorySetting(path: string): Promise<void>;
  /** The recordings folder and those that were chosen before it; some may be gone. */
  listKnownDirectories(): Promise<[current: string, ...earlier: string[]]>;
  /** Recording preferences live in the same file, so both writers share this store. */
  readonly preferencesStore: JsonFileStore;
}

const isText = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '';

export function createRecordingsFolder(
  directories: Pick<Directories, 'userData' | 'defaultRecordings'>,
): RecordingsFolder {
  const preferencesStore = createJsonFileStore(
    join(directories.userData, 'recordings-settings.json'),
  );
  const home = homeOf(directories);
  /** The chosen folder and those before it; none as long as the user has chosen none. */
  let chosen: Promise<string[]> | undefined;

  /** With the home that they were written in: it may be moved, or copied to another computer. */
  const store = ([recordingsDir, ...earlier]: readonly string[]) =>
    preferencesStore.update({
      recordingsDir,
      earlierRecordingsDirs: earlier.length > 0 ? earlier : undefined,
      home,
    });

  async function readChosen(): Promise<string[]> {
    const {
      recordingsDir,
      earlierRecordingsDirs,
      home: earlierHome,
    } = await preferencesStore.read();
    if (!isText(recordingsDir)) return [];
    const earlier = Array.isArray(earlierRecordingsDirs) ? earlierRecordingsDirs : [];
    const folders = [recordingsDir, ...earlier.filter(isText)].map((path) =>
      followMove(path, earlierHome, home),
    );
    if (earlierHome !== home)
      await store(folders).catch((error) => console.warn('The home isn’t noted:', error));
    return folders;
  }
  const getChosen = () => {
    chosen ??= readChosen();
    return chosen;
  };

  return {
    preferencesStore,
    async resolveRecordingsDirectory() {
      const [folder = directories.defaultRecordings] = await getChosen();
      if (!(await isDiskAnswering(folder))) throw new UnreachableFolderError(folder);
      await makeFolder(folder).catch((error) => {
        // Where disks are plugged in, users can't make folders themselves.
        const isAway = hasErrorCode(error, 'EACCES', 'ENOENT', 'EPERM', 'EROFS');
        throw isAway ? new UnreachableFolderError(folder, { cause: error }) : error;
      });
      return folder;
    },
    async saveRecordingsDirectorySetting(path) {
      const folders = [...new Set([resolve(path), ...(await getChosen())])];
      chosen = Promise.resolve(folders.slice(0, rememberedFolders + 1));
      await store(await chosen);
    },
    async listKnownDirectories() {
      const [current = directories.defaultRecordings, ...earlier] = await getChosen();
      const others = new Set([directories.defaultRecordings, ...earlier]);
      others.delete(current);
      return [current, ...others];
    },
  };
}
