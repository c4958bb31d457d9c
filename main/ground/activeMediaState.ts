import type { CaptureSource, RecordingSession } from '../../bridge/records/recording';

/** What the program works on now. Code that changes a field also informs the windows. */
export interface ActiveMediaState {
  selectedSource: CaptureSource | null;
  currentProjectPath: string | null;
  currentVideoPath: string | null;
  currentRecordingSession: RecordingSession | null;
  /** The editor's page still makes a video, or keeps one that isn't saved. */
  hasUnfinishedExport: boolean;
  /** The editor's page makes a small copy of an edit for the online service. */
  isCopyingEdit: boolean;
}

export function createActiveMediaState(): ActiveMediaState {
  return {
    selectedSource: null,
    currentProjectPath: null,
    currentVideoPath: null,
    currentRecordingSession: null,
    hasUnfinishedExport: false,
    isCopyingEdit: false,
  };
}
