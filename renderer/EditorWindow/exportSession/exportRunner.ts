import { errorMessage } from '../../../bridge/errorMessage';
import { assertNever } from '../../assertNever';
import { explainFailure } from '../../export/explainFailure';
import type { ExportProgress } from '../../export/progress/ExportProgress';
import type {
  ExportMetrics,
  ExportRequest,
  ExportResult,
  VideoWithoutSound,
} from '../../export/types';
import { say } from '../../locales/say';
import { pickFields } from '../../project/pickFields';
import type { Notify } from '../document/documentContext';
import type { PendingExportSave } from '../document/exportStores';
import { getProjectDisplayName } from '../document/projectSnapshot';
import {
  type ExportSource,
  listEditedFiles,
  type PreparedExport,
  prepareExport,
} from './prepareExport';
import { discard, discardResult, handOverExport, savePendingExport } from './saveExport';
import {
  createSmokeProgressSampler,
  type SmokeExportReport,
  writeSmokeExportReport,
} from './smokeExportReport';
import { FAILURE_TOAST_ID, type SavedExport, tellSaved } from './tellSaved';

const ROUTE_FIELDS = ['renderFps', 'renderBackend', 'encodeBackend', 'encoderName'] as const;

/** Failures hold advice, which takes time to read. */
const ERROR_TOAST_MS = 20_000;
const READY_TOAST_ID = 'export-ready';

export interface ExportRunner {
  /** Settles when the run has ended, however it ended. */
  handleExport(request: ExportRequest): Promise<void>;
}

interface ExportRunnerContext extends ExportSource {
  notify: Notify;
  /** Ends the program after an unattended run. */
  endSmokeRun(isSuccess: boolean): void;
}

type Outcome =
  | { state: 'saved'; saved: SavedExport }
  /** The video exists and can be saved without being rendered again. */
  | { state: 'unsaved'; isCanceled: boolean; error: string; pendingSave: PendingExportSave }
  | {
      state: 'failed';
      phase: 'export' | 'exception';
      /** The message for the user. `details` is the technical reason, for a bug report. */
      error: string;
      details: string;
      withoutSound?: VideoWithoutSound;
    };

/** One export from the request to the saved file. */
interface Run {
  cancel(): void;
  /** A newer run, a cancel or the editor's end has taken over: nothing may be reported any more. */
  isStale(): boolean;
  /** Does nothing while the run is stale. */
  report(progress: ExportProgress): void;
  /**
   * The file name and the sources of the exported edit. Another edit may be open by the time the
   * file is saved.
   */
  wanted: Pick<PendingExportSave, 'fileName' | 'sourcePaths'>;
  /** The recording. */
  videoPath: string;
  startedAtMs: number;
  prepared?: PreparedExport;
  elapsedMs?: number;
  metrics?: ExportMetrics;
}

function describeForReport(outcome: Exclude<Outcome, { state: 'saved' }>): string {
  if (outcome.state === 'failed') return `${outcome.error}\n${outcome.details}`;
  return outcome.isCanceled ? 'Save canceled' : outcome.error;
}

export function buildSavingProgress(
  previous: Partial<ExportProgress> | null = null,
): ExportProgress {
  const frames = previous?.totalFrames ?? previous?.currentFrame ?? 1;
  return {
    ...(previous && pickFields(previous, ROUTE_FIELDS)),
    currentFrame: frames,
    totalFrames: frames,
    percentage: 100,
    estimatedTimeRemaining: 0,
    phase: 'saving',
  };
}

