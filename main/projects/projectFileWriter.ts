import { dirname, resolve } from 'node:path';
import type { Platform } from '../../shell';
import { removeAbandonedTemporaries, replaceFileWithBackup } from './replaceFileWithBackup';

/** Saves to one path wait for each other, so that the last one asked for is the one that stays. */
export interface ProjectFileWriter {
  /** Steps before a write end in the order in which they began, so that saves keep theirs. */
  inTurn<T>(step: () => Promise<T>): Promise<T>;
  writeProjectFileAtomically(path: string, text: string): Promise<void>;
}

export function createProjectFileWriter(platform: Platform): ProjectFileWriter {
  const running = new Map<string, Promise<void>>();
  const tidyFolders = new Set<string>();
  let lastStep: Promise<unknown> = Promise.resolve();
  return {
    inTurn(step) {
      const own = lastStep.then(step);
      lastStep = own.catch(() => {});
      return own;
    },
    async writeProjectFileAtomically(path, text) {
      const resolved = resolve(path);
      const key = platform === 'win32' ? resolved.toLowerCase() : resolved;
      const folder = dirname(resolved);
      if (!tidyFolders.has(folder)) {
        tidyFolders.add(folder);
        void removeAbandonedTemporaries(folder);
      }
      const before = running.get(key) ?? Promise.resolve();
      const save = before.then(() => replaceFileWithBackup(resolved, text, platform));
      const settled = save.catch(() => {});
      running.set(key, settled);
      try {
        await save;
      } finally {
        if (running.get(key) === settled) running.delete(key);
      }
    },
  };
}
