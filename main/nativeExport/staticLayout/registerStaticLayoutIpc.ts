/*
 * Answers a page's request to render an edit into a video file. The request is checked, its files
 * are approved, and the frames come from the Windows graphics card renderer where the request asks
 * for it, otherwise or as a fallback from FFmpeg. The result lies in a folder of its own, which is
 * deleted when rendering fails. One run object per request ties the rendering to its cancelling,
 * whether by a cancel request, the page going away or the app quitting.
 */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage } from '../../../bridge/errorMessage';
import type { NativeStaticLayoutRequest } from '../../../bridge/records/staticLayoutExport';
import type { ShellWindow } from '../../../shell';
import type { MainContext } from '../../context';
import { cancelRun, type FfmpegRun } from '../../ffmpeg/ffmpegProcess';
import type { FfmpegPrograms } from '../../ffmpeg/ffmpegPrograms';
import { deleteTemporary } from '../../ground/deleteTemporary';
import { createExportFolder } from '../../ground/exportFolder';
import { onPageGone } from '../../ground/pageBelongings';
import { deleteFileQuietly, type ManagedExportTemps } from '../managedExportTemps';
import { createNativeEncoderSelection } from '../selectNativeEncoder';
import { checkLayoutRequest } from './checkLayoutRequest';
import {
  CardFailure,
  type CardRendering,
  createCardRenderer,
  type RenderedLayout,
} from './graphicsCard/renderOnGraphicsCard';
import { countFrames } from './layoutArgs';
import { renderWithFfmpeg } from './renderWithFfmpeg';
import { verifyNativeOutput } from './verifyNativeOutput';

