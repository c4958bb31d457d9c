import { createStore, type StoreApi } from 'zustand/vanilla';
import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { clampRange, showEverything, type VisibleRange } from './visibleRange';

export interface TimelineView extends StoreApi<VisibleRange> {
  show(range: TimelineSpan): void;
  /** A timeline that has become longer or shorter is shown whole again. */
  setTotalMs(totalMs: number): void;
  /** Lets the view go beyond the end while something is drawn out there, until the length is set. */
  reachTo(timeMs: number): void;
  setWidth(widthPx: number): void;
}

export function createTimelineView(): TimelineView {
  const store = createStore<VisibleRange>(() => ({ totalMs: 0, widthPx: 0, ...showEverything(0) }));
  let lengthMs = 0;
  return {
    ...store,
    show({ start, end }) {
      const shown = store.getState();
      if (start !== shown.start || end !== shown.end) store.setState({ start, end });
    },
    setTotalMs(totalMs) {
      const shown = store.getState();
      if (totalMs !== lengthMs) store.setState({ totalMs, ...showEverything(totalMs) });
      else if (totalMs !== shown.totalMs)
        store.setState({ totalMs, ...clampRange(shown, totalMs) });
      lengthMs = totalMs;
    },
    reachTo(timeMs) {
      const { totalMs } = store.getState();
      if (Number.isFinite(timeMs) && timeMs > totalMs) store.setState({ totalMs: timeMs });
    },
    setWidth(widthPx) {
      if (widthPx !== store.getState().widthPx) store.setState({ widthPx });
    },
  };
}
