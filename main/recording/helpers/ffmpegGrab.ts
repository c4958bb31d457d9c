/*
 * Records the screen or a window with FFmpeg and hands the finished file to be finalized. Starting
 * builds the arguments for the platform, creates the file, launches FFmpeg and waits briefly to
 * see whether it stays alive. Stopping asks it to quit, waits for its end and then finalizes the
 * take. One state variable allows a single grab at a time, and failures reach the caller as
 * replies, not as rejections.
 */
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { IpcResult } from '../../../bridge/records/ipcResult';
import type { CaptureSource, StoredRecordingResult } from '../../../bridge/records/recording';
import type { Rect, Shell, ShellWindow } from '../../../shell';
import type { FfmpegPrograms } from '../../ffmpeg/ffmpegPrograms';
import { deleteFile } from '../../ground/deleteFile';
import {
  isWindowCaptureSource,
  resolveSourceDisplay,
  windowHandleFromSourceId,
} from '../captureTarget';
import { createGrowingFile } from '../growingFile';
import { getLinuxWindowBounds } from '../windowBounds';
import { failure } from './failures';
import { type HelperProcess, type StartHelper, waitForEnd } from './helperProcess';

/** One that can't work has ended by then. */
const startMs = 900;
/**
 * Quitting includes finishing the encoding and moving the file's index to its front, which takes
 * longer for long takes.
 */
const stopMs = 45_000;

const grab = (format: string, ...input: string[]) => [
  ...['-f', format, '-framerate', '60', '-draw_mouse', '0'],
  ...input,
];

const x11Input = (display: string, { x, y, width, height }: Rect) => {
  // Whole pixels, and at least 2 each way: a width of 0.4 becomes 2, one of 640.4 becomes 640.
  const size = [width, height].map((length) => Math.max(2, Math.round(length))).join('x');
  return ['-video_size', size, '-i', `${display}+${Math.round(x)},${Math.round(y)}`];
};

const gdiInput = ({ id, windowTitle, name }: CaptureSource) => {
  // A handle names exactly one window, so it goes before the title, which other windows may share
  // or which may change.
  const handle = windowHandleFromSourceId(id);
  if (handle !== null) return `hwnd=${handle}`;
  // An empty title could match no particular window, so it is refused below before FFmpeg is
  // started.
  const title = (windowTitle ?? name).trim();
  if (title === '') throw new Error('Missing window identifier for FFmpeg window capture');
  return `title=${title}`;
};

/** In pixels of the X screen, as windows are told. */
function findDisplay(screens: Shell['screens'], source: CaptureSource): Rect {
  const primary = screens.primary();
  const { x, y, width, height } = resolveSourceDisplay(source, screens.all(), primary).bounds;
  // The primary display's scale is applied to whichever display was found: with a scale of 2, one
  // at 960,0 of 640x360 becomes 1920,0 of 1280x720.
  const { scaleFactor } = primary;
  return {
    x: x * scaleFactor,
    y: y * scaleFactor,
    width: width * scaleFactor,
    height: height * scaleFactor,
  };
}

async function describeInput(
  { platform, env, screens }: Pick<Shell, 'platform' | 'env' | 'screens'>,
  source: CaptureSource,
): Promise<string[]> {
  const isWindow = isWindowCaptureSource(source);
  if (platform === 'darwin') {
    return ['-f', 'avfoundation', '-capture_cursor', '0', '-framerate', '60', '-i', '1:none'];
  }
  if (platform === 'win32') return grab('gdigrab', '-i', isWindow ? gdiInput(source) : 'desktop');
  // Window bounds are used as they come, while display bounds are scaled first. Both must be in X
  // pixels for the input below.
  const bounds = isWindow ? await getLinuxWindowBounds(source) : findDisplay(screens, source);
  if (!bounds) throw new Error('Unable to resolve Linux window bounds for FFmpeg capture');
  return grab('x11grab', ...x11Input(env.DISPLAY || ':0.0', bounds));
}

/**
 * A line for each second, which this program reads. When it has been killed, nobody does: FFmpeg
 * then completes the take and ends, while it would otherwise record the screen for ever.
 */
const signOfLife = [
  ...['-map', '0:v', '-vf', 'fps=1,scale=2:2', '-c:v', 'rawvideo', '-f', 'framecrc', 'pipe:1'],
];

