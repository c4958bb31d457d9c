import { calculateOutputDimensions } from '../../export/exportSize';
import type { ExportRequest } from '../../export/types';
import { GIF_SIZE_PRESETS } from '../../project/exportOptions';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import { hasCaptionsForSidecar } from './captionSidecar';
import { type ExportRunner, revealExport, SAVE_CANCELED } from './exportRunner';
import { savePendingExport } from './saveExport';

/** What the export menu can do. */
export interface ExportDialogActions {
  handleOpenExportDropdown(): void;
  handleStartExportFromDropdown(): void;
  handleCancelExport(): void;
  handleExportDropdownClose(): void;
  /** "Save Again" */
  handleRetrySaveExport(): Promise<void>;
  revealExportedFile(): Promise<void>;
}

export function createExportDialogActions(
  stores: EditorStores,
  { handleExport, showExportSuccessToast }: ExportRunner,
  notify: Notify,
): ExportDialogActions {
  const session = stores.exportSession.getState();

  const hasVideo = () => {
    if (stores.project.getState().videoPath) return true;
    notify.error('No video loaded');
    return false;
  };

  const buildRequest = (video: HTMLVideoElement): ExportRequest => {
    const settings = stores.exportSettings.getState();
    if (settings.exportFormat === 'gif') {
      const { videoWidth, videoHeight } = video;
      const size = calculateOutputDimensions(
        videoWidth,
        videoHeight,
        settings.gifSizePreset,
        GIF_SIZE_PRESETS,
      );
      const { gifFrameRate: frameRate, gifLoop: loop } = settings;
      return { format: 'gif', gifConfig: { ...size, frameRate, loop } };
    }
    return {
      format: 'mp4',
      includeCaptionSidecar:
        settings.includeCaptionSidecar && hasCaptionsForSidecar(stores.timeline.getState()),
      encodingMode: settings.exportEncodingMode,
      mp4FrameRate: settings.mp4FrameRate,
      pipelineModel: settings.exportPipelineModel,
      quality: settings.exportQuality,
    };
  };

  const forgetExport = () => {
    session.clearPendingExportSave();
    session.setShowExportDropdown(false);
    session.setExportProgress(null);
    session.setExportError(null);
    session.setExportedFilePath(undefined);
  };

  return {
    handleOpenExportDropdown() {
      if (!hasVideo()) return;
      session.setShowExportDropdown(true);
      const { isExporting, hasPendingExportSave } = stores.exportSession.getState();
      // Opened again, it shows how far the export is, or why it couldn't be saved.
      if (isExporting || hasPendingExportSave) return;
      session.setExportProgress(null);
      session.setExportError(null);
    },

    handleStartExportFromDropdown() {
      if (!hasVideo()) return;
      const video = stores.ui.getState().videoPlaybackRef.current?.video;
      if (!video) {
        notify.error('Video not ready');
        return;
      }
      if (!(video.videoWidth > 0 && video.videoHeight > 0)) {
        notify.error('Video metadata is still loading');
        return;
      }
      session.setExportError(null);
      session.setExportedFilePath(undefined);
      session.setShowExportDropdown(true);
      void handleExport(buildRequest(video));
    },

    handleCancelExport() {
      if (!stores.exportSession.getState().isExporting) return;
      const { exportRunIdRef, cancelledExportRunIdRef, exporterRef } = session;
      cancelledExportRunIdRef.current = exportRunIdRef.current;
      exportRunIdRef.current += 1;
      exporterRef.current?.cancel();
      exporterRef.current = null;
      session.setIsExporting(false);
      forgetExport();
      notify.info('Export canceled');
    },

    handleExportDropdownClose: forgetExport,

    async handleRetrySaveExport() {
      const pending = session.pendingExportSaveRef.current;
      if (!pending) return;
      const reply = await savePendingExport(pending);
      // Closed or exported anew while the dialog was open: the file is gone.
      const isForgotten = session.pendingExportSaveRef.current !== pending;
      if (reply.success) {
        if (!isForgotten) {
          session.pendingExportSaveRef.current = null;
          session.setHasPendingExportSave(false);
          session.setExportError(null);
          session.setExportedFilePath(reply.path);
          session.setShowExportDropdown(true);
        }
        showExportSuccessToast(reply.path);
      } else if (isForgotten) {
        return;
      } else if (reply.canceled) {
        session.setExportError(SAVE_CANCELED);
        notify.info('Save canceled. You can try again.');
      } else {
        const error = reply.message ?? 'Failed to save video';
        session.setExportError(error);
        notify.error(error);
      }
    },

    async revealExportedFile() {
      const { exportedFilePath } = stores.exportSession.getState();
      if (exportedFilePath) await revealExport(exportedFilePath, notify);
    },
  };
}
