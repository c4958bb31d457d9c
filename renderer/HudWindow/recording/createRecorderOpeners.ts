import type { StoreApi } from 'zustand/vanilla';
import type { CaptureSource } from '../../../bridge/records/recording';
import { say } from '../../locales/say';
import { openHelperRecorder } from './helper/openHelperRecorder';
import type { ScreenRecorder } from './openScreenRecorder';
import type { WebcamRecorder } from './openWebcamRecorder';
import type { RecordingState, RecordingTools } from './recordingState';

/** Opens recorders for what the user has chosen at that moment. */
export function createRecorderOpeners({
  store: { getState, setState },
  tools,
  getMicrophone,
  onEnded,
}: {
  store: StoreApi<RecordingState>;
  tools: RecordingTools;
  getMicrophone(): MediaStreamConstraints;
  /** A recorder has ended by itself. */
  onEnded(reason?: string): void;
}) {
  let hasShownFallback = false;
  /** Tells once that the browser records instead of the system's helper. */
  function notifyFallback(text: string) {
    if (!hasShownFallback) tools.showNotice(text);
    hasShownFallback = true;
  }

  function openScreen(
    source: CaptureSource,
    showsPointer: boolean,
    signal?: AbortSignal,
  ): Promise<ScreenRecorder> {
    const sound = {
      ...getState().choices,
      microphoneConstraints: getMicrophone(),
      async onMicrophoneRefused() {
        // Stored only in this window, so that the next launch bar asks for the microphone again.
        setState({ choices: { ...getState().choices, microphoneEnabled: false } });
        await tools.showMessage(say('launch.permissions.microphoneDenied'));
      },
      onSystemAudioRefused: () =>
        tools.showMessage(say('launch.permissions.systemAudioUnavailable')),
      onSoundLost: () => tools.showNotice(say('launch.recording.soundLost')),
    };
    return tools.openScreenRecorder(source, sound, onEnded, showsPointer, signal);
  }

  async function openWebcam(): Promise<WebcamRecorder | null> {
    const { choices } = getState();
    if (!choices.webcamEnabled) return null;
    return tools.openWebcamRecorder(choices.webcamDeviceId, () =>
      tools.showNotice(say('launch.recording.webcamLost')),
    );
  }

  /** Opens what the user chooses in a window of the desktop. */
  async function openChosen(source: CaptureSource): Promise<ScreenRecorder> {
    const question = new AbortController();
    setState({ phase: { name: 'starting', isCaptureOpen: true, question } });
    const endNotice = tools.showLastingNotice('launch.recording.chooseOnDesktop');
    try {
      return await openScreen(source, true, question.signal);
    } finally {
      endNotice();
      setState({ phase: { name: 'starting', isCaptureOpen: true } });
    }
  }

  /** Null when the helper fails on Windows, where the browser records instead. */
  async function openHelper(source: CaptureSource, platform: NodeJS.Platform) {
    const { choices, countdownDelay } = getState();
    const options = {
      ...tools,
      platform,
      choices,
      microphoneConstraints: getMicrophone(),
      isPausedAtFirst: countdownDelay > 0,
    };
    try {
      return await openHelperRecorder(source, options, onEnded);
    } catch (error) {
      if (platform !== 'win32') throw error;
      console.error('The capture helper could not start:', error);
      notifyFallback(say('launch.helper.windowsFailed'));
      return null;
    }
  }

  return { notifyFallback, openScreen, openWebcam, openChosen, openHelper };
}
