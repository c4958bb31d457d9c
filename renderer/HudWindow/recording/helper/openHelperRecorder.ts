/*
 * Starts the helper's recording over the bridge and wraps it as a `ScreenRecorder`, with a browser
 * microphone beside it when the reply asks for one. Opening has a fixed order: listen for
 * interruptions, start the helper, open the microphone, then pause if a countdown follows. The
 * returned methods share `interruption`, `startedAt` and `track`. `stop` or `throwAway` fills
 * `track`, so `storeSidecars` finds sound to store only after one of them.
 */
import { toMonotonicMs } from '../../../../bridge/monotonicTime';
import { getBridge } from '../../../../bridge/page';
import type { CaptureSource, RecordingInterruption } from '../../../../bridge/records/recording';
import type { RecordingPreferences } from '../../../../bridge/records/settings';
import { say } from '../../../locales/say';
import { errorToText } from '../errorToText';
import type { ScreenRecorder } from '../openScreenRecorder';
import {
  AlreadyToldError,
  describeInterruption,
  expectSuccess,
  explainFailure,
  explainLoss,
  type HelperSurroundings,
} from './helperFailures';
import { type MicrophoneTrack, openFallbackMicrophone } from './openFallbackMicrophone';

interface HelperRecorderOptions extends HelperSurroundings {
  choices: RecordingPreferences;
  microphoneConstraints: MediaStreamConstraints;
  /**
   * The helper is started before the countdown, because it takes a while, and waits until the end
   * of the countdown.
   */
  isPausedAtFirst: boolean;
  showFailure(text: string, detail?: string): void;
}

/** The helper finds a microphone by its name: its id is the browser's own. */
async function findMicrophone({ microphoneEnabled, microphoneDeviceId }: RecordingPreferences) {
  if (!microphoneEnabled || !microphoneDeviceId) return {};
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  const device = devices.find(
    ({ kind, deviceId }) => kind === 'audioinput' && deviceId === microphoneDeviceId,
  );
  // Browsers leave the label empty until microphones are permitted. Spreading an empty string or
  // `undefined` adds no key, so the helper then gets the id alone.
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
  const { platform, choices, isPausedAtFirst, showFailure } = options;
  const bridge = getBridge();

  // Stays null unless an interruption is reported. After one, `start` refuses to go on, and `stop`
  // hands the reason to `explainLoss` when nothing could be recovered.
  let interruption: RecordingInterruption['reason'] | null = null;
  // Listens before the helper starts, because it may end at once.
  const stopListening = bridge.onRecordingInterrupted(({ reason }) => {
    interruption = reason;
    onEnded();
  });
  const reply = await bridge.startNativeScreenRecording(source, {
    capturesSystemAudio: choices.systemAudioEnabled,
    capturesMicrophone: choices.microphoneEnabled,
    ...(await findMicrophone(choices)),
    ...(isPausedAtFirst && { hasCountdown: true }),
  });
  // Only the listener exists at this point, so it is all there is to undo.
  if (!reply.success) {
    stopListening();
    throw reply.userNotified ? new AlreadyToldError() : new Error(explainFailure(reply));
  }
  // The time from the start reply holds without a countdown; with one, `start` replaces it by the
  // time from the resume reply.
  let { startedAt } = reply;
  const microphone = reply.microphoneFallbackRequired
    ? openFallbackMicrophone(options.microphoneConstraints, (error) => {
        const isRefused = error instanceof DOMException && error.name === 'NotAllowedError';
        showFailure(
          isRefused
            ? say('launch.helper.microphoneDenied')
            : say('launch.helper.noMicrophone', { error: errorToText(error) }),
        );
      })
    : null;
  let track: Promise<MicrophoneTrack | null> | null = null;

  function cancel() {
    stopListening();
    microphone?.cancel();
    bridge
      .stopNativeScreenRecording({ discard: true })
      .then(expectSuccess)
      .catch((error) => console.error('A cancelled recording was left behind:', error));
  }

  // The caller gets its recorder only once the helper waits. When pausing fails the caller has
  // nothing to cancel, so the helper is ended here before the error goes on.
  if (isPausedAtFirst) {
    try {
      expectSuccess(await bridge.pauseNativeScreenRecording());
    } catch (error) {
      cancel();
      throw error;
    }
  }

  return {
    isHelper: true,
    name: reply.name,
    isPointerInPicture: false,
    async start() {
      if (interruption) throw new Error(describeInterruption(interruption));
      if (isPausedAtFirst) {
        const resumed = await bridge.resumeNativeScreenRecording();
        if (!resumed.success) throw new Error(explainFailure(resumed));
        startedAt = resumed.startedAt;
      }
      // `startedAt` is by `Date.now()`, as `nextFrameAt` has to answer it, while the microphone
      // counts by the monotonic clock.
      microphone?.start(toMonotonicMs(startedAt));
    },
    nextFrameAt: async () => startedAt,
    async pause() {
      expectSuccess(await bridge.pauseNativeScreenRecording());
      microphone?.pause();
    },
    async resume() {
      expectSuccess(await bridge.resumeNativeScreenRecording());
      microphone?.resume();
    },
    throwAway() {
      stopListening();
      track = microphone?.stop() ?? null;
      // Nobody waits for this, so a failure ends here. The recording state is reset only after the
      // helper has answered.
      bridge
        .stopNativeScreenRecording({ discard: 'later' })
        .then(() => bridge.setRecordingState(false))
        .catch(() => {});
    },
    async stop() {
      stopListening();
      // After `throwAway` the microphone has been stopped already: `??=` keeps that promise
      // instead of stopping it a second time.
      track ??= microphone?.stop() ?? null;
      const stored = await bridge.stopNativeScreenRecording();
      // A failure here is swallowed, because the caller still needs the stored recording, or the
      // attempt to recover it below.
      await bridge.setRecordingState(false).catch(() => {});
      if (stored.success) return stored;
      const recovered = await bridge.recoverNativeScreenRecording();
      return recovered.success ? recovered : explainLoss(stored, interruption, options);
    },
    async storeSidecars(videoPath, durationMs) {
      // Comes before the early return, since Windows needs it without a fallback microphone too.
      if (platform === 'win32') await bridge.muxNativeWindowsRecording(durationMs);
      const voice = await track;
      if (!voice) return false;
      try {
        // The audio config is spread last, so its values win over metadata with the same key.
        expectSuccess(
          await bridge.storeMicrophoneSidecar(voice.data, videoPath, {
            ...voice.metadata,
            ...(await bridge.getRecordingAudioLabConfig()),
          }),
        );
        return true;
      } catch (error) {
        showFailure(say('launch.helper.microphoneLost', { error: errorToText(error) }));
        return false;
      }
    },
    cancel,
  };
}