type LayoutRendering = Omit<CardRendering, 'layout'>;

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
  const { ipc, shell, directories, approvedMedia, lateFilms } = context;
  const selectNativeEncoder = createNativeEncoderSelection(shell.platform, directories.temp);
  const renderOnGraphicsCard = createCardRenderer(context);
  const runs = new Set<LayoutRun>();

  function approvePicture(path: string | undefined) {
    if (path !== undefined && !temps.isManagedExportTemp(path)) {
      throw new Error('Native background image is not an app-managed export temp');
    }
  }

  async function approveFiles(request: NativeStaticLayoutRequest) {
    const { inputPath, surroundingsPath, graphicsCard } = request;
    const input =
      typeof inputPath === 'string' && (await approvedMedia.resolveApprovedMediaFile(inputPath));
    if (!input) throw new Error('Native input is not an approved readable media file');
    approvePicture(surroundingsPath);
    approvePicture(graphicsCard?.backgroundPath);
    // The later steps read this path and not the one that the page sent. The type check above is
    // needed because nothing enforces the request's type at run time.
    return { ...request, inputPath: await lateFilms.beginAtFirstPicture(input) };
  }

  async function renderWithoutCard(rendering: LayoutRendering): Promise<RenderedLayout> {
    const { request, ffmpegPath, verify } = rendering;
    const encoder = await selectNativeEncoder(ffmpegPath, request.encodingMode);
    // `libx264` encodes on the processor, and the request says whether that will do. The answer
    // depends on the selected encoder, so `render` has already made its folder by now and deletes
    // it again.
    if (encoder === 'libx264' && !request.allowsSoftware) {
      throw new Error('Native static layout export would be slower than the page');
    }
    const metrics = await renderWithFfmpeg({ ...rendering, encoder });
    await verify();
    // With `h264_nvenc` two chunks give "chunked-h264-nvenc" and one gives
    // "static-layout-h264-nvenc". Other encoders keep their plain name, such as "libx264".
    const way = metrics.chunkCount > 1 ? 'chunked' : 'static-layout';
    const encoderName = encoder === 'h264_nvenc' ? `${way}-h264-nvenc` : encoder;
    return { encoderName, metrics };
  }

  async function renderSomehow(rendering: LayoutRendering): Promise<RenderedLayout> {
    const { request, outputPath, run } = rendering;
    const { graphicsCard: layout } = request;
    if (!layout || shell.platform !== 'win32') {
      if (layout?.cursor || layout?.zoom) {
        throw new Error('Native cursor and zoom require the Windows GPU compositor');
      }
      return renderWithoutCard(rendering);
    }
    try {
      return await renderOnGraphicsCard({ ...rendering, layout });
    } catch (error) {
      // FFmpeg draws neither, and no video may miss them.
      if (run.terminating || layout.cursor || layout.zoom) throw error;
      console.warn(
        '[native-static-layout-export] Experimental Windows GPU compositor unavailable; falling back to FFmpeg static layout:',
        error,
      );
      // FFmpeg writes to the same path, so what the first way left there has to go before it
      // starts.
      await deleteFileQuietly(outputPath);
      const { encoderName, metrics } = await renderWithoutCard(rendering);
      // A `CardFailure` knows how many programs were tried; another error counts as one. With 2
      // tried here and 1 fallback inside FFmpeg the metrics say 3.
      const failedWays = error instanceof CardFailure ? error.triedPrograms : 1;
      const fallbackChunkCount = metrics.fallbackChunkCount + failedWays;
      return { encoderName, metrics: { ...metrics, fallbackChunkCount } };
    }
  }

  async function render(
    request: NativeStaticLayoutRequest,
    run: FfmpegRun,
    onProgress: CardRendering['onProgress'],
  ) {
    const frameCount = countFrames(request);
    const { durationSec } = request;
    const ffmpegPath = await programs.resolveFfmpegPath();
    const ffprobePath = await programs.resolveFfprobePath();
    const folder = await createExportFolder(directories);
    const outputPath = join(folder, 'quillary-static-layout.mp4');
    const verify = () => verifyNativeOutput(ffprobePath, outputPath, { durationSec, frameCount });
    const files = { outputPath, ffmpegPath, ffprobePath };
    try {
      const { encoderName, metrics } = await renderSomehow({
        ...{ request, run, frameCount, ...files, verify, onProgress },
      });
      // The cancel may have come when there was nothing left to end.
      if (run.terminating) throw new Error('cancelled');
      const videoOnlyBytes = (await stat(outputPath)).size;
      // Registered after the last check for a cancel, so a video that was given up never becomes a
      // managed temp.
      temps.registerManagedExportTemp(outputPath);
      console.log('[native-static-layout-export] Rendered', { frameCount, encoderName, metrics });
      return { tempPath: outputPath, encoderName, metrics: { ...metrics, videoOnlyBytes } };
    } catch (error) {
      // A deletion that fails must not hide the error that led here.
      await deleteTemporary(folder).catch(() => undefined);
      throw error;
    }
  }

  // Turns failures into replies instead of rejecting, so whoever waits for `ended` needs no error
  // handling of its own.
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
      let [furthest, percentage] = [0, 0];
      const video = await render(request, run, (frame, details = {}) => {
        if (run.terminating || sender.isDestroyed()) return;
        // Another program may have to begin anew.
        furthest = Math.max(furthest, Math.min(frame, totalFrames));
        // Both values can only rise. If frame 30 of 45 was reported and a fallback starts over at
        // frame 5, the page still gets frame 30 and 66.7 percent. A percentage given by the
        // program takes the place of the one computed from frames.
        percentage = Math.max(percentage, details.percentage ?? (100 * furthest) / totalFrames);
        ipc.send(sender, 'native-static-layout-export-progress', {
          ...details,
          ...{ sessionId, currentFrame: furthest, totalFrames, percentage },
        });
      });
      return { success: true as const, ...video };
    } catch (error) {
      if (!run.terminating) console.warn('[native-static-layout-export] Failed:', error);
      const reason = errorMessage(error);
      return {
        success: false as const,
        error: run.terminating ? 'Native static layout export was cancelled' : reason,
      };
    }
  }

  ipc.handle('native-static-layout-export', async (sender, request) => {
    const base: FfmpegRun = { terminating: false, currentProcess: null };
    const ended = exportLayout(sender, request, base);
    // `exportLayout` already holds `base`, and `ended` exists only once it was called.
    // `Object.assign` therefore extends that same object: with a copy, a cancel would not reach
    // the `terminating` that the rendering reads. Nothing is awaited before the run is listed, so
    // a cancel that follows the request finds it.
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
    // Every run is told to stop before the first is waited for, so they end side by side.
    cancelled.forEach(cancelRun);
    await Promise.all(cancelled.map(({ ended }) => ended));
  }
  ipc.handle('native-static-layout-export-cancel', async (_, sessionId) => {
    // A session that is unknown or already finished matches nothing and is answered with the same
    // success.
    await cancel([...runs].filter((run) => run.sessionId === sessionId));
    return { success: true };
  });
  shell.app.onQuitCleanup(() => cancel([...runs]));
}