export async function buildFfmpegCaptureArgs(
  shell: Pick<Shell, 'platform' | 'env' | 'screens'>,
  source: CaptureSource,
  output: string,
): Promise<string[]> {
  // Says how the incoming colours are to be read; the output is limited-range BT.709 either way,
  // and the tags further down must agree with that conversion.
  const range = shell.platform === 'darwin' ? 'auto' : 'full';
  const colors = `in_range=${range}:out_range=tv:out_color_matrix=bt709:sws_dither=bayer`;
  // The order matters to FFmpeg: options before the input describe the input, and the others
  // belong to the output that follows them. The sign of life is a complete output of its own, so
  // its filter and codec don't touch the take's.
  return [
    '-y',
    ...(await describeInput(shell, source)),
    ...signOfLife,
    ...['-an', '-vf', `scale=${colors}`, '-c:v', 'libx264', '-preset', 'veryfast'],
    ...['-pix_fmt', 'yuv420p', '-colorspace', 'bt709', '-color_primaries', 'bt709'],
    ...['-color_trc', 'bt709', '-color_range', 'tv', '-movflags', '+faststart', output],
  ];
}

/** FFmpeg's own capture of the screen. No window uses it; it works without any other program. */
interface FfmpegGrab {
  /**
   * Succeeds once FFmpeg has survived its first moments; a failure is told in the reply.
   */
  start(source: CaptureSource): Promise<IpcResult>;
  /** Also saves what FFmpeg has left when it ended by itself. */
  stop(by: ShellWindow | null): Promise<StoredRecordingResult>;
  close(): Promise<void>;
}

interface Grab {
  ffmpeg: HelperProcess;
  path: string;
}

export function createFfmpegGrab(
  shell: Pick<Shell, 'platform' | 'env' | 'screens'>,
  tools: {
    startHelper: StartHelper;
    resolveFfmpegPath: FfmpegPrograms['resolveFfmpegPath'];
    resolveFolder(): Promise<string>;
    /**
     * Called after FFmpeg has ended or been killed, as the file is still being written before
     * that.
     */
    finalize(videoPath: string, by: ShellWindow | null): Promise<StoredRecordingResult>;
  },
): FfmpegGrab {
  // Becomes "starting" before the first wait, so a second start is refused while the first is
  // still under way.
  let state: 'idle' | 'starting' | Grab = 'idle';

  async function start(source: CaptureSource): Promise<Grab> {
    const folder = await tools.resolveFolder();
    const path = join(folder, `recording-${Date.now()}.mp4`);
    const args = await buildFfmpegCaptureArgs(shell, source, path);
    // Input and program are settled before the file is created, so a failure in either leaves no
    // empty file behind.
    const program = await tools.resolveFfmpegPath();
    // FFmpeg itself would write through a link.
    await (await createGrowingFile(path)).close();
    const ffmpeg = tools.startHelper(program, args, { folder });
    // The sleep gives undefined and an ended FFmpeg gives an object, so no end means that it is
    // still running after 900 ms.
    const end = await Promise.race([ffmpeg.ended, sleep(startMs)]);
    if (!end) return { ffmpeg, path };
    // FFmpeg ended too early for a take, so the file created above goes too. Its own output then
    // explains the failure, or its exit code when it printed nothing.
    await deleteFile(path);
    const { code } = end;
    throw new Error(
      ffmpeg.output.trim() || `FFmpeg exited before recording started (code ${code ?? 'unknown'})`,
    );
  }

  async function save({ ffmpeg, path }: Grab, by: ShellWindow | null) {
    // FFmpeg's key for quitting, which lets it complete the file; a kill would leave an MP4
    // without its index.
    ffmpeg.tell('q');
    const end = await waitForEnd(ffmpeg, stopMs);
    try {
      // Tried even when FFmpeg had to be killed, since the file may still be usable.
      return await tools.finalize(path, by);
    } catch (error) {
      // After a kill the timeout is the likelier reason, so it is reported with the finalizing
      // error as its cause; after a normal end that error is passed on as it is.
      throw end ? error : new Error('Timed out waiting for FFmpeg to stop', { cause: error });
    }
  }

  async function stop(by: ShellWindow | null): Promise<StoredRecordingResult> {
    // Both "idle" and "starting" are strings; a grab that runs is an object.
    if (typeof state === 'string') return failure('No FFmpeg recording is active.');
    const grabbed = state;
    // Set before the wait, so that a second stop can't finalize the same file again.
    state = 'idle';
    try {
      return await save(grabbed, by);
    } catch (error) {
      console.error('Failed to stop FFmpeg recording:', error);
      return failure('Failed to stop FFmpeg recording', error);
    }
  }

  return {
    async start(source) {
      if (state !== 'idle') return failure('An FFmpeg recording is already active.');
      state = 'starting';
      try {
        // An early exit throws here and brings the state back to idle below, so the next start
        // isn't refused.
        state = await start(source);
        return { success: true };
      } catch (error) {
        state = 'idle';
        console.error('Failed to start FFmpeg recording:', error);
        return failure('Failed to start FFmpeg recording', error);
      }
    },
    stop,
    async close() {
      await stop(null);
    },
  };
}
