import { rmdirSync } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { Unsubscribe } from '../../shell';
import { deleteFile } from '../ground/deleteFile';
import { deleteTemporary } from '../ground/deleteTemporary';
import { isExportFolder } from '../ground/exportFolder';

/**
 * The temporary files that exports have made. A page names files freely; only these may be moved
 * into place, given a sound track or deleted for it.
 */
export interface ManagedExportTemps {
  registerManagedExportTemp(path: string): void;
  /** Must be called after the file was moved or deleted. */
  unregisterManagedExportTemp(path: string): void;
  isManagedExportTemp(path: string): boolean;
  discardManagedExportTemp(path: string): Promise<void>;
  /** Tells code that works on the file that it isn't wanted any more. */
  onDiscard(path: string, listener: () => void): Unsubscribe;
  discardAll(): Promise<void>;
}

/** Every export has a folder of its own, which is of no use without its file. */
function removeEmptyExportFolder(folder: string) {
  if (!isExportFolder(folder)) return;
  try {
    rmdirSync(folder);
  } catch {
    // Another file of the export still lies in it, or it is gone already.
  }
}

const abandonedAfterMs = 24 * 60 * 60 * 1000;

/** Exports can be large, and a program that was killed has deleted none of its own. */
export async function removeAbandonedExports(places: readonly string[]): Promise<void> {
  for (const place of new Set(places)) {
    const names = await readdir(place).catch(() => []);
    for (const left of names.filter(isExportFolder).map((name) => join(place, name))) {
      const status = await lstat(left).catch(() => null);
      if (!status || Date.now() - status.mtimeMs < abandonedAfterMs) continue;
      await deleteTemporary(left).catch(() => undefined);
    }
  }
}

export async function deleteFileQuietly(path: string | null | undefined): Promise<void> {
  if (path) await deleteFile(path).catch(() => undefined);
}

export function createManagedExportTemps(): ManagedExportTemps {
  const paths = new Set<string>();
  const discardListeners = new Map<string, () => void>();

  function unregisterManagedExportTemp(path: string) {
    if (paths.delete(resolve(path))) removeEmptyExportFolder(dirname(resolve(path)));
  }

  async function discardManagedExportTemp(path: string) {
    discardListeners.get(resolve(path))?.();
    await deleteFileQuietly(path);
    unregisterManagedExportTemp(path);
  }

  return {
    registerManagedExportTemp: (path) => void paths.add(resolve(path)),
    unregisterManagedExportTemp,
    isManagedExportTemp: (path) => paths.has(resolve(path)),
    discardManagedExportTemp,
    onDiscard(path, listener) {
      const key = resolve(path);
      discardListeners.set(key, listener);
      return () => {
        if (discardListeners.get(key) === listener) discardListeners.delete(key);
      };
    },
    async discardAll() {
      const folders = [...paths].map(dirname).filter(isExportFolder);
      await Promise.all([...paths].map(discardManagedExportTemp));
      // Other files may have been written beside them.
      await Promise.all(folders.map(deleteTemporary));
    },
  };
}
