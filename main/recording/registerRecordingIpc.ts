import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RecordedPart, StoredRecordingResult } from '../../bridge/records/recording';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../app/context';
import { isDevelopmentMode } from '../app/directories';
import type { RecordingStateListener } from '../app/recordingState';
import type { FfmpegPrograms } from '../nativeExport/ffmpegPrograms';
import { answerErrors } from '../projects/answerErrors';
import { resolveAudioFallbackPaths } from './audioSidecars';
import { createCursorTelemetry } from './cursor/cursorTelemetry';
import { registerCursorTelemetryIpc } from './cursor/registerCursorTelemetryIpc';
import { createRecordingFinalizer } from './finalizeRecording';
import { createRecordingStateKeeper } from './recordingStateKeeper';
import { registerHelperRouteIpc } from './registerHelperRouteIpc';
import { createUnfinishedRecordings } from './unfinishedRecordings';
import type { WindowBoundsTracking } from './windowBoundsTracking';

const recordedFileName = /^recording-[0-9]+(?:-webcam)?\.(?:webm|mp4)$/;

/** A page may only write under such names, which also keeps it inside the folder. */
export function resolveRecordingFilePath(folder: string, fileName: string): string {
  if (!recordedFileName.test(fileName)) throw new Error('Invalid recording file name');
  return join(folder, fileName);
}

export interface RecordingParts {
  programs: FfmpegPrograms;
  windowBoundsTracking: WindowBoundsTracking;
  onRecordingState: RecordingStateListener;
}

export function registerRecordingIpc(
  context: MainContext,
  { programs, windowBoundsTracking, onRecordingState }: RecordingParts,
): void {
  const { ipc, shell, windows, activeMedia, approvedMedia, recordingsFolder } = context;
  const telemetry = createCursorTelemetry(shell, {
    getSelectedSource: () => activeMedia.selectedSource,
    windowBounds: windowBoundsTracking,
    isOnLaunchBar: (point) => windows.getHudWindow()?.isSolidAt(point) ?? false,
  });
  const finalizer = createRecordingFinalizer(context, programs, telemetry);
  const unfinished = createUnfinishedRecordings((path) =>
    finalizer.finalizeStoredRecording(path, null),
  );

  async function storeRecording(
    sender: ShellWindow,
    data: Uint8Array,
    fileName: string,
    part?: RecordedPart,
  ): Promise<StoredRecordingResult> {
    const folder = await recordingsFolder.resolveRecordingsDirectory();
    const path = resolveRecordingFilePath(folder, fileName);
    if (!(data instanceof Uint8Array)) throw new TypeError('A recording consists of bytes');
    if (part?.state === 'cancelled') {
      await unfinished.discard(path);
      return { success: true, path };
    }
    if (!part) await writeFile(path, data);
    else if (data.length > 0) await unfinished.append(sender, path, data);
    if (part?.state === 'recording') return { success: true, path };
    if (part) await unfinished.finish(path, part.durationMs);
    return finalizer.finalizeStoredRecording(path, sender);
  }

  const setRecordingState = createRecordingStateKeeper(context, telemetry, onRecordingState);
  ipc.handle('set-recording-state', (sender, isRecording, startedAt) =>
    setRecordingState(sender, isRecording === true, startedAt),
  );
  ipc.handle(
    'store-recorded-video',
    answerErrors(storeRecording, {
      message: 'Failed to store video',
      log: 'Failed to store video:',
    }),
  );
  ipc.handle('get-recorded-video-path', () => finalizer.findNewestRecording());
  ipc.handle('get-video-audio-fallback-paths', async (_, videoPath) => {
    if (!videoPath) return { success: true, paths: [], startDelayMsByPath: {} };
    try {
      const found = await resolveAudioFallbackPaths(videoPath, await programs.resolveFfmpegPath());
      for (const path of [videoPath, ...found.paths]) {
        await approvedMedia.approveMediaPathWithRealpath(path);
      }
      return { success: true, ...found };
    } catch (error) {
      console.error('Failed to resolve companion audio fallback paths:', error);
      return { success: false, paths: [], startDelayMsByPath: {}, error: String(error) };
    }
  });
  registerCursorTelemetryIpc(context, telemetry);
  registerHelperRouteIpc(context);

  async function rescueLeftovers() {
    try {
      await unfinished.rescueLeftovers(await recordingsFolder.resolveRecordingsDirectory());
    } catch (error) {
      console.error('No recording could be rescued:', error);
    }
  }
  // In development several instances may share the folder, and one of them may be recording.
  if (!isDevelopmentMode(shell.env)) {
    // Why the program can't start is for others to tell.
    shell.app.whenReady().then(rescueLeftovers, () => {});
  }
}
