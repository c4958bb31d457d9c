import { findBridge } from '../../../bridge/page';
import type { ExportSaveResult } from '../../../bridge/records/nativeExport';
import { assertNever } from '../../assertNever';
import type { ExportProgress } from '../../export/progress/ExportProgress';
import type {
  ExportMetrics,
  ExportRequest,
  ExportResult,
  VideoWithoutSound,
} from '../../export/types';
import { say } from '../../locales/say';
import type { Notify } from '../document/documentContext';
import type { PendingExportSave } from '../document/exportStores';
import { getCurrentSourcePath, getProjectDisplayName } from '../document/projectSnapshot';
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
import { typingEnds } from './typingEnds';

/** Failures hold advice, which takes time to read. */
const ERROR_TOAST_MS = 20_000;

/** What the main process answers of a file that is in its place. */
type SavedExport = Extract<ExportSaveResult, { success: true }>;

export interface ExportRunner {
  /** Settles when the run has ended, however it ended. */
  handleExport(request: ExportRequest): Promise<void>;
  tellSaved(saved: SavedExport): void;
}

export interface ExportRunnerContext extends ExportSource {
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
      error: string;
      withoutSound?: VideoWithoutSound;
    };

/** One export from the request to the saved file. */
interface Run {
  cancel(): void;
  /** A newer run, a cancel or the editor's end has taken over: nothing may be reported any more. */
  isStale(): boolean;
  /** Nothing while the run is stale. */
  report(progress: ExportProgress): void;
  /** Of the edit that is exported: another one may be open by the time it is saved. */
  wanted: Pick<PendingExportSave, 'fileName' | 'sourcePaths'>;
  startedAtMs: number;
  prepared?: PreparedExport;
  elapsedMs?: number;
  metrics?: ExportMetrics;
}

