import type { IpcResult } from './ipcResult';

/** One recordable screen or window. */
export interface CaptureSource {
  /** "screen:…" or "window:…". */
  id: string;
  name: string;
  originalName?: string;
  display_id?: string;
  /** PNG data URLs. */
  thumbnail?: string | null;
  appIcon?: string | null;
  sourceType?: 'screen' | 'window';
  /** macOS windows only. */
  appName?: string;
  windowTitle?: string;
  bundleId?: string;
}

export interface CaptureSourceQuery {
  /** Both kinds when left out. */
  types?: ('screen' | 'window')[];
  thumbnailSize?: { width: number; height: number };
  fetchWindowIcons?: boolean;
}

/** In fractions of the picture. */
export interface PictureArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/**
 * A stretch of a recording, by its own clock, from which the webcam has no pictures: it was unplugged, or
 * another program had taken it.
 */
export interface WebcamGap {
  startMs: number;
  /** Null when no picture came any more. */
  endMs: number | null;
}

/** The recording that the editor opens. */
export interface RecordingSession {
  videoPath: string;
  webcamPath?: string | null;
  /** Webcam start minus screen start. */
  timeOffsetMs?: number;
  /** Left out when there are none. */
  webcamGaps?: WebcamGap[];
  hideOverlayCursorByDefault?: boolean;
  /** What the recorded window was called. */
  windowTitle?: string;
  /** The recorded window, where the picture also holds the black room for its shadow. */
  windowArea?: PictureArea;
  /** The editor tells the user that the recording was made without native capture. */
  nativeCaptureUnavailable?: boolean;
}

export interface NativeRecordingOptions {
  capturesSystemAudio: boolean;
  capturesMicrophone: boolean;
  microphoneDeviceId?: string;
  microphoneLabel?: string;
  /** The user is still counted down: the take begins only when it is resumed. */
  hasCountdown?: boolean;
}

export interface NativeRecordingStopOptions {
  /** "later" when the user has thrown it away: stopping it once more, without this, keeps it. */
  discard: boolean | 'later';
}

/** `startedAt` is when the take would have begun without its pauses, by `Date.now()`. */
export type NativeRecordingResumeResult = IpcResult<{ startedAt: number }>;

export type NativeRecordingStartResult =
  | {
      success: true;
      microphoneFallbackRequired: boolean;
      startedAt: number;
      /** The take's file without its extension: the webcam's is named after it. */
      name: string;
    }
  | {
      success: false;
      message?: string;
      error?: string;
      /** A message box has already told the user. */
      userNotified?: boolean;
    };

/** `hasMoved` when its folder was gone, and it had to be saved anew. */
export type StoredRecordingResult = IpcResult<{ path: string; hasMoved?: boolean }>;

/** `timeOffsetMs` is how much later than the take a webcam's picture begins, once that is known. */
export type WebcamTiming = Pick<RecordingSession, 'timeOffsetMs' | 'webcamGaps'>;

/** What becomes of a recording that came in parts. */
export type RecordingEnd =
  /** Pauses don't count. */
  | { state: 'finished'; durationMs: number }
  /** Goes with its page, unless it is finished all the same. */
  | { state: 'thrownAway' }
  /** Nothing of it is kept. */
  | { state: 'cancelled' };

export interface NativeCaptureDiagnostics {
  /** ISO 8601. */
  timestamp: string;
  backend: string;
  phase: 'start' | 'stop' | 'mux';
  sourceId: string | null;
  sourceType: 'screen' | 'window' | 'unknown';
  displayId?: number | null;
  displayBounds?: { x: number; y: number; width: number; height: number } | null;
  windowHandle?: number | null;
  helperPath?: string | null;
  outputPath?: string | null;
  systemAudioPath?: string | null;
  microphonePath?: string | null;
  processOutput?: string;
  fileSizeBytes?: number | null;
  error?: string;
}

export interface RecordingStateChange {
  recording: boolean;
  sourceName: string;
}

export interface RecordingInterruption {
  reason: 'window-unavailable' | 'capture-stopped';
  message: string;
}

/** The files that carry a recording's sound; the list may begin with the recording itself. */
export interface AudioFallbackPaths {
  paths: string[];
  /** By how much a file starts after the recording; only files that do. */
  startDelayMsByPath: Record<string, number>;
}

export type CursorInteractionType =
  'click' | 'double-click' | 'right-click' | 'middle-click' | 'move' | 'mouseup';

/** In the order of the cursor atlas. */
export const cursorTypes = [
  'arrow',
  'text',
  'pointer',
  'crosshair',
  'open-hand',
  'closed-hand',
  'resize-ew',
  'resize-ns',
  'not-allowed',
] as const;
export type CursorType = (typeof cursorTypes)[number];

export interface CursorTelemetrySample {
  /** On the recording's clock, pauses removed. */
  timeMs: number;
  /** Fractions 0 to 1 of the captured screen or window. */
  cx: number;
  cy: number;
  interactionType?: CursorInteractionType;
  /** "not-allowed" at the very edge: the pointer is outside, and the edge is where it left. */
  cursorType?: CursorType;
}

/** On failure the list is empty, so that a caller can use it without asking. */
export interface CursorTelemetryReply {
  success: boolean;
  samples: CursorTelemetrySample[];
  message?: string;
  error?: string;
}
