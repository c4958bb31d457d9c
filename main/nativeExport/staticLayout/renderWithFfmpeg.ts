/*
 * Renders the frames of a request with FFmpeg, at first the whole film in one go. With a card's
 * encoder, a range of frames that fails gets a second try without decoding on the card. If that
 * also ends for lack of memory and the film is longer than one piece, it is rendered piece by
 * piece and joined. The steps add to one shared metrics object, which is returned at the end.
 */
import { mkdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type {
  NativeStaticLayoutRequest,
  StaticLayoutChunk,
  StaticLayoutMetrics,
} from '../../../bridge/records/staticLayoutExport';
import {
  describeFfmpegFailure,
  type FfmpegRun,
  type FfmpegRunResult,
  runFfmpegProcess,
} from '../../ffmpeg/ffmpegProcess';
import { deleteTemporary } from '../../ground/deleteTemporary';
import { writeInPlace } from '../../ground/replaceFile';
import { buildConcatArgs, concatListLine, isCudaOutOfMemory, planChunks } from './chunks';
import { buildStaticLayoutArgs, type FrameRange } from './layoutArgs';

/**
 * Programs get at least this long. A range gets 4 seconds for each second of film once that is
 * more, which is the case beyond 225 seconds.
 */
const shortestTimeLimitMs = 15 * 60 * 1000;
const chunkSec = 120;

interface FfmpegRendering {
  request: NativeStaticLayoutRequest;
  encoder: string;
  outputPath: string;
  frameCount: number;
  ffmpegPath: string;
  run: FfmpegRun;
  onProgress(currentFrame: number): void;
}

/**
 * Keeps the program's result with the error, so that the outer catch can still read from `stderr`
 * whether memory ran out.
 */
class RenderingFailure extends Error {
  constructor(readonly result: FfmpegRunResult) {
    super(describeFfmpegFailure(result));
  }
}

/**
 * Renders the picture of a film. A graphics card whose memory runs out has another try without decoding,
 * and then with a shorter piece of the film at a time.
 */
export async function renderWithFfmpeg(rendering: FfmpegRendering): Promise<StaticLayoutMetrics> {
  const { request, encoder, outputPath, frameCount, ffmpegPath, run, onProgress } = rendering;
  const { frameRate, durationSec, surroundingsPath } = request;
  const hasCard = encoder === 'h264_nvenc';
  const metrics: StaticLayoutMetrics = {
    ...{ chunkCount: 1, chunkDurationSec: durationSec, chunkExecMs: 0, fallbackChunkCount: 0 },
    chunks: [],
  };

  async function tryRange(range: FrameRange, path: string, decodesOnCard: boolean) {
    const seconds = (range.end - range.start) / frameRate;
    const result = await runFfmpegProcess(
      ffmpegPath,
      buildStaticLayoutArgs(request, { encoder, decodesOnCard }, range, path),
      Math.max(shortestTimeLimitMs, 4000 * seconds),
      run,
      (report) => {
        const latest = [...report.matchAll(/^frame=\s*(\d+)/gm)].at(-1);
        // FFmpeg counts from the start of its range: frame 10 of a piece that starts at 120 is
        // frame 130 of the film.
        if (latest) onProgress(range.start + Number(latest[1]));
      },
    );
    // Failed tries are counted in this time as well, while `chunks` lists successful ones.
    metrics.chunkExecMs += result.elapsedMs;
    return result;
  }

  async function renderRange(range: FrameRange, path: string, index = 0): Promise<void> {
    let result = await tryRange(range, path, hasCard);
    let backend: StaticLayoutChunk['backend'] = encoder;
    if (hasCard) backend = surroundingsPath ? 'cuda-static-composite' : 'cuda-overlay';
    let fallbackReason: StaticLayoutChunk['fallbackReason'];
    // Any failure on the card earns the second try, not just a lack of memory, but a cancelled run
    // gets none.
    if (hasCard && !result.success && !run.terminating) {
      fallbackReason = isCudaOutOfMemory(result.stderr) ? 'cuda-oom' : 'cuda-overlay-failed';
      backend = 'cuda-scale-cpu-pad';
      metrics.fallbackChunkCount += 1;
      result = await tryRange(range, path, false);
    }
    if (!result.success) throw new RenderingFailure(result);
    metrics.chunks.push({
      index,
      startSec: range.start / frameRate,
      durationSec: (range.end - range.start) / frameRate,
      backend,
      elapsedMs: result.elapsedMs,
      outputBytes: (await stat(path)).size,
      fallbackReason,
    });
  }

  async function renderInChunks(folder: string) {
    const chunks = planChunks(frameCount, Math.round(chunkSec * frameRate)).map((range, index) => ({
      range,
      path: join(folder, `chunk-${String(index).padStart(4, '0')}.mp4`),
    }));
    for (const [index, { range, path }] of chunks.entries()) {
      // A cancel that comes between two programs has none to end, so it is noticed here.
      if (run.terminating) throw new Error('Native static layout export was cancelled');
      await renderRange(range, path, index);
    }
    const list = join(folder, 'chunks.txt');
    await writeInPlace(list, chunks.map(({ path }) => `${concatListLine(path)}\n`).join(''));
    const args = buildConcatArgs(list, outputPath);
    const joined = await runFfmpegProcess(ffmpegPath, args, shortestTimeLimitMs, run);
    if (!joined.success) throw new RenderingFailure(joined);
    Object.assign(metrics, {
      ...{ chunkCount: chunks.length, chunkDurationSec: chunkSec, concatExecMs: joined.elapsedMs },
    });
  }

  try {
    await renderRange({ start: 0, end: frameCount }, outputPath);
  } catch (error) {
    // A film that fits into one piece would be tried again at the same length. At 30 frames a
    // second a piece has 3600 frames.
    const isShort = frameCount <= chunkSec * frameRate;
    const isOutOfMemory =
      error instanceof RenderingFailure && isCudaOutOfMemory(error.result.stderr);
    if (run.terminating || isShort || !isOutOfMemory) throw error;
    console.warn('[native-static-layout-export] Rendering in chunks:', error.message);
    const folder = join(dirname(outputPath), 'chunks');
    await mkdir(folder, { mode: 0o700 });
    // The pieces are deleted whether joining them worked or not.
    await renderInChunks(folder).finally(() => deleteTemporary(folder));
  }
  return metrics;
}
