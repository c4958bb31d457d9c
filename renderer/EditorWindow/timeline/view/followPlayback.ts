import type { EditorStores } from '../../document/editorStores';
import type { TimelineView } from './createTimelineView';
import { panRange, toPixels } from './visibleRange';

/** After a turn the playhead stands this far into what is shown. */
const MARGIN = 0.05;

/**
 * Turns the view over when playback leaves it, but not for a user who looks at another part. Returns
 * the way to stop.
 */
export function followPlayback(
  ui: EditorStores['ui'],
  view: TimelineView,
  getPlayheadMs: () => number,
): () => void {
  let latestMs = getPlayheadMs();
  return ui.subscribe((now, before) => {
    if (now.currentTime === before.currentTime) return;
    const shown = view.getState();
    const isShown = (timeMs: number) => shown.start <= timeMs && timeMs <= shown.end;
    const playheadMs = getPlayheadMs();
    if (now.isPlaying && isShown(latestMs) && !isShown(playheadMs)) {
      view.show(panRange(shown, toPixels(shown, playheadMs) - MARGIN * shown.widthPx));
    }
    latestMs = playheadMs;
  });
}
