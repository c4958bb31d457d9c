/*
 * Lets the export menu start, cancel, save again and reveal an export, with the export job in the
 * session store as the shared state. A start checks the video, turns the settings into a request
 * and hands it to the runner. Cancelling, saving again, retrying the sound and revealing the file
 * first look at the job's state and do nothing unless it is the one they serve. Saving again also
 * writes the job after a wait, so it has to check then that the job is still its own.
 */
import type { StoreApi } from 'zustand/vanilla';
import { assertNever } from '../../assertNever';
import type { ExportRequest } from '../../export/types';
import { say } from '../../locales/say';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import { hasCaptionsForSidecar } from './captionSidecar';
import type { ExportDimensions } from './exportDimensions';
import { buildSavingProgress, type ExportRunner } from './exportRunner';
import { discard, savePendingExport } from './saveExport';
import { FAILURE_TOAST_ID, revealExport, tellSaved } from './tellSaved';

/** What the export menu can do. */
export interface ExportDialogActions {
  handleOpenExportDropdown(): void;
  handleStartExportFromDropdown(): void;
  handleCancelExport(): void;
  handleExportDropdownClose(): void;
  /** "Save Again" */
  handleRetrySaveExport(): Promise<void>;
  /** "Try again", when only the sound is missing. */
  handleRetrySound(): void;
  revealExportedFile(): Promise<void>;
}

export function createExportDialogActions(
  stores: EditorStores,
  { handleExport }: ExportRunner,
  dimensions: StoreApi<ExportDimensions>,
  notify: Notify,
): ExportDialogActions {
  const session = stores.exportSession;
  // The actions are taken once, but the job has to be read anew with getState() in each handler,
  // because it changes between calls.
  const { setExportJob, setShowExportDropdown, discardExportJob } = session.getState();

  // Tells the user itself when there is no video, so callers just return.
  const hasVideo = () => {
    if (stores.project.getState().videoPath) return true;
    notify.error(say('editor.messages.noVideo'));
    return false;
  };

  // Reads the settings at the moment of the start. A GIF request carries its final size, while an
  // MP4 request carries only the quality.
  const buildRequest = (): ExportRequest => {
    const settings = stores.exportSettings.getState();
    switch (settings.exportFormat) {
      case 'gif': {
        const size = dimensions.getState().gifOutputDimensions;
        const { gifFrameRate: frameRate, gifLoop: loop } = settings;
        return { format: 'gif', gifConfig: { ...size, frameRate, loop } };
      }
      case 'mp4':
        return {
          format: 'mp4',
          includeCaptionSidecar:
            settings.includeCaptionSidecar && hasCaptionsForSidecar(stores.timeline.getState()),
          encodingMode: settings.exportEncodingMode,
          mp4FrameRate: settings.mp4FrameRate,
          pipelineModel: settings.exportPipelineModel,
          quality: settings.exportQuality,
        };
      default:
        return assertNever(settings.exportFormat);
    }
  };

  // Also serves as the close handler, so unlike cancelling it drops the job in whatever state it
  // is, and without a message.
  const forgetExport = () => {
    discardExportJob();
    setShowExportDropdown(false);
  };

  return {
    handleOpenExportDropdown() {
      if (!hasVideo()) return;
      setShowExportDropdown(true);
      // A reopened menu shows the progress of the export, or why it couldn't be saved. A failure is
      // forgotten.
      if (session.getState().exportJob.state === 'failed') setExportJob({ state: 'idle' });
    },

    handleStartExportFromDropdown() {
      if (!hasVideo()) return;
      const video = stores.parts.videoPlaybackRef.current?.video;
      if (!video) {
        notify.error(say('editor.messages.videoNotReady'));
        return;
      }
      // A video element reports 0 x 0 until its metadata has loaded. The export dimensions then
      // count with 1920x1080 instead, so a GIF could get the shape of another recording.
      if (!(video.videoWidth > 0 && video.videoHeight > 0)) {
        notify.error(say('editor.messages.videoStillLoading'));
        return;
      }
      setShowExportDropdown(true);
      void handleExport(buildRequest());
    },

    handleCancelExport() {
      // A late click must not discard an export that has ended meanwhile, such as one that still
      // waits to be saved.
      if (session.getState().exportJob.state !== 'running') return;
      forgetExport();
      notify.info(say('editor.messages.exportCanceled'));
    },

    handleExportDropdownClose: forgetExport,

    async handleRetrySaveExport() {
      const { exportJob: job } = session.getState();
      if (job.state !== 'unsaved') return;
      // Each attempt makes a new object, which also serves as its identity: after the wait, it
      // tells this attempt from a later export that is running, too.
      const run = { cancel: () => discard(job.pendingSave) };
      setExportJob({ state: 'running', run, progress: buildSavingProgress(job.route) });
      const reply = await savePendingExport(job.pendingSave);
      // The export was closed or started anew while the dialog was open, so its file no longer
      // exists.
      const { exportJob: current } = session.getState();
      const isForgotten = current.state !== 'running' || current.run !== run;
      if (reply.success) {
        if (!isForgotten) {
          setExportJob({ state: 'saved', path: reply.path, route: job.route });
          setShowExportDropdown(true);
        }
        // Told even if the job is forgotten, because the file has been written all the same.
        tellSaved(reply, notify);
      } else if (reply.canceled) {
        if (isForgotten) return;
        // Spreading the old job brings back its 'unsaved' state and its pending save, so the user
        // can try again; only the error is new.
        setExportJob({ ...job, error: say('editor.messages.saveDialogCanceled') });
        notify.info(say('editor.messages.saveAgainLater'));
      } else {
        const error = reply.message ?? say('editor.messages.videoSaveFailed');
        if (!isForgotten) setExportJob({ ...job, error });
        // The user has chosen a place and expects the video there, so a failure is always shown.
        notify.error(error, { id: FAILURE_TOAST_ID });
      }
    },

    handleRetrySound() {
      const { exportJob } = session.getState();
      if (exportJob.state === 'withoutSound') void exportJob.retrySound();
    },

    async revealExportedFile() {
      const { exportJob } = session.getState();
      if (exportJob.state === 'saved') await revealExport(exportJob.path, notify);
    },
  };
}
