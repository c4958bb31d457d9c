/*
 * Connects the pages' requests to the two ways of recording outside the page: the platform's
 * capture route and the ffmpeg grab. Both share the same tools for choosing a folder and
 * finalizing the result. The route reports back through callbacks, which keep the store, the
 * telemetry and the windows in step with it. On Linux there is no route, so its requests get a
 * failure answer while the grab remains available.
 */
import type {
  NativeCaptureDiagnostics,
  StoredRecordingResult,
} from '../../bridge/records/recording';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { answerErrors } from '../ground/answerErrors';
import { requireOwnRecording } from '../ground/recordingFiles';
import { say } from '../texts/say';
import type { CursorTelemetry } from './cursor/cursorTelemetry';
import type { RecordingFinalizer } from './finalizeRecording';
import { type CaptureRoute, createCaptureRoute } from './helpers/captureRoute';
import { failure } from './helpers/failures';
import { createFfmpegGrab } from './helpers/ffmpegGrab';
import { startHelper } from './helpers/helperProcess';
import { keepRecordingAudioSidecars, storeMicrophoneSidecar } from './helpers/microphoneSidecar';
import { createMacCapture } from './helpers/platforms/macCapture';
import { createSystemCursors } from './helpers/platforms/systemCursorAssets';
import { createWindowsCapture, findWindowsCapture } from './helpers/platforms/windowsCapture';
import { createRecordingNotes } from './helpers/recordingNotes';
import { raiseCaptureWindow } from './raiseCaptureWindow';
import type { RecordingStore } from './recordingStore';

interface HelperRouteParts {
  programs: FfmpegPrograms;
  telemetry: Pick<CursorTelemetry, 'stopTelemetry'>;
  finalizer: Pick<RecordingFinalizer, 'finalizeStoredRecording' | 'canBePlayed'>;
  store: Pick<RecordingStore, 'takeStarted' | 'takeDiscarded' | 'rescued'>;
}

/**
 * The keys are the reasons that the capture route reports, and the texts are sent to the windows
 * as they stand.
 */
const interruptions = {
  'window-unavailable': 'The selected window is no longer capturable. Please reselect a window.',
  'capture-stopped': 'Recording stopped unexpectedly.',
} as const;

/** What belongs to a recording, but is neither its picture nor recorded with it. */
function registerCompanionIpc({ ipc, shell }: MainContext, programs: FfmpegPrograms) {
  ipc.handle(
    'store-microphone-sidecar',
    answerErrors(
      async (_, data, videoPath, metadata) => {
        // A rejection here ends the call before any sound is stored.
        await requireOwnRecording(videoPath);
        const path = await storeMicrophoneSidecar(data, videoPath, metadata, {
          env: shell.env,
          programs,
        });
        return { success: true, path };
      },
      { log: 'Failed to store microphone sidecar:' },
    ),
  );

  const loadSystemCursors = createSystemCursors(shell);
  ipc.handle('get-system-cursor-assets', async () => {
    try {
      return { success: true, cursors: await loadSystemCursors() };
    } catch (error) {
      console.error('Failed to load system cursor assets:', error);
      // The empty cursors object keeps the answer's shape the same as on success.
      return { success: false, cursors: {}, error: String(error) };
    }
  });
}

/**
 * Recording through programs of their own, as macOS and Windows need it. The returned function
 * settles once nothing of that is being saved.
 */
