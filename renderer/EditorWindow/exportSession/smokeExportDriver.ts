/*
 * Watches four stores and looks at their state again after each change, until the recording can be
 * exported. Waiting ends in one of four ways: the export starts, the project reports an error, the
 * time runs out, or the caller stops it. An error or a timeout writes a report and ends the run as
 * failed; once the export has started, `handleExport` is in charge of the ending.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { ExportRequest } from '../../export/types';
import type { EditorStores } from '../document/editorStores';
import type { AudioSidecars } from '../sound/audioSidecars';
import type { SmokeExportConfig } from './smokeExportConfig';
import { type SmokeReadyState, writeSmokeExportReport } from './smokeExportReport';

/**
 * Limits the waiting only: `stop` clears the timer before the export begins, so a long export
 * isn't cut off.
 */
const READY_LIMIT_MS = 30_000;

/**
 * Exports once, as soon as the edit is there, and ends the program. Returns the way to stop waiting
 * for it.
 */
export function driveSmokeExport({
  smoke,
  stores: { project, ui, timeline },
  sidecars,
  handleExport,
  endSmokeRun,
}: {
  smoke: SmokeExportConfig;
  stores: Pick<EditorStores, 'project' | 'ui' | 'timeline'>;
  sidecars: StoreApi<AudioSidecars>;
  /** Reports and ends by itself. */
  handleExport(request: ExportRequest): Promise<void>;
  endSmokeRun(isSuccess: boolean): void;
}): () => void {
  if (!smoke.enabled) return () => {};
  // Also true after giving up or being stopped from outside, so that no later check can start an
  // export.
  let isStarted = false;

  const readState = (): SmokeReadyState => ({
    cursorTelemetrySourcePath: timeline.getState().cursorTelemetrySourcePath,
    duration: ui.getState().duration,
    hasVideoPath: Boolean(project.getState().videoPath),
    isPreviewReady: ui.getState().isPreviewReady,
    loading: project.getState().loading,
    projectPath: smoke.projectPath,
    videoSourcePath: project.getState().videoSourcePath,
  });
  /** The cursor and the separate sound files belong to the recording, so they have to be there. */
  const isReady = (state: SmokeReadyState) =>
    state.hasVideoPath &&
    !state.loading &&
    state.isPreviewReady &&
    state.duration > 0 &&
    (state.videoSourcePath === null ||
      (state.cursorTelemetrySourcePath === state.videoSourcePath &&
        sidecars.getState().sourcePath !== null));

  // Uses `limit` and `subscriptions`, which are declared further down, so it must not run before
  // both have their values. It doesn't cancel an export that has already begun.
  const stop = () => {
    isStarted = true;
    clearTimeout(limit);
    for (const stopWatching of subscriptions) stopWatching();
  };
  // Stops first, so that no export can start while the report is being written, and ends the run
  // only after that writing has settled.
  const giveUp = async (phase: 'ready' | 'load', error: string) => {
    stop();
    await writeSmokeExportReport(smoke.outputPath, {
      success: false,
      phase,
      error,
      readyState: readState(),
    });
    endSmokeRun(false);
  };
  const check = () => {
    if (isStarted) return;
    // Looked at before readiness, so a project with an error isn't exported even if everything
    // else is there.
    const { error } = project.getState();
    if (error !== null) {
      void giveUp('load', error);
    } else if (isReady(readState())) {
      stop();
      void handleExport({
        format: 'mp4',
        quality: 'good',
        encodingMode: smoke.encodingMode ?? 'balanced',
      });
    }
  };

  const limit = setTimeout(
    () => void giveUp('ready', `Smoke export did not become ready within ${READY_LIMIT_MS}ms.`),
    READY_LIMIT_MS,
  );
  const subscriptions = [project, ui, timeline, sidecars].map((store) => store.subscribe(check));
  // A subscription tells only of later changes; without this call, a project that is ready already
  // would wait for the next change or the time limit.
  check();
  return stop;
}
