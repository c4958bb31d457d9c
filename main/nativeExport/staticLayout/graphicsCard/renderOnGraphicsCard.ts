/*
 * Renders the picture of a video with a program for graphics cards, first NVIDIA's and then the
 * one for Windows. The recording is made decodable, the helper files are written, and a job built
 * from both is turned into a program with its own check of the result. An attempt runs that
 * program, then checks its summary and lastly the finished file. If NVIDIA's attempt fails, the
 * output is deleted and the Windows program takes over, unless the export is being cancelled. The
 * temporary folder is shared by all these steps and goes at the end, whatever the outcome.
 */
import { mkdir, stat } from 'node:fs/promises';
import { delimiter, dirname, isAbsolute, join } from 'node:path';
import { errorMessage } from '../../../../bridge/errorMessage';
import type {
  GraphicsCardLayout,
  NativeStaticLayoutProgress,
  NativeStaticLayoutRequest,
  StaticLayoutChunk,
  StaticLayoutMetrics,
} from '../../../../bridge/records/staticLayoutExport';
import type { MainContext } from '../../../context';
import type { FfmpegRun } from '../../../ffmpeg/ffmpegProcess';
import { deleteTemporary } from '../../../ground/deleteTemporary';
import {
  findCudaCompositorScript,
  findWindowsGpuExporter,
  type HelperSearch,
  probeNvidiaGpu,
} from '../../exportCapabilities';
import { deleteFileQuietly } from '../../managedExportTemps';
import {
  checkCudaCompositorOutput,
  checkWindowsGpuExporterOutput,
  type HelperSummary,
} from './checkHelperSummary';
import { buildCudaCompositorArgs, buildWindowsGpuExporterArgs, type HelperJob } from './helperArgs';
import { writeHelperFiles } from './helperFiles';
import { readStallLimit } from './helperProgress';
import { prepareSourceProxy } from './prepareSourceProxy';
import { type HelperProgram, runHelper } from './runHelper';

const minute = 60 * 1000;

/** The video that is wanted, and who is told of it. */
export interface CardRendering {
  request: NativeStaticLayoutRequest;
  layout: GraphicsCardLayout;
  outputPath: string;
  frameCount: number;
  ffmpegPath: string;
  ffprobePath: string;
  run: FfmpegRun;
  onProgress(currentFrame: number, details?: Partial<NativeStaticLayoutProgress>): void;
  /** Fails when the finished file isn't the video. */
  verify(): Promise<void>;
}

/** A video without its sound. */
export interface RenderedLayout {
  encoderName: string;
  metrics: StaticLayoutMetrics;
}

/**
 * Takes its message from the cause and keeps the cause itself. `triedPrograms` includes the
 * program that failed last: 1 if only the Windows program was tried, 2 if NVIDIA's had failed
 * before it.
 */
export class CardFailure extends Error {
  constructor(
    cause: unknown,
    readonly triedPrograms: number,
  ) {
    super(errorMessage(cause), { cause });
  }
}

interface Attempt {
  program: HelperProgram;
  /**
   * Returns a list of issues; an empty one means that the summary fits the expected length and
   * frame count.
   */
  check: (
    summary: HelperSummary,
    expected: { durationSec: number; frameCount: number },
  ) => string[];
}

/** Why NVIDIA's way isn't tried; null when it is. */
async function getCudaCompositorSkipReason(
  search: HelperSearch,
  { usesNvidiaCuda }: Pick<GraphicsCardLayout, 'usesNvidiaCuda'>,
): Promise<string | null> {
  const setting = search.env.QUILLARY_EXPERIMENTAL_NVIDIA_CUDA_EXPORT;
  if (search.platform !== 'win32') return 'not-windows';
  // The setting "0" rules NVIDIA's way out and "1" asks for it even if the layout doesn't; with
  // other values the layout decides.
  if (setting === '0' || (setting !== '1' && !usesNvidiaCuda)) return 'env-disabled';
  if (!(await findCudaCompositorScript(search))) return 'cuda-wrapper-unavailable';
  // Only a clear `false` from the probe counts as a missing card. When the setting alone asked for
  // this way, no probe is made.
  const isMissing = usesNvidiaCuda && (await probeNvidiaGpu(search.app)) === false;
  return isMissing ? 'nvidia-gpu-unavailable' : null;
}

