import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  cancelRun,
  describeFfmpegFailure,
  type FfmpegRun,
  runFfmpegProcess,
} from '../ffmpeg/ffmpegProcess';
import { deleteTemporary } from '../ground/deleteTemporary';
import { createExportFolder, type ExportPlaces } from '../ground/exportFolder';
import { exists } from '../ground/localPaths';

/** FFmpeg's arguments for each kind of copy. */
const kinds = {
  /**
   * MP3 files don't say where their moments lie, or only roughly. Browsers then guess, and play another
   * place than they were told to.
   */
  indexed: ['-c:a', 'copy'],
  /** Of sound that browsers can't decode. Older versions of FFmpeg want to be told that they may. */
  decodable: [
    ...['-af', 'aresample=async=1:first_pts=0'],
    ...['-c:a', 'flac', '-sample_fmt', 's16', '-strict', 'experimental'],
  ],
};

export type SoundCopyKind = keyof typeof kinds;

export const isSoundCopyKind = (value: unknown): value is SoundCopyKind =>
  typeof value === 'string' && Object.hasOwn(kinds, value);

/** Copies of sound that browsers can play as it is meant, for as long as the program runs. */
export interface SoundCopies {
  /** Fails where FFmpeg can't make one. */
  findSoundCopy(path: string, kind: SoundCopyKind): Promise<string>;
  deleteSoundCopies(): Promise<void>;
}

/** Hours of sound take minutes on a slow machine. */
const patienceMs = 15 * 60 * 1000;

export function createSoundCopies(
  directories: ExportPlaces,
  resolveFfmpegPath: () => string | Promise<string>,
): SoundCopies {
  const copies = new Map<string, Promise<string>>();
  const runs = new Set<FfmpegRun>();
  const folders = new Set<string>();

  async function makeCopy(path: string, kind: SoundCopyKind): Promise<string> {
    const run: FfmpegRun = { terminating: false, currentProcess: null };
    runs.add(run);
    const folder = await createExportFolder(directories);
    folders.add(folder);
    const copy = join(folder, 'sound.m4a');
    const result = await runFfmpegProcess(
      await resolveFfmpegPath(),
      [
        // The copy keeps to the clock of the file, which may not begin at 0.
        ...['-v', 'error', '-nostdin', '-copyts', '-i', path, '-map', '0:a:0'],
        ...[...kinds[kind], '-f', 'mp4', copy],
      ],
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
    async findSoundCopy(path, kind) {
      const { size, mtimeMs } = await stat(path);
      const key = [kind, size, mtimeMs, path].join();
      const known = copies.get(key);
      // Something else may have tidied up the temporary folder.
      if (known && (await exists(await known))) return known;
      const copy = makeCopy(path, kind);
      copies.set(key, copy);
      // The disk may have room the next time.
      copy.catch(() => copies.delete(key));
      return copy;
    },
    async deleteSoundCopies() {
      for (const run of runs) cancelRun(run);
      await Promise.all([...folders].map(deleteTemporary));
    },
  };
}
