import { createStore, type StoreApi } from 'zustand/vanilla';
import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { showEverything, type VisibleRange } from './visibleRange';

export interface TimelineView extends StoreApi<VisibleRange> {
  show(range: TimelineSpan): void;
  /** A timeline that has become longer or shorter is shown whole again. */
  setTotalMs(totalMs: number): void;
  setWidth(widthPx: number): void;
}

export function createTimelineView(): TimelineView {
  const store = createStore<VisibleRange>(() => ({ totalMs: 0, widthPx: 0, ...showEverything(0) }));
  return {
    ...store,
    show({ start, end }) {
      const shown = store.getState();
      if (start !== shown.start || end !== shown.end) store.setState({ start, end });
    },
    setTotalMs(totalMs) {
      if (totalMs !== store.getState().totalMs) {
        store.setState({ totalMs, ...showEverything(totalMs) });
      }
    },
    setWidth(widthPx) {
      if (widthPx !== store.getState().widthPx) store.setState({ widthPx });
    },
  };
}
