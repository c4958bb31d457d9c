import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { deleteTemporary } from '../ground/deleteTemporary';
import { createExportFolder, type ExportPlaces } from '../ground/exportFolder';
import { exists } from '../ground/localPaths';
import {
  cancelRun,
  describeFfmpegFailure,
  type FfmpegRun,
  runFfmpegProcess,
} from './ffmpegProcess';

/** Copies of media files that can be played as they are meant, for as long as the program runs. */
export interface MediaCopies {
  /**
   * `args` tell FFmpeg what to read and how to write it, without the copy's path. Fails where FFmpeg can't
   * make the copy.
   */
  findMediaCopy(path: string, name: string, args: readonly string[]): Promise<string>;
  deleteMediaCopies(): Promise<void>;
}

/** Hours of sound take minutes on a slow machine. */
const patienceMs = 15 * 60 * 1000;

export function createMediaCopies(
  directories: ExportPlaces,
  resolveFfmpegPath: () => string | Promise<string>,
): MediaCopies {
  const copies = new Map<string, Promise<string>>();
  const runs = new Set<FfmpegRun>();
  const folders = new Set<string>();

  async function makeCopy(name: string, args: readonly string[]): Promise<string> {
    const run: FfmpegRun = { terminating: false, currentProcess: null };
    runs.add(run);
    const folder = await createExportFolder(directories);
    folders.add(folder);
    const copy = join(folder, name);
    const result = await runFfmpegProcess(
      await resolveFfmpegPath(),
      ['-v', 'error', '-nostdin', ...args, copy],
      patienceMs,
      run,
    );
    runs.delete(run);
    if (result.success) return copy;
    await forget(copy);
    throw new Error(describeFfmpegFailure(result));
  }

  async function forget(copy: string): Promise<void> {
    folders.delete(dirname(copy));
    await deleteTemporary(dirname(copy));
  }

  return {
    async findMediaCopy(path, name, args) {
      const { size, mtimeMs } = await stat(path);
      const key = [size, mtimeMs, path, ...args].join();
      const known = copies.get(key);
      // Something else may have tidied up the temporary folder.
      if (known && (await exists(await known))) return known;
      const copy = makeCopy(name, args);
      copies.set(key, copy);
      // The disk may have room the next time.
      copy.catch(() => copies.delete(key));
      return copy;
    },
    async deleteMediaCopies() {
      for (const run of runs) cancelRun(run);
      await Promise.all([...folders].map(deleteTemporary));
    },
  };
}
