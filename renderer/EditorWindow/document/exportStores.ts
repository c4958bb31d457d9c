import type { StoreApi } from 'zustand/vanilla';
import { findBridge } from '../../../bridge/page';
import type { CaptionSidecarPayload } from '../../../bridge/records/nativeExport';
import type { ExportProgress, ExportRoute } from '../../export/progress/ExportProgress';
import type { ExportSettings } from '../../project/editFields';
import { EXPORT_FIELDS } from '../../project/editFields';
import { pickFields } from '../../project/pickFields';
import { createValueStore, type ValueState } from './valueStore';

interface ExportSettingsValues extends ExportSettings {
  /** Write caption files beside the video. */
  includeCaptionSidecar: boolean;
}

export type ExportSettingsState = ValueState<ExportSettingsValues>;

export function createExportSettingsStore(
  preferences: ExportSettings,
): StoreApi<ExportSettingsState> {
  return createValueStore<ExportSettingsValues>({
    includeCaptionSidecar: false,
    ...pickFields(preferences, EXPORT_FIELDS),
  });
}

/** A finished export that isn't where the user wants it yet: a file of the program, or its bytes. */
export interface PendingExportSave {
  fileName: string;
  tempFilePath?: string;
  arrayBuffer?: ArrayBuffer;
  captionSidecar?: CaptionSidecarPayload;
  /** The files that the edit reads from: none of them may be replaced. */
  sourcePaths?: readonly string[];
}

/**
 * The state of the export. `error` is the message for the user, `details` the technical reason for
 * a bug report.
 */
export type ExportJob =
  | { state: 'idle' }
  | { state: 'running'; run: { cancel(): void }; progress: ExportProgress | null }
  | ({ route?: ExportRoute } & EndedExport);

type EndedExport =
  /** The video is there, and can be saved without being rendered again. */
  | { state: 'unsaved'; pendingSave: PendingExportSave; error: string }
  /** All pictures are drawn; the sound can be made once more by itself. */
  | {
      state: 'withoutSound';
      tempFilePath?: string;
      retrySound(): Promise<void>;
      error: string;
      details: string;
    }
  | { state: 'failed'; error: string; details: string }
  | { state: 'saved'; path: string };

export interface ExportSessionValues {
  exportJob: ExportJob;
  showExportDropdown: boolean;
}

interface ExportSessionActions {
  /** Ends a running export, and deletes a video that waits for something. */
  discardExportJob(): void;
}

export type ExportSessionState = ValueState<ExportSessionValues, ExportSessionActions>;

/** Whether a video is being made, or waits for something: it would be lost with the page. */
export function isExportUnfinished({ state }: ExportJob): boolean {
  return state === 'running' || state === 'unsaved' || state === 'withoutSound';
}

function findWaitingFile(job: ExportJob): string | undefined {
  if (job.state === 'unsaved') return job.pendingSave.tempFilePath;
  return job.state === 'withoutSound' ? job.tempFilePath : undefined;
}

export function createExportSessionStore(): StoreApi<ExportSessionState> {
  return createValueStore<ExportSessionValues, ExportSessionActions>(
    { exportJob: { state: 'idle' }, showExportDropdown: false },
    ({ getState }) => ({
      discardExportJob() {
        const { exportJob, setExportJob } = getState();
        setExportJob({ state: 'idle' });
        if (exportJob.state === 'running') exportJob.run.cancel();
        const abandonedFile = findWaitingFile(exportJob);
        if (abandonedFile) {
          // No code waits for this. A file that can't be deleted now is deleted when the program
          // starts the next time.
          findBridge()
            .discardExportedTemp?.(abandonedFile)
            .catch(() => {});
        }
      },
    }),
  );
}
