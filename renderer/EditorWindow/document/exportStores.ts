import type { StoreApi } from 'zustand/vanilla';
import { findBridge } from '../../../bridge/page';
import type {
  CaptionSidecarCue,
  CaptionSidecarPayload,
} from '../../../bridge/records/nativeExport';
import type { ExportProgress } from '../../export/progress/ExportProgress';
import type { ExportSettings } from '../../project/editFields';
import { EXPORT_FIELDS } from '../../project/editFields';
import { pickFields } from '../../project/pickFields';
import type { CaptionCue } from '../../project/types';
import { type Cell, cell, createValueStore, type ValueState } from './valueStore';

export interface ExportSettingsValues extends ExportSettings {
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

/** The cues that a caption file beside the video can hold. */
export function getCaptionSidecarCues(cues: readonly CaptionCue[]): CaptionSidecarCue[] {
  return cues
    .filter(
      ({ startMs, endMs, text }) =>
        Number.isFinite(startMs) && Number.isFinite(endMs) && endMs > startMs && text.trim() !== '',
    )
    .map(({ startMs, endMs, text }) => ({ startMs, endMs, text }));
}

/** A finished export that isn't where the user wants it yet: a file of the program, or its bytes. */
export interface PendingExportSave {
  fileName: string;
  tempFilePath?: string;
  arrayBuffer?: ArrayBuffer;
  captionSidecar?: CaptionSidecarPayload;
}

export interface ExportSessionValues {
  isExporting: boolean;
  exportProgress: ExportProgress | null;
  exportError: string | null;
  showExportDropdown: boolean;
  exportedFilePath: string | undefined;
  hasPendingExportSave: boolean;
}

export interface ExportSessionActions {
  exporterRef: Cell<{ cancel(): void } | null>;
  /** Raised to make the results of a running export stale. */
  exportRunIdRef: Cell<number>;
  cancelledExportRunIdRef: Cell<number | null>;
  pendingExportSaveRef: Cell<PendingExportSave | null>;
  /** Forgets the export that waits to be saved, and deletes its file. */
  clearPendingExportSave(): void;
  markExportAsSaving(): void;
}

export type ExportSessionState = ValueState<ExportSessionValues, ExportSessionActions>;

export function buildSavingProgress(previous: ExportProgress | null): ExportProgress {
  const frames = previous?.totalFrames ?? previous?.currentFrame ?? 1;
  return {
    currentFrame: frames,
    totalFrames: frames,
    percentage: 100,
    estimatedTimeRemaining: 0,
    renderFps: previous?.renderFps,
    renderBackend: previous?.renderBackend,
    encodeBackend: previous?.encodeBackend,
    encoderName: previous?.encoderName,
    phase: 'saving',
  };
}

export function createExportSessionStore(): StoreApi<ExportSessionState> {
  return createValueStore<ExportSessionValues, ExportSessionActions>(
    {
      isExporting: false,
      exportProgress: null,
      exportError: null,
      showExportDropdown: false,
      exportedFilePath: undefined,
      hasPendingExportSave: false,
    },
    ({ getState }) => {
      const pendingExportSaveRef = cell<PendingExportSave | null>(null);
      return {
        exporterRef: cell<{ cancel(): void } | null>(null),
        exportRunIdRef: cell(0),
        cancelledExportRunIdRef: cell<number | null>(null),
        pendingExportSaveRef,
        clearPendingExportSave() {
          const pending = pendingExportSaveRef.current;
          pendingExportSaveRef.current = null;
          getState().setHasPendingExportSave(false);
          if (pending?.tempFilePath) {
            // Nobody waits for it: a file that stays is cleaned up when the program starts.
            findBridge()
              .discardExportedTemp?.(pending.tempFilePath)
              .catch(() => {});
          }
        },
        markExportAsSaving: () => getState().setExportProgress(buildSavingProgress),
      };
    },
  );
}