function buildSavingProgress(previous?: ExportProgress | null): ExportProgress {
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

/** A message has room for the first two lines; the export menu shows the rest. */
function showErrorToast(notify: Notify, text: string): void {
  const [title = text, description] = text.split('\n').filter((line) => line.trim());
  notify.error(title, { description, duration: ERROR_TOAST_MS });
}

export async function revealExport(path: string, notify: Notify): Promise<void> {
  try {
    const reply = await findBridge().revealInFolder?.(path);
    if (reply?.success) return;
    notify.error(reply?.error ?? reply?.message ?? say('editor.messages.revealFailed'));
  } catch (error) {
    notify.error(say('editor.messages.revealFailed'), { description: String(error) });
  }
}

export function createExportRunner(context: ExportRunnerContext): ExportRunner {
  const { stores, notify, smoke } = context;
  const { project, ui, parts } = stores;
  const session = stores.exportSession;
  const { setExportJob, setShowExportDropdown, discardExportJob } = session.getState();
  let latestRun: Run | null = null;

  function startRun({ format }: ExportRequest): Run {
    discardExportJob();
    const { currentProjectPath } = project.getState();
    const name = getProjectDisplayName(currentProjectPath, getCurrentSourcePath(stores));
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
        fileName: `${name || `export-${Date.now()}`}.${format}`,
        sourcePaths: listEditedFiles(context),
      },
      startedAtMs: performance.now(),
    };
    latestRun = run;
    setExportJob({ state: 'running', run, progress: null });
    return run;
  }

  function tellSaved({ path, lacksCaptions }: SavedExport) {
    notify.success(say('editor.messages.exportedTo', { path }), {
      action: {
        label: say('editor.actions.showInFolder'),
        onClick: () => void revealExport(path, notify),
      },
    });
    if (lacksCaptions) notify.warning(say('editor.messages.captionFilesFailed'));
  }

  /** Null when the run has become stale; then nothing of it is left. */
  async function save(
    result: ExportResult & { success: true },
    { isStale, report, prepared, ...run }: Run,
  ): Promise<Outcome | null> {
    const wanted = { ...run.wanted, captionSidecar: prepared?.captionSidecar };
    report(buildSavingProgress(session.getState().exportJob.progress));
    const pendingSave = result.blob
      ? await handOverExport(result.blob, wanted)
      : { ...wanted, tempFilePath: result.tempFilePath };
    // The dialog that asks for the film's name takes the keyboard.
    if (!smoke.outputPath) await typingEnds();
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
      return {
        state: 'failed',
        phase: 'export',
        error: result.error || say('editor.messages.exportFailed'),
        withoutSound: result.withoutSound,
      };
    } catch (error) {
      console.error('The export failed:', error);
      const message = error instanceof Error ? error.message : 'Unknown error';
      return { state: 'failed', phase: 'exception', error: message };
    }
  }

  async function retrySound(run: Run, { addSound }: VideoWithoutSound): Promise<void> {
    const { progress = null } = session.getState().exportJob;
    setExportJob({ state: 'running', run, progress });
    const outcome = await finishRun(run, addSound);
    if (outcome && !run.isStale()) report(outcome, run);
  }

  /** Tells the user. The menu stays open when there is something to do. */
  function report(outcome: Outcome, run: Run): void {
    const progress = session.getState().exportJob.progress ?? null;
    setShowExportDropdown(outcome.state !== 'saved');
    switch (outcome.state) {
      case 'saved':
        setExportJob({ state: 'saved', path: outcome.saved.path, progress });
        tellSaved(outcome.saved);
        break;
      case 'unsaved': {
        const { pendingSave, error, isCanceled } = outcome;
        setExportJob({ state: 'unsaved', pendingSave, error, progress });
        if (isCanceled) notify.info(say('editor.messages.saveCanceledKept'));
        else showErrorToast(notify, error);
        break;
      }
      case 'failed': {
        const { error, withoutSound } = outcome;
        setExportJob(
          withoutSound
            ? {
                state: 'withoutSound',
                tempFilePath: withoutSound.tempFilePath,
                retrySound: () => retrySound(run, withoutSound),
                ...{ error, progress },
              }
            : { state: 'failed', error, progress },
        );
        showErrorToast(
          notify,
          outcome.phase === 'exception'
            ? say('editor.messages.exportFailedBecause', { error })
            : error,
        );
        break;
      }
      default:
        assertNever(outcome);
    }
  }

  /** A dismissed dialog leaves the window to whoever dismissed it. */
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
          error:
            outcome.state === 'unsaved' && outcome.isCanceled ? 'Save canceled' : outcome.error,
          ...details,
        };
    await writeSmokeExportReport(smoke.outputPath, smokeReport);
    if (outcome.state !== 'unsaved' || !outcome.isCanceled) context.endSmokeRun(isSaved);
  }

  /** Stops the preview for the time of an export; returns the way to let it go on. */
  function holdPreview(): () => void {
    const { isPlaying } = ui.getState();
    const { videoPath } = project.getState();
    const preview = parts.videoPlaybackRef.current;
    const seconds = preview?.video?.currentTime ?? 0;
    if (isPlaying) preview?.pause();
    return () => {
      if (project.getState().videoPath !== videoPath) return;
      if (isPlaying) preview?.play().catch(() => {});
      else if (preview?.video) preview.video.currentTime = seconds;
    };
  }

  return {
    tellSaved,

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
      const run = startRun(request);
      const sampler = createSmokeProgressSampler(run.startedAtMs);
      const releasePreview = holdPreview();
      const showProgress = (progress: ExportProgress) => {
        if (run.isStale()) return;
        if (smoke.enabled) sampler.record(progress);
        run.report(progress);
      };
      const outcome = await finishRun(run, async () => {
        run.prepared = await prepareExport(context, videoPath, request, showProgress);
        return run.isStale() ? null : run.prepared.exporter.export();
      });

      if (run.isStale() || !outcome) {
        // A newer run holds the preview for itself.
        if (latestRun === run) releasePreview();
        return;
      }
      report(outcome, run);
      releasePreview();
      if (smoke.enabled) await endSmokeRun(outcome, run, request.format, sampler.samples);
    },
  };
}
