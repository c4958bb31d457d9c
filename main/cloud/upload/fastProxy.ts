import { constants, setPriority } from 'node:os';
import {
  describeFfmpegFailure,
  type FfmpegRun,
  runFfmpegProcess,
} from '../../ffmpeg/ffmpegProcess';
import type { FfmpegPrograms } from '../../ffmpeg/ffmpegPrograms';
import { inputArgs } from '../../ffmpeg/inputArgs';
import { resolveAudioFallbackPaths } from '../../recording/audioSidecars';
import { hasAudioStream } from '../../recording/probeRecording';
import { say } from '../../texts/say';

interface FastProxyAudioInput {
  /** A sound file, or the video itself. */
  path: string;
  /** By how much it starts after the video. */
  delayMs: number;
}

interface FastProxyOptions {
  videoPath: string;
  audioInputs: readonly FastProxyAudioInput[];
  outputPath: string;
}

const largestWidth = 854;
const frameRate = 24;
const timeLimitMs = 10 * 60 * 1000;

/** A small copy with all of the sound in one track: quick to make and to send. */
export function buildFastProxyArgs({ videoPath, audioInputs, outputPath }: FastProxyOptions) {
  const files = audioInputs.map(({ path }) => path).filter((path) => path !== videoPath);
  const mixed = audioInputs.map((_, index) => `[a${index}]`).join('');
  let lastFile = 0;
  const filters = [
    // The encoder takes even sizes only, also of a recording that is odd and small.
    `[0:v]scale='min(${largestWidth},trunc(iw/2)*2)':-2:flags=bicubic,fps=${frameRate},format=yuv420p[vout]`,
    ...audioInputs.map(({ path, delayMs }, index) => {
      if (path !== videoPath) lastFile += 1;
      const source = `[${path === videoPath ? 0 : lastFile}:a:0]`;
      const delay = Math.round(delayMs) > 0 ? `adelay=${Math.round(delayMs)}:all=1,` : '';
      return `${source}${delay}aresample=48000[a${index}]`;
    }),
    ...(audioInputs.length > 1
      ? [`${mixed}amix=inputs=${audioInputs.length}:normalize=0:duration=longest[aout]`]
      : []),
    ...(audioInputs.length === 1 ? ['[a0]anull[aout]'] : []),
  ];
  const sound = ['-map', '[aout]', '-c:a', 'aac', '-b:a', '96k', '-ac', '1'];
  return [
    ...['-hide_banner', '-loglevel', 'error', '-y', ...inputArgs(videoPath)],
    ...files.flatMap(inputArgs),
    ...['-filter_complex', filters.join(';'), '-map', '[vout]'],
    ...(audioInputs.length > 0 ? sound : []),
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '32'],
    ...['-shortest', '-movflags', '+faststart', outputPath],
  ];
}

async function findAudioInputs(videoPath: string, ffmpeg: string): Promise<FastProxyAudioInput[]> {
  const { paths, startDelayMsByPath } = await resolveAudioFallbackPaths(videoPath, ffmpeg);
  if (paths.length > 0) {
    return paths.map((path) => ({ path, delayMs: startDelayMsByPath[path] ?? 0 }));
  }
  return (await hasAudioStream(videoPath, ffmpeg)) ? [{ path: videoPath, delayMs: 0 }] : [];
}

/** The editor opens on the recording at the same time. */
function letOthersGoFirst(pid: number | undefined) {
  try {
    if (pid !== undefined) setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // It may have ended already.
  }
}

/** Writes the copy of a recording that goes to the service. */
export async function prepareFastProxy(
  { resolveFfmpegPath }: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
  videoPath: string,
  outputPath: string,
  run: FfmpegRun = { terminating: false, currentProcess: null },
): Promise<void> {
  const ffmpeg = await resolveFfmpegPath();
  const audioInputs = await findAudioInputs(videoPath, ffmpeg);
  const args = buildFastProxyArgs({ videoPath, audioInputs, outputPath });
  const running = runFfmpegProcess(ffmpeg, args, timeLimitMs, run);
  letOthersGoFirst(run.currentProcess?.pid);
  const result = await running;
  if (result.success) return;
  const reason = describeFfmpegFailure(result).slice(-300);
  throw new Error(say('Could not prepare the video for Quillary: {{reason}}', { reason }));
}
