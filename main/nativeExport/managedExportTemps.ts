import { rmdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, dirname, resolve, sep } from 'node:path';

export const exportFolderPrefix = 'quillary-export-';

/**
 * The temporary files that exports have made. A page names files freely; only these may be moved
 * into place, given a sound track or deleted for it.
 */
export interface ManagedExportTemps {
  registerManagedExportTemp(path: string): void;
  /** Comes once the file is gone from its place. */
  unregisterManagedExportTemp(path: string): void;
  isManagedExportTemp(path: string): boolean;
  discardManagedExportTemp(path: string): Promise<void>;
  discardAll(): Promise<void>;
}

/** An export stream has a folder of its own, which is of no use without its file. */
function removeEmptyExportFolder(folder: string) {
  if (!basename(folder).startsWith(exportFolderPrefix)) return;
  try {
    rmdirSync(folder);
  } catch {
    // Another file of the export still lies in it, or it is gone already.
  }
}

/** The folder itself is outside. */
export function isInsideTempDirectory(path: string, tempDirectory: string): boolean {
  const folder = resolve(tempDirectory);
  return resolve(path).startsWith(folder.endsWith(sep) ? folder : folder + sep);
}

export async function deleteFileQuietly(path: string | null | undefined): Promise<void> {
  if (path) await rm(path, { force: true }).catch(() => undefined);
}

export function createManagedExportTemps(): ManagedExportTemps {
  const paths = new Set<string>();

  function unregisterManagedExportTemp(path: string) {
    if (paths.delete(resolve(path))) removeEmptyExportFolder(dirname(resolve(path)));
  }

  async function discardManagedExportTemp(path: string) {
    await deleteFileQuietly(path);
    unregisterManagedExportTemp(path);
  }

  return {
    registerManagedExportTemp: (path) => void paths.add(resolve(path)),
    unregisterManagedExportTemp,
    isManagedExportTemp: (path) => paths.has(resolve(path)),
    discardManagedExportTemp,
    async discardAll() {
      await Promise.all([...paths].map(discardManagedExportTemp));
    },
  };
}
