import type { EditorStores } from '../document/editorStores';
import { createSettledTask } from '../document/settledTask';
import type { CursorTelemetryViews } from './cursorTelemetry';

/** The telemetry of a recording arrives in pieces; this long after the last one it is complete. */
const SETTLING_MS = 500;

/** Portrait and square recordings show a phone or a crop, where zooming in hides too much. */
function isAutoZoomEligible(
  videoWidth: number | undefined,
  videoHeight: number | undefined,
  platform: string,
): boolean {
  const isKnown = [videoWidth, videoHeight].every(
    (side) => side !== undefined && Number.isFinite(side) && side > 0,
  );
  return platform === 'win32' || !isKnown || videoWidth! / videoHeight! >= 1.2;
}

/**
 * Lets the timeline suggest zooms once for a recording that was just made. Returns the way to stop.
 */
export function suggestZoomsForFreshRecording(
  {
    timeline,
    project,
    ui,
    automaticEdits,
    parts,
  }: Pick<EditorStores, 'timeline' | 'project' | 'ui' | 'automaticEdits' | 'parts'>,
  cursor: CursorTelemetryViews,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The number of samples that the running timer waits with. */
  let awaitedCount: number | null = null;

  const stopTimer = () => {
    clearTimeout(timer);
    timer = undefined;
    awaitedCount = null;
  };

  const isEligible = () => {
    const { appPlatform } = ui.getState();
    const video = parts.videoPlaybackRef.current?.video;
    return isAutoZoomEligible(video?.videoWidth, video?.videoHeight, appPlatform);
  };

  const isReady = () => {
    const { isPreviewReady, duration } = ui.getState();
    return (
      !project.getState().loading &&
      isPreviewReady &&
      duration > 0 &&
      timeline.getState().zoomRegions.length === 0 &&
      cursor.normalizedCursorTelemetry.length >= 2
    );
  };

  /** Suggests zooms once for each recording, also when nothing is found. */
  const suggest = (videoPath: string) => {
    stopTimer();
    const { pendingFreshRecordingAutoZoomPathRef, autoSuggestedVideoPathRef } = automaticEdits;
    pendingFreshRecordingAutoZoomPathRef.current = null;
    autoSuggestedVideoPathRef.current = videoPath;
    ui.getState().setAutoSuggestZoomsTrigger((count) => count + 1);
  };

  const update = () => {
    const { appPlatform, isPreviewReady } = ui.getState();
    const { pendingFreshRecordingAutoZoomPathRef } = automaticEdits;
    const { videoPath } = project.getState();
    if (!appPlatform) return;
    const isPending =
      videoPath !== null && pendingFreshRecordingAutoZoomPathRef.current === videoPath;
    if (isPending && isPreviewReady && !isEligible()) {
      pendingFreshRecordingAutoZoomPathRef.current = null;
      stopTimer();
      return;
    }
    if (!isPending || !isReady()) {
      stopTimer();
      return;
    }
    const count = timeline.getState().cursorTelemetry.length;
    if (count === awaitedCount) return;
    stopTimer();
    awaitedCount = count;
    timer = setTimeout(() => suggest(videoPath), SETTLING_MS);
  };

  const settled = createSettledTask(update);
  const stopWatching = [
    timeline.subscribe((now, before) => {
      if (
        now.zoomRegions !== before.zoomRegions ||
        now.cursorTelemetry !== before.cursorTelemetry
      ) {
        settled.schedule();
      }
    }),
    project.subscribe((now, before) => {
      if (now.videoPath !== before.videoPath || now.loading !== before.loading) settled.schedule();
    }),
    ui.subscribe((now, before) => {
      if (
        now.appPlatform !== before.appPlatform ||
        now.isPreviewReady !== before.isPreviewReady ||
        now.duration !== before.duration
      ) {
        settled.schedule();
      }
    }),
  ];
  return () => {
    for (const stop of stopWatching) stop();
    settled.cancel();
    stopTimer();
  };
}
