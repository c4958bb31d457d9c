/*
 * Lets components follow an export: its dimensions and the state of the CUDA export come from
 * stores of the export controller, while the status is put together from the session and settings
 * stores.
 */
import { useStore } from 'zustand';
import { useI18n } from '../../locales/i18n';
import { useExportSessionState, useExportSettingsState } from '../document/EditorStoresProvider';
import { useExportController } from '../editing/EditorProvider';
import type { ExportDimensions } from './exportDimensions';
import { type ExportStatus, getExportStatus } from './exportStatus';
import type { NvidiaCudaExport } from './nvidiaCudaExport';

export function useExportDimensions(): ExportDimensions {
  return useStore(useExportController().dimensions);
}

export function useNvidiaCudaExport(): NvidiaCudaExport {
  return useStore(useExportController().nvidiaCuda);
}

/** Redraws its component with every step of an export. */
export function useExportStatus(): ExportStatus {
  const { t } = useI18n();
  // Each field is selected by itself, so a change elsewhere in these stores doesn't redraw the
  // component; the status is then computed anew during the render.
  const isExporting = useExportSessionState((state) => state.isExporting);
  const exportProgress = useExportSessionState((state) => state.exportProgress);
  const exportFormat = useExportSettingsState((state) => state.exportFormat);
  const exportPipelineModel = useExportSettingsState((state) => state.exportPipelineModel);
  return getExportStatus({ isExporting, exportProgress }, { exportFormat, exportPipelineModel }, t);
}
