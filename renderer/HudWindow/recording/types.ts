import type { LiveTranscript } from '../../../bridge/records/cloud';

/** What a recording does and is asked to do; the launch bar draws it and adds nothing to it. */
export interface RecordingController {
  recording: boolean;
  /** There has been nothing to record so far. */
  waitingForPicture: boolean;
  paused: boolean;
  /** A stopped recording is becoming a file. */
  finalizing: boolean;
  countdownActive: boolean;
  /** It is too late to choose another source or other sound for the recording that is about to begin. */
  captureOpen: boolean;
  /** From a stop until the launch bar is shown again. */
  webcamPreviewSuspended: boolean;
  isMacOS: boolean;

  microphoneEnabled: boolean;
  systemAudioEnabled: boolean;
  webcamEnabled: boolean;
  /** The system's default device when missing; so for the webcam. */
  microphoneDeviceId?: string;
  webcamDeviceId?: string;
  /** Seconds. */
  countdownDelay: number;

  /** Starts when idle, stops when recording, and is ignored in between. */
  toggleRecording(): void;
  pauseRecording(): void;
  resumeRecording(): void;
  /** Ends the recording and keeps nothing of it. */
  cancelRecording(): void;
  /** Asks the system for what a recording needs; true when it may go on. */
  preparePermissions(options?: { startup?: boolean }): Promise<boolean>;

  setMicrophoneEnabled(enabled: boolean): void;
  setSystemAudioEnabled(enabled: boolean): void;
  setWebcamEnabled(enabled: boolean): void;
  setMicrophoneDeviceId(deviceId: string | undefined): void;
  setWebcamDeviceId(deviceId: string | undefined): void;
  setCountdownDelay(seconds: number): void;
}

/** Writes down what is said while a recording runs. */
export interface LiveTranscriber {
  /** Hears the whole text again after each result. */
  onUpdate(listener: (text: string) => void): () => void;
  start(microphoneDeviceId?: string): Promise<void>;
  stop(): Promise<LiveTranscript>;
}
