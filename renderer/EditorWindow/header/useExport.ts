import { useRef } from 'react';
import { useStore } from 'zustand';
import type { NvidiaCudaExport } from '../../export/encode/nvidiaCudaExport';
import { useI18n } from '../../locales/i18n';
import { useExportSessionState, useExportSettingsState } from '../document/EditorStoresProvider';
import type { ExportSessionValues } from '../document/exportStores';
import { useExportController } from '../editor/EditorProvider';
import type { ExportDimensions } from '../exportSession/exportDimensions';
import { type ExportStatus, getExportStatus } from '../exportSession/exportStatus';

export function useExportDimensions(): ExportDimensions {
  return useStore(useExportController().dimensions);
}

export function useNvidiaCudaExport(): NvidiaCudaExport {
  return useStore(useExportController().nvidiaCuda);
}

/** What the export menu shows of something that changes. It stays as it was while the menu fades out. */
export function useShown<Value>(value: Value): Value {
  const isOpen = useExportSessionState((state) => state.showExportDropdown);
  const shown = useRef(value);
  if (isOpen) shown.current = value;
  return shown.current;
}

/** The progress of a running export; null without one. */
export const selectProgress = ({ exportJob }: ExportSessionValues) =>
  exportJob.state === 'running' ? exportJob.progress : null;

/** Redraws its component with every step of an export. */
export function useExportStatus(): ExportStatus {
  const { t } = useI18n();
  const job = useExportSessionState((state) => state.exportJob);
  const exportFormat = useExportSettingsState((state) => state.exportFormat);
  const exportPipelineModel = useExportSettingsState((state) => state.exportPipelineModel);
  return getExportStatus(job, { exportFormat, exportPipelineModel }, t);
}
