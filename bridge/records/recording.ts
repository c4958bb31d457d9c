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

/** The recording that the editor opens. */
export interface RecordingSession {
  videoPath: string;
  webcamPath?: string | null;
  /** Webcam start minus screen start. */
  timeOffsetMs?: number;
  hideOverlayCursorByDefault?: boolean;
}

export type CursorInteractionType =
  'click' | 'double-click' | 'right-click' | 'middle-click' | 'move' | 'mouseup';

export type CursorType =
  | 'arrow'
  | 'text'
  | 'pointer'
  | 'crosshair'
  | 'open-hand'
  | 'closed-hand'
  | 'resize-ew'
  | 'resize-ns'
  | 'not-allowed';

export interface CursorTelemetrySample {
  /** On the recording's clock, pauses removed. */
  timeMs: number;
  /** Fractions 0 to 1 of the captured screen or window. */
  cx: number;
  cy: number;
  interactionType?: CursorInteractionType;
  cursorType?: CursorType;
}
