/*
 * Runs FFmpeg or ffprobe on a media file and turns their output into numbers and yes-or-no
 * answers. The two FFmpeg probes read its stderr, where it describes its input, while the ffprobe
 * one asks for JSON and takes failure as an answer.
 */
import { runFfmpegProcess } from '../ffmpeg/ffmpegProcess';
import { inputArgs } from '../ffmpeg/inputArgs';
import { parseVideoStreamStats } from '../ffmpeg/probeVideo';
import type { RunProgram } from '../ground/runProgram';

/** Seconds, as FFmpeg tells them of its input; NaN when it doesn't. */
export function readFfmpegDuration(text: string): number {
  // "Duration: 00:01:02.50" gives 0 + 60 + 2.5 = 62.5. Without a match the three parts are
  // undefined, and Number turns them into NaN.
  const [, hours, minutes, seconds] = text.match(/Duration:\s+(\d+):(\d+):(\d+(?:\.\d+)?)/) ?? [];
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}

/** 0 when it can't be told. */
export async function probeMediaDurationSeconds(path: string, ffmpegPath: string): Promise<number> {
  const { stderr } = await runFfmpegProcess(ffmpegPath, ['-hide_banner', ...inputArgs(path)], 5000);
  return readFfmpegDuration(stderr) || 0;
}

export async function hasAudioStream(path: string, ffmpegPath: string): Promise<boolean> {
  // Decodes a single audio frame into nothing, so the run needn't go through the whole file.
  const decodeSomeSound = ['-map', '0:a:0', '-frames:a', '1', '-f', 'null', '-'];
  const { stderr } = await runFfmpegProcess(
    ffmpegPath,
    ['-hide_banner', ...inputArgs(path), ...decodeSomeSound],
    20_000,
  );
  return /Stream #.*Audio:/i.test(stderr);
}

export interface VideoStreamDuration {
  durationSeconds: number | null;
  frameCount: number | null;
  frameRate: number | null;
}

const streamFields = 'stream=duration,nb_frames,nb_read_frames,avg_frame_rate,r_frame_rate';

export async function probeVideoStreamDuration(
  path: string,
  ffprobePath: string,
  run: RunProgram,
): Promise<VideoStreamDuration | null> {
  const args = ['-v', 'error', '-select_streams', 'v:0', '-show_entries', streamFields];
  try {
    const json = await run(ffprobePath, [...args, '-of', 'json', ...inputArgs(path)], {
      timeoutMs: 30_000,
    });
    const { durationSec, frameCount, frameRate } = parseVideoStreamStats(json);
    // Stands in for a duration the stream doesn't state: 90 frames at 30 per second make 3
    // seconds.
    const countedSeconds =
      frameCount !== null && frameRate !== null ? frameCount / frameRate : null;
    return { durationSeconds: durationSec ?? countedSeconds, frameCount, frameRate };
  } catch {
    return null;
  }
}
