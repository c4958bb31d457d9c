/*
 * Builds the recording parts of the main process and ties them to IPC channels. They are made in
 * the order in which they need each other: the pointer goes into the telemetry, the telemetry into
 * the finalizer, and both into the store. The handlers then share these single instances, so that
 * storing, take encoding and the helper routes work on the same store and its list of rescued
 * recordings. The search for leftovers is set up last and runs once the app is ready.
 */
import type { MainContext } from '../context';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { answerErrors } from '../ground/answerErrors';
import { isDevelopmentMode } from '../ground/directories';
import { resolveAudioFallbackPaths } from './audioSidecars';
import { checkRecordingsFolder } from './checkRecordingsFolder';
import { createCursorTelemetry } from './cursor/cursorTelemetry';
import { registerCursorTelemetryIpc } from './cursor/registerCursorTelemetryIpc';
import { createRecordingFinalizer } from './finalizeRecording';
import { createMonitoredPointer } from './helpers/cursorMonitor';
import { createRecordingStateKeeper, type RecordingStateListener } from './recordingStateKeeper';
import { createRecordingStore } from './recordingStore';
import { registerHelperRouteIpc } from './registerHelperRouteIpc';
import { registerTakeEncoderIpc } from './take/registerTakeEncoderIpc';
import type { WindowBoundsTracking } from './windowBoundsTracking';

interface RecordingParts {
  programs: FfmpegPrograms;
  windowBoundsTracking: WindowBoundsTracking;
  onRecordingState: RecordingStateListener;
}

export function registerRecordingIpc(
  context: MainContext,
  { programs, windowBoundsTracking, onRecordingState }: RecordingParts,
): void {
  const { ipc, shell, windows, activeMedia, approvedMedia } = context;
  const pointer = createMonitoredPointer(shell, (cursorType) =>
    ipc.broadcast('cursor-state-changed', { cursorType }),
  );
  const telemetry = createCursorTelemetry(
    { ...shell, pointer },
    {
      getSelectedSource: () => activeMedia.selectedSource,
      windowBounds: windowBoundsTracking,
      // While there is no launch bar window, no point counts as being on it.
      isOnLaunchBar: (point) => windows.getHudWindow()?.isSolidAt(point) ?? false,
    },
  );
  const finalizer = createRecordingFinalizer(context, programs, telemetry);
  const store = createRecordingStore(context, telemetry, finalizer);
  const { rescued } = store;

  const setRecordingState = createRecordingStateKeeper(context, telemetry, onRecordingState);
  // Nothing but a real true starts a recording; a missing value, 1 or 'true' counts as its end.
  ipc.handle('set-recording-state', (sender, isRecording, startedAt) =>
    setRecordingState(sender, isRecording === true, startedAt),
  );
  const failure = { message: 'Failed to store video', log: 'Failed to store video:' } as const;
  ipc.handle('store-recorded-video', answerErrors(store.storeRecording, failure));
  ipc.handle('append-recorded-video', answerErrors(store.appendRecording, failure));
  ipc.handle('end-recorded-video', answerErrors(store.endRecording, failure));
  ipc.handle('get-recorded-video-path', () => finalizer.findNewestRecording());
  ipc.handle('get-video-audio-fallback-paths', async (_, videoPath) => {
    // No video is not a failure: the answer has the same shape as a real one, only without paths.
    if (!videoPath) return { success: true, paths: [], startDelayMsByPath: {} };
    try {
      const found = await resolveAudioFallbackPaths(videoPath, await programs.resolveFfmpegPath());
      // The video itself is approved along with its companions, one after the other. If one
      // approval throws, the whole answer becomes a failure without paths.
      for (const path of [videoPath, ...found.paths]) {
        await approvedMedia.approveMediaPathWithRealpath(path);
      }
      return { success: true, ...found };
    } catch (error) {
      console.error('Failed to resolve companion audio fallback paths:', error);
      return { success: false, paths: [], startDelayMsByPath: {}, error: String(error) };
    }
  });
  registerCursorTelemetryIpc(context, telemetry, rescued);
  registerTakeEncoderIpc(context, programs, store);
  const helpersSettled = registerHelperRouteIpc(context, { programs, telemetry, finalizer, store });

  // The launch bar asks this as soon as the user wants to record.
  ipc.handle('check-recordings-folder', (sender) => {
    windows.keepHud(sender);
    return checkRecordingsFolder(context.recordingsFolder);
  });
  ipc.handle('get-rescued-recordings', async () => {
    // What the helper routes still have to settle comes before the list is read. Whether a
    // recording runs is asked only after both waits, since either may last long enough for one to
    // begin.
    await helpersSettled();
    const found = await rescued.list();
    // The question would be in the picture of a recording that has begun meanwhile.
    return windows.isRecording() ? [] : found;
  });
  ipc.handle('forget-rescued-recording', (_, path) => rescued.forget(path));
  // In development several instances may share the folder, and one of them may be recording.
  if (!isDevelopmentMode(shell.env)) rescued.findLeftovers(shell.app.whenReady());
}
