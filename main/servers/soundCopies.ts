import { inputArgs } from '../ffmpeg/inputArgs';
import type { MediaCopies } from '../ffmpeg/mediaCopies';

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

type SoundCopyKind = keyof typeof kinds;

export const isSoundCopyKind = (value: unknown): value is SoundCopyKind =>
  typeof value === 'string' && Object.hasOwn(kinds, value);

/** A copy of sound that browsers can play as it is meant. */
export function findSoundCopy(
  { findMediaCopy }: Pick<MediaCopies, 'findMediaCopy'>,
  path: string,
  kind: SoundCopyKind,
): Promise<string> {
  return findMediaCopy(path, 'sound.m4a', [
    // The copy keeps to the clock of the file, which may not begin at 0.
    ...['-copyts', ...inputArgs(path), '-map', '0:a:0'],
    ...[...kinds[kind], '-f', 'mp4'],
  ]);
}
