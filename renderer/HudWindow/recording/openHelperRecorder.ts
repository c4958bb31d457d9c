/*
 * Runs the helper's recording through the bridge and offers it as a `ScreenRecorder`, keeping its
 * own clock for when the film began. A countdown makes it start, pause and resume the helper, and
 * the time recorded before the pause is taken into account. A fallback microphone, if the helper
 * asks for one, is started, paused and stopped along with it. `stop` has to come before
 * `storeCompanions`, which waits for the microphone's track; a film that can't be stored or
 * recovered ends in an explanation for the user.
 */
import { toEpochMs } from '../../../bridge/monotonicTime';
import { getBridge } from '../../../bridge/page';
import type { IpcResult } from '../../../bridge/records/ipcResult';
import type {
  CaptureSource,
  RecordingInterruption,
  StoredRecordingResult,
} from '../../../bridge/records/recording';
import type { RecordingPreferences } from '../../../bridge/records/settings';
import type { MessageKeyUnder, MessageValues, Translate } from '../../locales/i18n';
import { errorToText } from './errorToText';
import { type MicrophoneTrack, openFallbackMicrophone } from './openFallbackMicrophone';
import type { ScreenRecorder } from './openScreenRecorder';

/** The user has been told why already. */
export class AlreadyToldError extends Error {}

export interface HelperRecorderOptions {
  platform: NodeJS.Platform;
  choices: RecordingPreferences;
  microphoneConstraints: MediaStreamConstraints;
  /** It takes its time to start, so a countdown runs while it is ready and waits. */
  isPausedAtFirst: boolean;
  t: Translate;
  showMessage(text: string): Promise<void>;
  showFailure(text: string, detail?: string): void;
}

/** Without the kind of error, which says nothing to a user. */
const explain = ({ error, message }: IpcResult) => error?.replace(/^Error: /, '') || message;

/**
 * Turns an unsuccessful reply into an exception, because the bridge reports such failures as
 * values. Without this check a refused pause or resume would pass unnoticed.
 */
function expectSuccess(reply: IpcResult) {
  if (!reply.success) throw new Error(explain(reply));
}

/** The helper finds a microphone by its name: its id is the browser's own. */
async function findMicrophone({ microphoneEnabled, microphoneDeviceId }: RecordingPreferences) {
  if (!microphoneEnabled || !microphoneDeviceId) return {};
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  // The chosen device may be unplugged, or the list may be empty after a failed query. Then only
  // the id is sent, without a label.
  const device = devices.find(
    ({ kind, deviceId }) => kind === 'audioinput' && deviceId === microphoneDeviceId,
  );
  return { microphoneDeviceId, ...(device?.label && { microphoneLabel: device.label }) };
}

/**
 * Records through the program that macOS and Windows have for it. The main process drives it; here
 * it looks like any other recorder.
 */
