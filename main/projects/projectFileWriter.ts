import { dirname, resolve } from 'node:path';
import type { Platform } from '../../shell';
import { requireFolder } from '../ground/folderReach';
import { createProjectVersions, keepOtherVersion, type ProjectVersions } from './projectVersions';
import { removeAbandonedTemporaries, replaceFileWithBackup } from './replaceFileWithBackup';

/** Saves to one path wait for each other, so that the last one asked for is the one that stays. */
export interface ProjectFileWriter
  extends Pick<ProjectVersions, 'readVersion' | 'isFromElsewhere'> {
  /** Steps before a write end in the order in which they began, so that saves keep theirs. */
  inTurn<T>(step: () => Promise<T>): Promise<T>;
  /**
   * Answers where a version from elsewhere is kept that was in the way, else null. The text is only made
   * once the folder is known to be in reach.
   */
  writeProjectFileAtomically(path: string, makeText: () => Promise<string>): Promise<string | null>;
}

export function createProjectFileWriter(platform: Platform): ProjectFileWriter {
  const keyOf = (path: string) => {
    const resolved = resolve(path);
    return platform === 'win32' ? resolved.toLowerCase() : resolved;
  };
  const versions = createProjectVersions(keyOf);
  const running = new Map<string, Promise<unknown>>();
  const tidyFolders = new Set<string>();
  let lastStep: Promise<unknown> = Promise.resolve();

  async function replace(path: string, makeText: () => Promise<string>): Promise<string | null> {
    const folder = dirname(path);
    await requireFolder(folder);
    const text = await makeText();
    if (!tidyFolders.has(folder)) {
      tidyFolders.add(folder);
      void removeAbandonedTemporaries(folder);
    }
    const otherVersion = (await versions.isFromElsewhere(path))
      ? await keepOtherVersion(path)
      : null;
    await replaceFileWithBackup(path, text, platform);
    versions.noteWritten(path, text);
    return otherVersion;
  }

  return {
    readVersion: versions.readVersion,
    isFromElsewhere: versions.isFromElsewhere,
    inTurn(step) {
      const own = lastStep.then(step);
      lastStep = own.catch(() => {});
      return own;
    },
    async writeProjectFileAtomically(path, makeText) {
      const resolved = resolve(path);
      const key = keyOf(path);
      const before = running.get(key) ?? Promise.resolve();
      const save = before.then(() => replace(resolved, makeText));
      const settled = save.catch(() => {});
      running.set(key, settled);
      try {
        return await save;
      } finally {
        if (running.get(key) === settled) running.delete(key);
      }
    },
  };
}
