import { mkdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Directories } from '../ground/directories';
import { existsInReach, isDiskAnswering, UnreachableFolderError } from '../ground/folderReach';
import { hasErrorCode } from '../ground/hasErrorCode';
import { createJsonFileStore, type JsonFileStore } from '../ground/jsonFileStore';
import { mayComeBack, pathInHomeOf } from '../ground/movedFiles';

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

export function createRecordingsFolder(
  directories: Pick<Directories, 'userData' | 'defaultRecordings'>,
): RecordingsFolder {
  const preferencesStore = createJsonFileStore(
    join(directories.userData, 'recordings-settings.json'),
  );
  const isText = (value: unknown): value is string =>
    typeof value === 'string' && value.trim() !== '';
  let chosen: Promise<string | null> | undefined;

  /** In a home that was moved, the chosen folder has another path than the one that is remembered. */
  async function followMovedHome(folder: string): Promise<string> {
    if ((await existsInReach(folder)) || (await mayComeBack(folder))) return folder;
    const moved = pathInHomeOf(directories.userData, folder);
    return (await existsInReach(moved)) ? moved : folder;
  }

  async function readChosenFolder(): Promise<string | null> {
    const { recordingsDir } = await preferencesStore.read();
    return isText(recordingsDir) ? followMovedHome(resolve(recordingsDir)) : null;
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
      if ((await chosen) !== null && !(await isDiskAnswering(folder))) {
        throw new UnreachableFolderError(folder);
      }
      await mkdir(folder, { recursive: true }).catch((error) => {
        // Where disks are plugged in, users can't make folders themselves.
        const isAway = hasErrorCode(error, 'EACCES', 'ENOENT', 'EPERM', 'EROFS');
        throw isAway ? new UnreachableFolderError(folder, { cause: error }) : error;
      });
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
      const others = new Set([directories.defaultRecordings, ...earlier]);
      others.delete(current);
      return [current, ...others];
    },
  };
}
