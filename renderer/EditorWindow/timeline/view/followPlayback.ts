import type { EditorStores } from '../../document/editorStores';
import type { TimelineView } from './createTimelineView';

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
      view.reveal({ start: playheadMs, end: playheadMs });
    }
    latestMs = playheadMs;
  });
}