export function createCardRenderer({
  shell,
  directories,
}: Pick<MainContext, 'shell' | 'directories'>) {
  const { platform, env, app } = shell;
  const search = { platform, env, app, workingFolder: process.cwd(), arch: process.arch };
  // Records are kept unless the setting is 0, off or false; a missing setting keeps them.
  const isKept = !/^(0|off|false)$/i.test((env.QUILLARY_NATIVE_EXPORT_DIAGNOSTICS ?? '').trim());
  const diagnosticsFolder = isKept ? join(directories.userData, 'native-export-diagnostics') : null;

  async function prepareCuda(job: HelperJob, rendering: CardRendering): Promise<Attempt | null> {
    const reason = await getCudaCompositorSkipReason(search, job.layout);
    if (reason) {
      // Being switched off is an ordinary state, so it gives no warning; the other reasons do.
      if (reason !== 'env-disabled') {
        console.warn('[native-static-layout-export] Skipping NVIDIA CUDA compositor', { reason });
      }
      return null;
    }
    // The skip reason is null only after this search has found a script, which is what the `!`
    // relies on.
    const script = (await findCudaCompositorScript(search))!;
    const { ffmpegPath, ffprobePath, request, outputPath } = rendering;
    // Lies inside the temporary folder of the rendering and is deleted along with it.
    const workFolder = join(dirname(rendering.outputPath), 'card', 'nvidia-cuda-work');
    // The copy of `env` below is a plain object in which `Path` and `PATH` are different keys.
    // Windows takes them for the same variable, so a second spelling would compete with the first,
    // and the one already present is used.
    const pathName = platform === 'win32' && 'Path' in env ? 'Path' : 'PATH';
    return {
      check: checkCudaCompositorOutput,
      program: {
        backend: 'nvidia-cuda-compositor',
        label: 'Experimental NVIDIA CUDA exporter',
        ...{ sessionId: request.sessionId, outputPath },
        command: env.QUILLARY_NVIDIA_CUDA_NODE_EXE || process.execPath,
        args: [script, ...buildCudaCompositorArgs(job, workFolder, env)],
        env: {
          ...env,
          QUILLARY_NVIDIA_CUDA_EXPORT_HIGH_PRIORITY:
            env.QUILLARY_NVIDIA_CUDA_EXPORT_HIGH_PRIORITY ?? '1',
          QUILLARY_FFMPEG_EXE: ffmpegPath,
          QUILLARY_FFPROBE_EXE: env.QUILLARY_FFPROBE_EXE || ffprobePath,
          // A bare name is found on the path already.
          ...(isAbsolute(ffmpegPath) && {
            [pathName]: `${dirname(ffmpegPath)}${delimiter}${env[pathName] ?? ''}`,
          }),
        },
        timeLimitMs: Math.max(20 * minute, 2000 * request.durationSec),
        stallLimitMs: readStallLimit(env.QUILLARY_NVIDIA_CUDA_AUTO_STALL_TIMEOUT_MS),
        isUrgent: true,
        diagnosticsFolder:
          diagnosticsFolder ??
          (env.QUILLARY_NVIDIA_CUDA_EXPORT_DIAGNOSTICS === '1'
            ? join(directories.userData, 'native-export-diagnostics')
            : null),
      },
    };
  }

  async function prepareWindows(job: HelperJob): Promise<Attempt> {
    const command = await findWindowsGpuExporter(search);
    // This is the last program to try, so a missing exporter ends the rendering with a
    // `CardFailure`.
    if (!command) throw new Error('Experimental Windows GPU exporter is not built');
    return {
      check: checkWindowsGpuExporterOutput,
      program: {
        backend: 'windows-d3d11-compositor',
        label: 'Experimental Windows GPU exporter',
        ...{ sessionId: job.request.sessionId, outputPath: job.outputPath },
        command,
        args: buildWindowsGpuExporterArgs(job),
        env,
        timeLimitMs: Math.max(15 * minute, 1000 * job.request.durationSec),
        stallLimitMs: readStallLimit(env.QUILLARY_NATIVE_GPU_STALL_TIMEOUT_MS),
        diagnosticsFolder,
      },
    };
  }

  // Runs one program and accepts its file only after both checks: first what the program says in
  // its summary, then what `verify` finds in the file. A failure of either throws, which lets the
  // caller go on to the next program.
  async function attempt(
    { program, check }: Attempt,
    rendering: CardRendering,
  ): Promise<StaticLayoutChunk> {
    const { request, frameCount, outputPath, run, verify, onProgress } = rendering;
    const { backend, label } = program;
    const { durationSec } = request;
    // Held for the whole attempt, checks included, and released in `finally`, so a failed program
    // doesn't keep the computer awake.
    const allowSuspension = app.blockPowerSave('Exporting a video');
    const startedAt = performance.now();
    const elapsed = () => Math.round(performance.now() - startedAt);
    try {
      const summary = await runHelper(program, run, (progress) => {
        const { currentFrame, totalFrames, percentage } = progress;
        // The lower bound of 1 ms avoids a division by zero when a report comes at once.
        const measuredFps = (1000 * currentFrame) / Math.max(1, elapsed());
        // NVIDIA's program may report its own average; if that is missing or 0, the measured one
        // is used.
        const averageFps =
          (backend === 'nvidia-cuda-compositor' && progress.averageFps) || measuredFps;
        // The further of the two measures counts, and it is scaled to the frames of the wanted
        // video: frame 50 of 200 at 40 percent gives 0.4, which is frame 120 of 300.
        const part = Math.max(currentFrame / totalFrames, percentage / 100);
        const details = { ...progress, backend, elapsedMs: elapsed(), averageFps };
        onProgress(Math.floor(frameCount * part), details);
      });
      const issues = check(summary, { durationSec, frameCount });
      if (issues.length > 0) {
        throw new Error(`${label} produced an invalid output: ${issues.join('; ')}`);
      }
      await verify();
      const summaryName =
        backend === 'nvidia-cuda-compositor' ? 'nvidiaCudaSummary' : 'windowsGpuSummary';
      return {
        ...{ index: 0, startSec: 0, durationSec, backend, elapsedMs: elapsed() },
        outputBytes: (await stat(outputPath)).size,
        [summaryName]: summary,
      };
    } finally {
      allowSuspension();
    }
  }

  /** Fails with a `CardFailure` when no program could render the video. */
  return async function renderOnGraphicsCard(rendering: CardRendering): Promise<RenderedLayout> {
    const { layout, outputPath, ffmpegPath, run } = rendering;
    const folder = join(dirname(outputPath), 'card');
    // Not recursive, so the parent must exist and the folder must not. A failure here comes before
    // the `try`: it is thrown as it is, and a folder that was there already isn't deleted.
    await mkdir(folder, { mode: 0o700 });
    let failedPrograms = 0;
    try {
      const proxyPath = join(folder, 'source-proxy.mp4');
      const proxy = await prepareSourceProxy(ffmpegPath, rendering.request, proxyPath, run);
      // A copy, so the programs read the decodable file while the caller's request keeps the
      // original path.
      const request = { ...rendering.request, inputPath: proxy.inputPath };
      const files = await writeHelperFiles(request, layout, folder);
      const job: HelperJob = { request, layout, files, outputPath };
      // Reads `failedPrograms` when it is called, so the fallback count is 1 if the Windows
      // program succeeds after NVIDIA's has failed.
      const describe = (chunk: StaticLayoutChunk): RenderedLayout => ({
        encoderName: chunk.backend,
        metrics: {
          ...{ chunkCount: 1, chunkDurationSec: chunk.durationSec, chunkExecMs: chunk.elapsedMs },
          ...{ fallbackChunkCount: failedPrograms, chunks: [chunk] },
          ...(proxy.elapsedMs > 0 && { staticAssetExecMs: proxy.elapsedMs }),
        },
      });
      const cuda = await prepareCuda(job, rendering);
      if (cuda) {
        try {
          return describe(await attempt(cuda, rendering));
        } catch (error) {
          // A cancelled export must not start the second program.
          if (run.terminating) throw error;
          failedPrograms += 1;
          console.warn(
            '[native-static-layout-export] Experimental NVIDIA CUDA compositor failed or produced invalid output; falling back to Windows GPU compositor:',
            error,
          );
          // Removes what the failed program may have left, so that it can't be taken for the
          // result of the next one.
          await deleteFileQuietly(outputPath);
        }
      }
      return describe(await attempt(await prepareWindows(job), rendering));
    } catch (error) {
      throw new CardFailure(error, failedPrograms + 1);
    } finally {
      // Errors of the clean-up are swallowed, since they would otherwise replace the result or the
      // real failure.
      await deleteTemporary(folder).catch(() => undefined);
    }
  };
}