export function registerHelperRouteIpc(
  context: MainContext,
  { programs, telemetry, finalizer, store }: HelperRouteParts,
): () => Promise<void> {
  const { ipc, shell, windows, activeMedia, recordingsFolder } = context;
  const { platform, env } = shell;
  // Holds only the newest record, shared by the stop handler and the diagnostics request. It is
  // null until the route reports one.
  let diagnostics: NativeCaptureDiagnostics | null = null;
  const notes = createRecordingNotes(programs);

  async function finalize(path: string, by: ShellWindow | null): Promise<StoredRecordingResult> {
    // With a window, the recording is finalized at once. Without one, it must prove playable and
    // is then added to the rescued recordings; an unplayable file is an error, not a success.
    if (by) return finalizer.finalizeStoredRecording(path);
    if (!(await finalizer.canBePlayed(path))) throw new Error(`Nothing can be played of ${path}`);
    await store.rescued.add(path);
    return { success: true, path };
  }

  const tools = {
    startHelper,
    // Asked anew at each call, so a folder chosen later counts without registering again.
    resolveFolder: () => recordingsFolder.resolveRecordingsDirectory(),
    finalize,
  };

  function openRoute(): CaptureRoute | null {
    if (platform === 'linux') return null;
    // Every platform but macOS and Linux gets the Windows capture.
    const system = platform === 'darwin' ? createMacCapture(context) : createWindowsCapture(shell);
    return createCaptureRoute(system, {
      ...tools,
      onStarted: store.takeStarted,
      onEnded: telemetry.stopTelemetry,
      onDiscarded: store.takeDiscarded,
      keepsAllSound: keepRecordingAudioSidecars(env),
      setDiagnostics(record) {
        // The time is a default: a timestamp within the record would replace it, as the record is
        // spread last.
        diagnostics = { timestamp: new Date().toISOString(), ...record };
      },
      // The windows first learn that recording is over and then why, so a page handling the reason
      // has already been sent the stopped state.
      onInterrupted(reason) {
        const sourceName = activeMedia.selectedSource?.name ?? say('Screen');
        ipc.broadcast('recording-state-changed', { recording: false, sourceName });
        ipc.broadcast('recording-interrupted', { reason, message: interruptions[reason] });
      },
    });
  }
  const route = openRoute();
  const grab = createFfmpegGrab(shell, { ...tools, ...programs });
  // Both are closed side by side, and quitting is given one promise for the two. Without a route
  // its entry is undefined, which Promise.all accepts.
  shell.app.onQuitCleanup(async () => {
    await Promise.all([route?.close(), grab.close()]);
  });
  const notActive = failure('No native screen recording is active.');

  ipc.handle('start-native-screen-recording', async (sender, source, options) => {
    if (!route) return failure('Native screen recording is only available on macOS.');
    // The protection is applied and the window raised before the route starts, since the call's
    // arguments are evaluated first.
    windows.applyHudCaptureProtection();
    return route.start(sender, source, options, raiseCaptureWindow(shell, source));
  });
  // Without a route the optional call gives undefined, and the shared failure takes its place.
  // With one, the route's own answer is passed on, failures included.
  ipc.handle('pause-native-screen-recording', () => route?.pause() ?? notActive);
  ipc.handle('resume-native-screen-recording', () => route?.resume() ?? notActive);
  ipc.handle('stop-native-screen-recording', async (sender, options) => {
    if (!route) return notActive;
    const stored = await route.stop(sender, options);
    // Noted after the stop, so that diagnostics set while stopping are included. A discarded take
    // leaves nothing to note.
    if (platform === 'win32' && !options?.discard) notes.noteStop(stored, diagnostics);
    return stored;
  });
  ipc.handle(
    'recover-native-screen-recording',
    async (sender) =>
      route?.recover(sender) ??
      failure('Native screen recording recovery is only available on macOS.'),
  );
  // Completes the notes begun by the stop handler, so a page has to stop the recording before it
  // asks for this.
  ipc.handle('mux-native-windows-recording', (_, durationMs) => notes.finish(durationMs));
  ipc.handle('get-last-native-capture-diagnostics', () => ({ success: true, diagnostics }));
  // Looks for the capture program at each request instead of remembering an earlier result.
  ipc.handle('is-native-windows-capture-available', async () => ({
    available: (await findWindowsCapture(shell)) !== null,
  }));

  ipc.handle('start-ffmpeg-recording', (_, source) => grab.start(source));
  ipc.handle('stop-ffmpeg-recording', (sender) => grab.stop(sender));

  registerCompanionIpc(context, programs);
  // Without a route this settles at once with undefined. It waits for the route only, not for the
  // ffmpeg grab.
  return async () => route?.settled();
}