export function createExportRunner(context: ExportRunnerContext): ExportRunner {
  const { stores, notify, smoke } = context;
  const { project, ui, parts } = stores;
  const session = stores.exportSession;
  const { setExportJob, setShowExportDropdown, discardExportJob } = session.getState();

  function startRun({ format }: ExportRequest, videoPath: string): Run {
    discardExportJob();
    const run: Run = {
      cancel: () => run.prepared?.exporter.cancel(),
      isStale() {
        const { exportJob } = session.getState();
        return exportJob.state !== 'running' || exportJob.run !== run;
      },
      report(progress) {
        if (!run.isStale()) setExportJob({ state: 'running', run, progress });
      },
      wanted: {
        fileName: `${getProjectDisplayName(project.getState())}.${format}`,
        sourcePaths: listEditedFiles(context),
      },
      videoPath,
      startedAtMs: performance.now(),
    };
    setExportJob({ state: 'running', run, progress: null });
    return run;
  }

  /**
   * The dialog that asks for the film's name takes the keyboard. Who has closed the export's menu works on,
   * and is told that the film is ready.
   */
  async function menuOpens(isStale: Run['isStale']): Promise<void> {
    if (session.getState().showExportDropdown) return;
    notify.success(say('editor.exportStatus.complete'), {
      id: READY_TOAST_ID,
      duration: Number.POSITIVE_INFINITY,
      closeButton: true,
      action: { label: say('common.actions.save'), onClick: () => setShowExportDropdown(true) },
    });
    await new Promise<void>((resolve) => {
      const stopWaiting = session.subscribe(({ showExportDropdown }) => {
        if (!showExportDropdown && !isStale()) return;
        stopWaiting();
        resolve();
      });
    });
    notify.dismiss?.(READY_TOAST_ID);
  }

  /** Null when the run has become stale; then nothing of it is left. */
  async function save(
    result: ExportResult & { success: true },
    { isStale, report, prepared, ...run }: Run,
  ): Promise<Outcome | null> {
    const wanted = { ...run.wanted, captionSidecar: prepared?.captionSidecar };
    const { exportJob } = session.getState();
    report(buildSavingProgress(exportJob.state === 'running' ? exportJob.progress : null));
    const pendingSave = result.blob
      ? await handOverExport(result.blob, wanted)
      : { ...wanted, tempFilePath: result.tempFilePath };
    if (!smoke.enabled) await menuOpens(isStale);
    if (isStale()) {
      discard(pendingSave);
      return null;
    }
    const reply = await savePendingExport(pendingSave, smoke.outputPath);
    if (isStale()) {
      if (!reply.success) discard(pendingSave);
      return null;
    }
    if (reply.success) return { state: 'saved', saved: reply };
    return {
      state: 'unsaved',
      isCanceled: reply.canceled === true,
      error: reply.canceled
        ? say('editor.messages.saveDialogCanceled')
        : (reply.message ?? say('editor.messages.videoSaveFailed')),
      pendingSave,
    };
  }

  /** Null when the run has become stale; then nothing of it is left. */
  async function finishRun(
    run: Run,
    render: () => Promise<ExportResult | null>,
  ): Promise<Outcome | null> {
    try {
      const result = await render();
      run.elapsedMs = Math.round(performance.now() - run.startedAtMs);
      run.metrics = result?.metrics;
      if (!result || run.isStale()) {
        if (result) discardResult(result);
        return null;
      }
      if (result.success) return await save(result, run);
      const { error: details, reason = details, withoutSound } = result;
      const error = explainFailure(reason, run.videoPath);
      return { state: 'failed', phase: 'export', error, details, withoutSound };
    } catch (failure) {
      console.error('The export failed:', failure);
      const details = errorMessage(failure);
      const error = explainFailure(details, run.videoPath);
      return { state: 'failed', phase: 'exception', error, details };
    }
  }

  async function retrySound(run: Run, { addSound }: VideoWithoutSound): Promise<void> {
    setExportJob({ state: 'running', run, progress: null });
    const outcome = await finishRun(run, addSound);
    if (outcome && !run.isStale()) report(outcome, run);
  }

  /** Tells the user. The menu stays open when there is something to do. */
  function report(outcome: Outcome, run: Run): void {
    setShowExportDropdown(outcome.state !== 'saved');
    const route = run.metrics;
    switch (outcome.state) {
      case 'saved':
        // The menu tells only of films of the document that is open.
        setExportJob(
          project.getState().videoPath === run.videoPath
            ? { state: 'saved', path: outcome.saved.path, route }
            : { state: 'idle' },
        );
        tellSaved(outcome.saved, notify);
        break;
      case 'unsaved': {
        const { pendingSave, error, isCanceled } = outcome;
        setExportJob({ state: 'unsaved', pendingSave, error, route });
        if (isCanceled) notify.info(say('editor.messages.saveCanceledKept'));
        else notify.error(error, { id: FAILURE_TOAST_ID, duration: ERROR_TOAST_MS });
        break;
      }
      case 'failed': {
        const { error, details, withoutSound } = outcome;
        setExportJob(
          withoutSound
            ? {
                state: 'withoutSound',
                tempFilePath: withoutSound.tempFilePath,
                retrySound: () => retrySound(run, withoutSound),
                ...{ error, details, route },
              }
            : { state: 'failed', error, details, route },
        );
        notify.error(say('editor.messages.exportFailed'), {
          id: FAILURE_TOAST_ID,
          description: error,
          duration: ERROR_TOAST_MS,
        });
        break;
      }
      default:
        assertNever(outcome);
    }
  }

  /** After a dismissed save dialog the window stays open, because there is a user. */
  async function endSmokeRun(
    outcome: Outcome,
    { prepared, startedAtMs, elapsedMs, metrics }: Run,
    format: ExportRequest['format'],
    progressSamples: ReturnType<typeof createSmokeProgressSampler>['samples'],
  ): Promise<void> {
    const facts = {
      format,
      pipelineModel: prepared?.choices?.pipelineModel,
      backendPreference: prepared?.choices?.backendPreference,
      encodingMode: prepared?.choices?.encodingMode,
      shadowIntensity: prepared?.shadowIntensity,
      elapsedMs: elapsedMs ?? Math.round(performance.now() - startedAtMs),
    };
    const details = { progressSamples, metrics };
    const isSaved = outcome.state === 'saved';
    const smokeReport: SmokeExportReport = isSaved
      ? { success: true, phase: 'saved', ...facts, outputPath: outcome.saved.path, ...details }
      : {
          success: false,
          phase: outcome.state === 'unsaved' ? 'save' : outcome.phase,
          ...facts,
          error: describeForReport(outcome),
          ...details,
        };
    await writeSmokeExportReport(smoke.outputPath, smokeReport);
    if (outcome.state !== 'unsaved' || !outcome.isCanceled) context.endSmokeRun(isSaved);
  }

  return {
    async handleExport(request) {
      const { videoPath } = project.getState();
      if (!videoPath) {
        notify.error(say('editor.messages.noVideo'));
        return;
      }
      if (!parts.videoPlaybackRef.current?.video) {
        notify.error(say('editor.messages.videoNotReady'));
        return;
      }
      const run = startRun(request, videoPath);
      const sampler = createSmokeProgressSampler(run.startedAtMs);
      // The preview isn't started again after the export, because the user may have worked with it
      // meanwhile.
      if (ui.getState().isPlaying) parts.videoPlaybackRef.current.pause();
      const showProgress = (progress: ExportProgress) => {
        if (run.isStale()) return;
        if (smoke.enabled) sampler.record(progress);
        run.report(progress);
      };
      const outcome = await finishRun(run, async () => {
        run.prepared = await prepareExport(context, videoPath, request, showProgress);
        return run.isStale() ? null : run.prepared.exporter.export();
      });

      if (run.isStale() || !outcome) return;
      report(outcome, run);
      if (smoke.enabled) await endSmokeRun(outcome, run, request.format, sampler.samples);
    },
  };
}
