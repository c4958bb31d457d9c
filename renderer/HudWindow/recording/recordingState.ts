import { createStore, type StoreApi } from 'zustand/vanilla';
import type { RecordingPreferences } from '../../../bridge/records/settings';
import type { MessageKey } from '../../locales/messages';
import type { openScreenRecorder, ScreenRecorder } from './openScreenRecorder';
import type { openWebcamRecorder, WebcamRecorder } from './openWebcamRecorder';

export interface RunningRecording {
  screen: ScreenRecorder;
  webcam: WebcamRecorder | null;
  /** When its first picture came, by `performance.now()`; null until then. */
  startedAt: number | null;
}

export type RecordingPhase =
  | { name: 'idle' }
  | {
      name: 'starting';
      /** The screen and the sound are open already, so choosing others would change nothing. */
      isCaptureOpen: boolean;
      /** The desktop asks what to record; aborting this closes its question. */
      question?: AbortController;
    }
  | { name: 'recording'; recording: RunningRecording; isPaused: boolean }
  | { name: 'finalizing' };

export interface RecordingState {
  phase: RecordingPhase;
  /** True from a stop until the launch bar is shown again. */
  webcamPreviewSuspended: boolean;
  choices: RecordingPreferences;
  /** Seconds. */
  countdownDelay: number;
}

/** How the controller opens recorders and speaks with the user. */
export interface RecordingTools {
  openScreenRecorder: typeof openScreenRecorder;
  openWebcamRecorder: typeof openWebcamRecorder;
  /** Settles once the user has read it. */
  showMessage(text: string): Promise<void>;
  /** Answers whether the user accepts the offer. */
  ask(text: string, offer: string): Promise<boolean>;
  showNotice(text: string): void;
  /** Stays until the answered function is called. */
  showLastingNotice(text: MessageKey): () => void;
  /** Disturbs nobody, and stays until the user accepts or closes it, or until it is taken back. */
  offer(text: MessageKey, offer: MessageKey, takenBack: AbortSignal): Promise<boolean>;
  showFailure(text: string, detail?: string): void;
}

export const createRecordingStateStore = (): StoreApi<RecordingState> =>
  createStore(() => ({
    phase: { name: 'idle' },
    webcamPreviewSuspended: false,
    choices: { microphoneEnabled: false, systemAudioEnabled: false, webcamEnabled: false },
    countdownDelay: 3,
  }));
