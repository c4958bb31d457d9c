import type { CaptureSource, RecordingSession } from '../../bridge/records/recording';

/** What the program works on now. Whoever writes a field tells the windows himself. */
export interface ActiveMediaState {
  selectedSource: CaptureSource | null;
  currentProjectPath: string | null;
  currentVideoPath: string | null;
  currentRecordingSession: RecordingSession | null;
}

export function createActiveMediaState(): ActiveMediaState {
  return {
    selectedSource: null,
    currentProjectPath: null,
    currentVideoPath: null,
    currentRecordingSession: null,
  };
}
