import { createStore, type StoreApi } from 'zustand/vanilla';
import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { clampRange, showEverything, type VisibleRange } from './visibleRange';

/**
 * Zoom and place are the user's, also when the length changes. By itself the view only moves to what was just
 * done or played, and only when nothing of that would be seen.
 */
export interface TimelineView extends StoreApi<VisibleRange> {
  show(range: TimelineSpan): void;
  /** Of a long block, a part is enough. */
  isSeen(span: TimelineSpan): boolean;
  /**
   * Turns the view over to a time or a block that is out of sight, and shows also what comes next: for
   * whoever goes back, that is what lies before it.
   */
  reveal(span: TimelineSpan, isBack?: boolean): void;
  /** The timeline has become longer or shorter. Who saw everything goes on seeing everything. */
  setTotalMs(totalMs: number): void;
  /** Lets the view go beyond the end while something is drawn out there, until the length is set. */
  reachTo(timeMs: number): void;
  setWidth(widthPx: number): void;
}

/** After a turn there is this much beside what was out of sight. */
const MARGIN = 0.05;
/** So much of the view shows enough of a long block, whose edge the user may be placing. */
const ENOUGH = 0.1;

export function createTimelineView(): TimelineView {
  const store = createStore<VisibleRange>(() => ({ totalMs: 0, widthPx: 0, ...showEverything(0) }));
  /** Without what was reached beyond it. */
  let lengthMs = 0;
  const isSeen = ({ start, end }: TimelineSpan) => {
    const shown = store.getState();
    const seenMs = Math.min(end, shown.end) - Math.max(start, shown.start);
    return seenMs >= Math.min((end - start) / 2, ENOUGH * (shown.end - shown.start));
  };
  return {
    ...store,
    isSeen,
    show({ start, end }) {
      const shown = store.getState();
      if (start !== shown.start || end !== shown.end) store.setState({ start, end });
    },
    reveal({ start, end }, isBack = false) {
      if (isSeen({ start, end })) return;
      const shown = store.getState();
      const length = shown.end - shown.start;
      const isAtEnd = isBack && end - start < length / 2;
      const from = isAtEnd ? end - (1 - MARGIN) * length : start - MARGIN * length;
      store.setState(clampRange({ start: from, end: from + length }, shown.totalMs));
    },
    setTotalMs(totalMs) {
      const shown = store.getState();
      // Each change draws all blocks anew.
      if (totalMs === lengthMs && totalMs === shown.totalMs) return;
      const isWhole = shown.end - shown.start >= lengthMs;
      const range = isWhole ? showEverything(totalMs) : clampRange(shown, totalMs);
      store.setState({ totalMs, ...range });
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
