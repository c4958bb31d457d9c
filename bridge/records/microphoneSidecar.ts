/** How the launch bar recorded a microphone track of its own; kept beside the track. */
export interface MicrophoneSidecarMetadata {
  /** By how much the track starts after the recording. */
  startDelayMs?: number;
  browserMicrophoneProfile?: string;
  requestedBrowserMicrophoneProfile?: string | null;
  requestedConstraints?: unknown;
  mediaTrackSettings?: Record<string, unknown>;
  audioInputDevices?: { deviceId: string; groupId?: string; label: string }[];
  mediaRecorder?: { mimeType?: string; audioBitsPerSecond?: number; timesliceMs?: number };
  chunkEvents?: RecorderChunkEvent[];
  pauseIntervals?: RecorderPauseInterval[];
}

export interface RecorderChunkEvent {
  index: number;
  /** Bytes. */
  size: number;
  /** Since the recorder started, pauses included. */
  elapsedMs: number;
  deltaMs: number | null;
  /** The same without pauses. */
  recordedElapsedMs?: number;
  recordedDeltaMs?: number | null;
}

export interface RecorderPauseInterval {
  startElapsedMs: number;
  endElapsedMs?: number;
  durationMs?: number;
}
