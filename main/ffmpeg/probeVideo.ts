/*
 * Asks FFmpeg or FFprobe about one file and turns the answer into numbers.
 * `probeVideoMetadataWithFfmpeg` reads the banner, which also comes with a failed run, and tells
 * damaged files from those that merely hold no video. `probeVideoStreamStats` has FFprobe walk
 * through the packets, and passes its JSON to `parseVideoStreamStats`. Both hand the path over
 * through `inputArgs`.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { VideoSourceMetadata } from '../../bridge/records/videoMetadata';
import { inputArgs } from './inputArgs';
import { parseFfmpegBanner } from './parseFfmpegBanner';

const run = promisify(execFile);

/** What FFmpeg says of a file that begins like a video but can't be read as one. */
const damage = /Invalid data found when processing input|Input\/output error|End of file/;

export class DamagedVideoError extends Error {
  override readonly name = 'DamagedVideoError';
}

export async function probeVideoMetadataWithFfmpeg(
  ffmpegPath: string,
  path: string,
): Promise<VideoSourceMetadata> {
  const limits = { timeout: 30_000, maxBuffer: 4 * 2 ** 20 };
  // Without an output file FFmpeg tells what it has read and then fails.
  const { stdout = '', stderr = '' } = await run(
    ffmpegPath,
    ['-hide_banner', ...inputArgs(path)],
    limits,
  ).catch((error: { stdout?: string; stderr?: string }) => {
    // An error with output is read like a result; one without, as when the program can't be
    // started, goes on to the caller.
    if (error.stdout || error.stderr) return error;
    throw error;
  });
  const metadata = parseFfmpegBanner(`${stdout}\n${stderr}`);
  // `Input #0` shows that the file could be opened, so a sound gets the general error below even
  // if a damage message was printed too.
  if (!metadata && !/^Input #0/m.test(stderr) && damage.test(stderr)) {
    throw new DamagedVideoError(stderr.trim().split('\n').at(-1));
  }
  if (!metadata) throw new Error('Unable to parse native video metadata from FFmpeg output');
  return metadata;
}

/** What a file's first video stream really holds; `null` for what it doesn't tell. */
export interface VideoStreamStats {
  durationSec: number | null;
  frameCount: number | null;
  frameRate: number | null;
}

/**
 * `N/A`, zero, a negative or a missing value gives null, so callers can go on with `??`.
 */
function positive(value: unknown): number | null {
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0;
  return Number.isFinite(number) && number > 0 ? number : null;
}

function wholePositive(value: unknown): number | null {
  return positive(Math.round(positive(value) ?? 0));
}

/**
 * `30000/1001` gives about 29.97; `0/0` gives null, as neither part is positive.
 */
function ratio(value: unknown): number | null {
  const [numerator, denominator] = String(value).split('/').map(positive);
  return numerator && denominator ? numerator / denominator : null;
}

export function parseVideoStreamStats(json: string): VideoStreamStats {
  const { streams } = JSON.parse(json) as { streams?: Record<string, unknown>[] };
  const stream = streams?.[0];
  if (!stream) throw new Error('Unable to parse native video stream stats from FFprobe output');
  return {
    durationSec: positive(stream.duration),
    frameCount: wholePositive(stream.nb_read_packets) ?? wholePositive(stream.nb_frames),
    frameRate: ratio(stream.avg_frame_rate) ?? ratio(stream.r_frame_rate),
  };
}

const statsArgs = [
  ...['-v', 'error', '-select_streams', 'v:0', '-count_packets'],
  ...['-show_entries', 'stream=duration,nb_frames,nb_read_packets,avg_frame_rate,r_frame_rate'],
  ...['-of', 'json'],
];

/** Decoding the frames to count them would take minutes for a long video. */
export async function probeVideoStreamStats(
  ffprobePath: string,
  path: string,
): Promise<VideoStreamStats> {
  // The stream's packets are all read to be counted, so a large file takes far longer than its
  // banner.
  const limits = { timeout: 120_000, maxBuffer: 2 * 2 ** 20 };
  const { stdout } = await run(ffprobePath, [...statsArgs, ...inputArgs(path)], limits);
  return parseVideoStreamStats(stdout);
}