export async function openHelperRecorder(
  source: CaptureSource,
  options: HelperRecorderOptions,
  onEnded: () => void,
): Promise<ScreenRecorder> {
  const { platform, choices, isPausedAtFirst, showMessage, showFailure } = options;
  const bridge = getBridge();
  const t = (key: MessageKeyUnder<'launch.helper'>, values?: MessageValues) =>
    options.t(`launch.helper.${key}`, values);

  // Set at most by the listener below. `start` reads it to refuse a recording that ended during
  // the countdown, and `explainEnd` to choose what the user is told.
  let interruption: RecordingInterruption['reason'] | null = null;
  // From now on: it may end as soon as it has started.
  const stopListening = bridge.onRecordingInterrupted(({ reason }) => {
    interruption = reason;
    onEnded();
  });
  const reply = await bridge.startNativeScreenRecording(source, {
    capturesSystemAudio: choices.systemAudioEnabled,
    capturesMicrophone: choices.microphoneEnabled,
    ...(await findMicrophone(choices)),
  });
  if (!reply.success) {
    stopListening();
    throw reply.userNotified ? new AlreadyToldError() : new Error(explain(reply));
  }
  // By the monotonic clock, taken when the reply arrives; `nextFrameAt` converts it to the time of
  // day.
  let startedAt = performance.now();
  const microphone = reply.microphoneFallbackRequired
    ? openFallbackMicrophone(options.microphoneConstraints, (error) => {
        const isRefused = error instanceof DOMException && error.name === 'NotAllowedError';
        showFailure(
          isRefused ? t('microphoneDenied') : t('noMicrophone', { error: errorToText(error) }),
        );
      })
    : null;
  // Resolves to null until `stop` replaces it, and stays so without a fallback microphone, which
  // makes `storeCompanions` answer false.
  let track: Promise<MicrophoneTrack | null> = Promise.resolve(null);

  // Answers nothing and can't be awaited, so a helper that fails to discard its film is only
  // logged.
  function cancel() {
    stopListening();
    microphone?.cancel();
    bridge
      .stopNativeScreenRecording({ discard: true })
      .then(expectSuccess)
      .catch((error) => console.error('A cancelled recording was left behind:', error));
  }

  /** How much had been recorded when it began to wait. */
  let recordedMs = 0;
  if (isPausedAtFirst) {
    try {
      expectSuccess(await bridge.pauseNativeScreenRecording());
      // If the helper started at 1000 and was paused at 1300, 300 ms are in the film already.
      recordedMs = performance.now() - startedAt;
    } catch (error) {
      cancel();
      throw error;
    }
  }

  /** What the helper had to say at last, and where the rest of its film lies. */
  async function describeFailure(reply: IpcResult): Promise<string> {
    const { diagnostics } = await bridge.getLastNativeCaptureDiagnostics();
    // The diagnostics' own error comes first, and the reply's is used only when that is
    // `undefined`. Missing diagnostics count as an empty object.
    const { error = explain(reply), outputPath, fileSizeBytes } = diagnostics ?? {};
    // An empty file isn't worth mentioning: a size of 0 makes this falsy, and the filter below
    // drops it, so no stray separator is left.
    const savedFile = outputPath && fileSizeBytes && t('savedFile', { path: outputPath });
    return [error, savedFile].filter(Boolean).join('. ');
  }

  async function explainEnd(stored: StoredRecordingResult): Promise<StoredRecordingResult> {
    // Here the user can choose another window. The selector opens once the message has settled,
    // and the special error keeps the caller from reporting the same thing again.
    if (interruption === 'window-unavailable') {
      await showMessage(t('windowUnavailable'));
      await bridge.openSourceSelector();
      throw new AlreadyToldError();
    }
    // Answered rather than thrown, so the caller gets the general message and the details in an
    // ordinary failed result.
    return {
      success: false,
      message: t(interruption ? 'stopped' : platform === 'darwin' ? 'macUnfinished' : 'unfinished'),
      error: await describeFailure(stored),
    };
  }

  async function storeMicrophone({ data, metadata }: MicrophoneTrack, videoPath: string) {
    const profile = await bridge.getRecordingAudioLabConfig();
    const stored = await bridge.storeMicrophoneSidecar(data, videoPath, {
      ...metadata,
      ...profile,
    });
    expectSuccess(stored);
  }

  return {
    isHelper: true,
    isPointerInPicture: false,
    async start() {
      if (interruption) {
        throw new Error(t(interruption === 'window-unavailable' ? 'windowUnavailable' : 'stopped'));
      }
      if (isPausedAtFirst) {
        expectSuccess(await bridge.resumeNativeScreenRecording());
        // Moves the start back by what was filmed before the pause. With 300 ms recorded and a
        // resume at 5000, it becomes 4700, so the film's time continues at 300 instead of 0.
        startedAt = performance.now() - recordedMs;
      }
      microphone?.start(startedAt);
    },
    nextFrameAt: async () => toEpochMs(startedAt),
    async pause() {
      // The helper goes first: if it refuses, the error skips the next line and the microphone
      // keeps running along with the film.
      expectSuccess(await bridge.pauseNativeScreenRecording());
      microphone?.pause();
    },
    async resume() {
      expectSuccess(await bridge.resumeNativeScreenRecording());
      microphone?.resume();
    },
    async stop() {
      stopListening();
      // Stopped before the helper is asked to, so the sound doesn't run on while the helper
      // finishes its file.
      track = microphone?.stop() ?? track;
      const stored = await bridge.stopNativeScreenRecording();
      await bridge.setRecordingState(false).catch(() => {});
      if (stored.success) return stored;
      // Tried only after a failed stop, and the explanation is built only when this fails as well.
      const recovered = await bridge.recoverNativeScreenRecording();
      return recovered.success ? recovered : explainEnd(stored);
    },
    async storeCompanions(videoPath, durationMs) {
      if (platform === 'win32') await bridge.muxNativeWindowsRecording(durationMs);
      const voice = await track;
      if (!voice) return false;
      try {
        await storeMicrophone(voice, videoPath);
        return true;
      } catch (error) {
        // The film itself is stored by now, so lost sound is reported without failing the
        // recording.
        showFailure(t('microphoneLost', { error: errorToText(error) }));
        return false;
      }
    },
    cancel,
  };
}
