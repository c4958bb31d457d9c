import { mkdir, rm } from 'node:fs/promises';
import { delimiter, dirname, isAbsolute, join } from 'node:path';
import type {
  GraphicsCardLayout,
  NativeStaticLayoutRequest,
} from '../../../../bridge/records/staticLayoutExport';
import type { MainContext } from '../../../context';
import type { FfmpegRun } from '../../../ffmpeg/ffmpegProcess';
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
import { type GpuHelperProgress, readStallLimit } from './helperProgress';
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
  onProgress(currentFrame: number): void;
  /** Fails when the finished file isn't the video. */
  verify(): Promise<void>;
}

interface Attempt {
  program: HelperProgram;
  check: (
    summary: HelperSummary,
    expected: { durationSec: number; frameCount: number },
  ) => string[];
}

/** Why NVIDIA's way isn't tried; null when it is. */
export async function getCudaCompositorSkipReason(
  search: HelperSearch,
  { usesNvidiaCuda }: Pick<GraphicsCardLayout, 'usesNvidiaCuda'>,
): Promise<string | null> {
  const setting = search.env.QUILLARY_EXPERIMENTAL_NVIDIA_CUDA_EXPORT;
  if (search.platform !== 'win32') return 'not-windows';
  if (setting === '0' || (setting !== '1' && !usesNvidiaCuda)) return 'env-disabled';
  if (!(await findCudaCompositorScript(search))) return 'cuda-wrapper-unavailable';
  const isMissing = usesNvidiaCuda && (await probeNvidiaGpu(search.app)) === false;
  return isMissing ? 'nvidia-gpu-unavailable' : null;
}

export function createCardRenderer({
  shell,
  directories,
}: Pick<MainContext, 'shell' | 'directories'>) {
  const { platform, env, app } = shell;
  const search = { platform, env, app, workingFolder: process.cwd(), arch: process.arch };
  const isKept = !/^(0|off|false)$/i.test((env.QUILLARY_NATIVE_EXPORT_DIAGNOSTICS ?? '').trim());
  const diagnosticsFolder = isKept ? join(directories.userData, 'native-export-diagnostics') : null;

  async function prepareCuda(job: HelperJob, rendering: CardRendering): Promise<Attempt | null> {
    const reason = await getCudaCompositorSkipReason(search, job.layout);
    if (reason) {
      if (reason !== 'env-disabled') {
        console.warn('[native-static-layout-export] Skipping NVIDIA CUDA compositor', { reason });
      }
      return null;
    }
    const script = (await findCudaCompositorScript(search))!;
    const { ffmpegPath, ffprobePath, request } = rendering;
    const workFolder = join(dirname(rendering.outputPath), 'card', 'nvidia-cuda-work');
    const pathName = platform === 'win32' && 'Path' in env ? 'Path' : 'PATH';
    return {
      check: checkCudaCompositorOutput,
      program: {
        backend: 'nvidia-cuda-compositor',
        label: 'Experimental NVIDIA CUDA exporter',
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
    if (!command) throw new Error('Experimental Windows GPU exporter is not built');
    return {
      check: checkWindowsGpuExporterOutput,
      program: {
        backend: 'windows-d3d11-compositor',
        label: 'Experimental Windows GPU exporter',
        command,
        args: buildWindowsGpuExporterArgs(job),
        env,
        timeLimitMs: Math.max(15 * minute, 1000 * job.request.durationSec),
        stallLimitMs: readStallLimit(env.QUILLARY_NATIVE_GPU_STALL_TIMEOUT_MS),
        diagnosticsFolder,
      },
    };
  }

  async function attempt({ program, check }: Attempt, rendering: CardRendering): Promise<string> {
    const { request, frameCount, run, verify, onProgress } = rendering;
    const allowSuspension = app.blockPowerSave('Exporting a video');
    try {
      const report = ({ currentFrame, totalFrames, percentage }: GpuHelperProgress) =>
        onProgress(Math.floor(frameCount * Math.max(currentFrame / totalFrames, percentage / 100)));
      const summary = await runHelper(program, run, report);
      const issues = check(summary, { durationSec: request.durationSec, frameCount });
      if (issues.length > 0) {
        throw new Error(`${program.label} produced an invalid output: ${issues.join('; ')}`);
      }
      await verify();
      return program.backend;
    } finally {
      allowSuspension();
    }
  }

  /** The name of the program that has rendered the video; fails when none could. */
  return async function renderOnGraphicsCard(rendering: CardRendering): Promise<string> {
    const { layout, outputPath, ffmpegPath, run } = rendering;
    const folder = join(dirname(outputPath), 'card');
    await mkdir(folder);
    try {
      const proxyPath = join(folder, 'source-proxy.mp4');
      const inputPath = await prepareSourceProxy(ffmpegPath, rendering.request, proxyPath, run);
      const request = { ...rendering.request, inputPath };
      const files = await writeHelperFiles(request, layout, folder);
      const job: HelperJob = { request, layout, files, outputPath };
      const cuda = await prepareCuda(job, rendering);
      if (cuda) {
        try {
          return await attempt(cuda, rendering);
        } catch (error) {
          if (run.terminating) throw error;
          console.warn(
            '[native-static-layout-export] Experimental NVIDIA CUDA compositor failed or produced invalid output; falling back to Windows GPU compositor:',
            error,
          );
          await deleteFileQuietly(outputPath);
        }
      }
      return await attempt(await prepareWindows(job), rendering);
    } finally {
      await rm(folder, { recursive: true, force: true }).catch(() => undefined);
    }
  };
}
