import { stat } from 'node:fs/promises';
import { runFfmpegProcess } from '../ffmpeg/ffmpegProcess';
import { inputArgs } from '../ffmpeg/inputArgs';
import { readFfmpegDuration } from './probeRecording';

export interface RecordedOutput {
  fileSizeBytes: number;
  durationSeconds: number;
}

/** Nothing is known against the recording. */
export class UncheckedRecordingError extends Error {}

/** Not even the headers of a video fit into less. */
const smallestVideoBytes = 1024;

/**
 * Decodes the first picture of a recording; throws with the reason when it can't be played, and an
 * `UncheckedRecordingError` when FFmpeg doesn't get to tell.
 */
export async function validateRecordedOutput(
  path: string,
  ffmpegPath: string,
): Promise<RecordedOutput> {
  const status = await stat(path);
  if (!status.isFile()) throw new Error(`Recorded output is not a file: ${path}`);
  if (status.size === 0) throw new Error(`Recorded output is empty: ${path}`);
  if (status.size < smallestVideoBytes) {
    throw new Error(
      `Recorded output is too small to contain playable video (${status.size} bytes): ${path}`,
    );
  }
  const decodeOnePicture = ['-map', '0:v:0', '-frames:v', '1', '-f', 'null', '-'];
  const { success, code, signal, stderr } = await runFfmpegProcess(
    ffmpegPath,
    ['-hide_banner', ...inputArgs(path), ...decodeOnePicture],
    20_000,
  );
  if (code === null) {
    throw new UncheckedRecordingError(signal ? `FFmpeg was ended by ${signal}` : stderr);
  }
  if (!success) {
    throw new Error(stderr.trim() || `Recorded output could not be decoded: ${path}`);
  }
  if (!/Stream #.*Video:/i.test(stderr)) {
    throw new Error(`Recorded output does not contain a readable video stream: ${path}`);
  }
  const durationSeconds = readFfmpegDuration(stderr);
  if (!(durationSeconds > 0)) {
    throw new Error(`Recorded output has an invalid duration: ${path}`);
  }
  return { fileSizeBytes: status.size, durationSeconds };
}
