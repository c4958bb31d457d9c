import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { NativeStaticLayoutRequest } from '../../../bridge/records/staticLayoutExport';
import type { ShellWindow } from '../../../shell';
import type { MainContext } from '../../app/context';
import {
  cancelRun,
  describeFfmpegFailure,
  type FfmpegRun,
  runFfmpegProcess,
} from '../ffmpegProcess';
import type { FfmpegPrograms } from '../ffmpegPrograms';
import { createExportFolder, type ManagedExportTemps } from '../managedExportTemps';
import { createMuxProgressParser } from '../muxProgress';
import { onPageGone } from '../pageBelongings';
import { createNativeEncoderSelection } from '../selectNativeEncoder';
import { checkLayoutRequest } from './checkLayoutRequest';
import { buildStaticLayoutArgs, countFrames } from './layoutArgs';
import { verifyNativeOutput } from './verifyNativeOutput';

const shortestTimeLimitMs = 15 * 60 * 1000;

interface LayoutRun extends FfmpegRun {
  sessionId: string;
  /** Settles when its program and, unless it succeeded, its files are gone. */
  ended: Promise<unknown>;
}

/** Whole videos, still without sound, that FFmpeg renders from the description of an edit. */
export function registerStaticLayoutIpc(
  context: MainContext,
  programs: FfmpegPrograms,
  temps: ManagedExportTemps,
) {
  const { ipc, shell, directories, approvedMedia } = context;
  const selectNativeEncoder = createNativeEncoderSelection(shell.platform, directories.temp);
  const runs = new Set<LayoutRun>();

  async function approveFiles(request: NativeStaticLayoutRequest) {
    const { inputPath, surroundingsPath } = request;
    const input =
      typeof inputPath === 'string' && (await approvedMedia.resolveApprovedMediaFile(inputPath));
    if (!input) throw new Error('Native input is not an approved readable media file');
    if (surroundingsPath !== undefined && !temps.isManagedExportTemp(surroundingsPath)) {
      throw new Error('Native background image is not an app-managed export temp');
    }
    return { ...request, inputPath: input };
  }

  async function render(
    request: NativeStaticLayoutRequest,
    run: FfmpegRun,
    onProgress: (currentFrame: number) => void,
  ) {
    const { durationSec, encodingMode } = request;
    const frameCount = countFrames(request);
    const ffmpegPath = await programs.resolveFfmpegPath();
    const encoderName = await selectNativeEncoder(ffmpegPath, encodingMode);
    const folder = await createExportFolder(directories.temp);
    const tempPath = join(folder, 'quillary-static-layout.mp4');
    try {
      const rendered = await runFfmpegProcess(
        ffmpegPath,
        buildStaticLayoutArgs(request, encoderName, tempPath),
        Math.max(shortestTimeLimitMs, 4000 * durationSec),
        run,
        createMuxProgressParser(durationSec, ({ ratio }) =>
          onProgress(Math.floor(ratio * frameCount)),
        ),
      );
      if (!rendered.success) throw new Error(describeFfmpegFailure(rendered));
      await verifyNativeOutput(await programs.resolveFfprobePath(), tempPath, {
        durationSec,
        frameCount,
      });
      // The cancel may have come when there was nothing left to end.
      if (run.terminating) throw new Error('cancelled');
      temps.registerManagedExportTemp(tempPath);
      return { tempPath, encoderName, renderMs: rendered.elapsedMs };
    } catch (error) {
      await rm(folder, { recursive: true, force: true }).catch(() => undefined);
      throw error;
    }
  }

  async function exportLayout(
    sender: ShellWindow,
    asked: NativeStaticLayoutRequest,
    run: FfmpegRun,
  ) {
    try {
      checkLayoutRequest(asked);
      const request = await approveFiles(asked);
      const { sessionId } = request;
      const totalFrames = countFrames(request);
      const video = await render(request, run, (currentFrame) => {
        if (run.terminating || sender.isDestroyed()) return;
        const progress = { sessionId, currentFrame, totalFrames };
        ipc.send(sender, 'native-static-layout-export-progress', progress);
      });
      return { success: true as const, ...video };
    } catch (error) {
      if (!run.terminating) console.warn('[native-static-layout-export] Failed:', error);
      const reason = error instanceof Error ? error.message : String(error);
      return {
        success: false as const,
        error: run.terminating ? 'Native static layout export was cancelled' : reason,
      };
    }
  }

  ipc.handle('native-static-layout-export', async (sender, request) => {
    const base: FfmpegRun = { terminating: false, currentProcess: null };
    const ended = exportLayout(sender, request, base);
    const run: LayoutRun = Object.assign(base, { sessionId: request.sessionId, ended });
    runs.add(run);
    const stopListening = onPageGone(sender, () => cancelRun(run));
    try {
      return await ended;
    } finally {
      stopListening();
      runs.delete(run);
    }
  });

  async function cancel(cancelled: readonly LayoutRun[]) {
    cancelled.forEach(cancelRun);
    await Promise.all(cancelled.map(({ ended }) => ended));
  }
  ipc.handle('native-static-layout-export-cancel', async (_, sessionId) => {
    await cancel([...runs].filter((run) => run.sessionId === sessionId));
    return { success: true };
  });
  shell.app.onQuitCleanup(() => cancel([...runs]));
}
