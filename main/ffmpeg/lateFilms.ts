import { execFile } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { promisify } from 'node:util';
import { mediaMimeType } from '../ground/mediaTypes';
import { isOwnRecording } from '../ground/recordingFiles';
import { inputArgs } from './inputArgs';
import type { MediaCopies } from './mediaCopies';

/**
 * A part of a stream keeps the stream's clock, so its first picture may come after minutes. Browsers
 * then show a long still, or hide the film's end.
 */
export interface LateFilms {
  /** A copy whose clock begins with the first picture; the file itself when it has no need of one. */
  beginAtFirstPicture(path: string): Promise<string>;
}

/** Less isn't noticed: many films have a little sound before their first picture. */
const unnoticedSeconds = 0.2;
const run = promisify(execFile);

interface FilmStart {
  isMp4: boolean;
  pictureSeconds: number;
}

/** Null unless the film has pictures, and all of it begins late. */
async function findLateStart(ffprobePath: string, path: string): Promise<FilmStart | null> {
  const entries = 'format=format_name,start_time:stream=start_time';
  const { stdout } = await run(
    ffprobePath,
    [
      ...['-v', 'error', '-select_streams', 'v:0', '-show_entries', entries, '-of', 'json'],
      ...inputArgs(path),
    ],
    { timeout: 30_000 },
  );
  const { format, streams } = JSON.parse(stdout) as {
    format?: { format_name?: string; start_time?: string };
    streams?: { start_time?: string }[];
  };
  const pictureSeconds = Number(streams?.[0]?.start_time);
  const isLate = Number(format?.start_time) > unnoticedSeconds && pictureSeconds > 0;
  return isLate ? { isMp4: /\bmp4\b/.test(format?.format_name ?? ''), pictureSeconds } : null;
}

export function createLateFilms(
  { findMediaCopy }: Pick<MediaCopies, 'findMediaCopy'>,
  resolveFfprobePath: () => string | Promise<string>,
): LateFilms {
  /** By path and time of change. */
  const starts = new Map<string, Promise<FilmStart | null>>();
  /** A player asks for a film piece by piece, and all of them must be of the same file. */
  const failed = new Set<string>();

  async function findStart(path: string): Promise<FilmStart | null> {
    const { size, mtimeMs } = await stat(path);
    const key = [size, mtimeMs, path].join();
    const start = starts.get(key) ?? findLateStart(await resolveFfprobePath(), path);
    starts.set(key, start);
    return start;
  }

  return {
    async beginAtFirstPicture(path) {
      const isOther = isOwnRecording(path) || /^(image|audio)/.test(mediaMimeType(path));
      if (isOther || failed.has(path)) return path;
      try {
        const start = await findStart(path);
        if (!start) return path;
        return await findMediaCopy(path, `film${extname(path)}`, [
          ...['-copyts', '-itsoffset', `${-start.pictureSeconds}`, ...inputArgs(path)],
          ...['-map', '0:v:0', '-map', '0:a?', '-c', 'copy'],
          // The sound's lead-in stays before the start; it would push the first picture back.
          ...['-avoid_negative_ts', 'disabled', '-f', start.isMp4 ? 'mov' : 'matroska'],
        ]);
      } catch (error) {
        console.warn(`The film is played by its own clock: ${path}`, error);
        failed.add(path);
        return path;
      }
    },
  };
}
