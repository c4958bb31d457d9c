import { findBridge } from '../../../bridge/page';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import type { EditorStores } from '../document/editorStores';
import { rememberLatest, type TimelineProjection } from '../document/timelineProjection';
import { prepareCursorTelemetry } from './cursorInteractions';
import { createClickHider } from './hideCutClicks';
import { loopCursorOfFilm } from './loopCursor';

/** Computed when read, and again only after the telemetry or what it depends on has changed. */
export interface CursorTelemetryViews {
  /** Cleaned, with the cursor's shapes filled in. */
  readonly normalizedCursorTelemetry: readonly CursorTelemetrySample[];
  /** What is drawn: without the clicks that were cut out, and played in a loop if that is wanted. */
  readonly effectiveCursorTelemetry: readonly CursorTelemetrySample[];
}

export function createCursorTelemetryViews(
  { timeline, ui, appearance }: Pick<EditorStores, 'timeline' | 'ui' | 'appearance'>,
  projection: Pick<TimelineProjection, 'film'>,
): CursorTelemetryViews {
  const normalize = rememberLatest(
    (samples: readonly CursorTelemetrySample[], durationSeconds: number) => {
      const durationMs = Math.round(durationSeconds * 1000);
      // Nothing is cut off while the length isn't known yet.
      return prepareCursorTelemetry(samples, durationMs > 0 ? durationMs : Number.MAX_SAFE_INTEGER);
    },
  );
  const hideCutClicks = createClickHider();
  const loop = rememberLatest(loopCursorOfFilm);
  return {
    get normalizedCursorTelemetry() {
      return normalize(timeline.getState().cursorTelemetry, ui.getState().duration);
    },
    get effectiveCursorTelemetry() {
      const samples = hideCutClicks(this.normalizedCursorTelemetry, projection.film);
      if (!appearance.getState().loopCursor || samples.length < 2) return samples;
      return loop(samples, projection.film);
    },
  };
}

const RETRY_MS = 350;
const MOST_RETRIES = 12;

/**
 * Loads the telemetry of the open source. That of a fresh recording may still be on its way, so it
 * is asked for again while its zooms wait for it. Returns the way to stop.
 */
export function loadCursorTelemetry({
  timeline,
  project,
  automaticEdits,
}: Pick<EditorStores, 'timeline' | 'project' | 'automaticEdits'>): () => void {
  let load = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const isAwaited = (videoPath: string) => {
    const { pendingFreshRecordingAutoZoomPathRef, autoSuggestedVideoPathRef } = automaticEdits;
    return (
      pendingFreshRecordingAutoZoomPathRef.current === videoPath &&
      autoSuggestedVideoPathRef.current !== videoPath
    );
  };

  const request = async (videoPath: string, sourcePath: string, retries: number) => {
    const current = load;
    const reply = await findBridge()
      .getCursorTelemetry?.(sourcePath)
      .catch(() => undefined);
    if (current !== load) return;
    const samples = reply?.success ? reply.samples : [];
    timeline.setState({ cursorTelemetry: samples, cursorTelemetrySourcePath: sourcePath });
    if (samples.length === 0 && retries < MOST_RETRIES && isAwaited(videoPath)) {
      timer = setTimeout(() => void request(videoPath, sourcePath, retries + 1), RETRY_MS);
    }
  };

  const start = () => {
    load++;
    clearTimeout(timer);
    timeline.setState({ cursorTelemetry: [], cursorTelemetrySourcePath: null });
    const { videoPath, videoSourcePath } = project.getState();
    if (videoPath && videoSourcePath) {
      // The editor is drawn first: it waits for settings then, which would come behind hours of samples.
      timer = setTimeout(() => void request(videoPath, videoSourcePath, 0));
    }
  };

  start();
  const stopWatching = project.subscribe((now, before) => {
    if (now.videoPath !== before.videoPath || now.videoSourcePath !== before.videoSourcePath) {
      start();
    }
  });
  return () => {
    stopWatching();
    clearTimeout(timer);
    load++;
  };
}
