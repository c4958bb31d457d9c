import type {
  CaptureSource,
  NativeCaptureDiagnostics,
  NativeRecordingOptions,
} from '../../../bridge/records/recording';
import type { Rect } from '../../../shell';

/** A file of a recording: a helper may write it elsewhere, and it is moved when it is complete. */
export interface PlannedFile {
  writtenTo: string;
  path: string;
}

/** What a helper is asked to do. */
export interface CapturePlan {
  program: string;
  /** Its only argument, as JSON. */
  config: Record<string, unknown>;
  /** Where the recording belongs. */
  folder: string;
  video: PlannedFile;
  systemAudio: PlannedFile | null;
  /** Also when the helper is asked for it, but the launch bar has to record it in the end. */
  microphone: PlannedFile | null;
  details: Pick<NativeCaptureDiagnostics, 'displayId' | 'displayBounds' | 'windowHandle'>;
}

export interface CaptureRequest {
  source: CaptureSource;
  options: NativeRecordingOptions;
  /** Names the files. */
  startedAt: number;
  folder: string;
  /** Of a window, when they are known. */
  windowBounds: Rect | null;
}

/** What differs between the capture helpers of macOS and Windows. */
export interface CaptureSystem {
  backend: 'mac-screencapturekit' | 'windows-wgc';
  /** Says when it has paused or resumed. */
  answersCommands: boolean;
  texts: Record<
    | 'alreadyActive'
    | 'notActive'
    | 'startTimedOut'
    | 'endedEarly'
    | 'failedToStart'
    | 'failedToPause'
    | 'failedToResume'
    | 'failedToStop'
    | 'stopTimedOut'
    | 'ended'
    | 'nothingLeft',
    string
  >;
  /** Throws with the reason when the source can't be recorded. */
  plan(request: CaptureRequest): Promise<CapturePlan>;
  /** Tells the user of a missing permission; answers that too, or null when it was something else. */
  explainRefusal?(reason: string): Promise<string | null>;
}

/** Leaves out what has no value. */
export function withoutGaps(config: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(config).filter(([, value]) => value !== undefined));
}
