import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { toPixels, type VisibleRange } from './visibleRange';

/** Where a block is drawn, in pixels of the surface. */
export interface Place {
  left: number;
  width: number;
  /** How much of the width lies before the visible range, and after it. */
  hiddenLeft: number;
  hiddenRight: number;
  /**
   * What the width covers, in milliseconds from the block's start: less than the block when that
   * reaches far out of the range.
   */
  part: TimelineSpan;
}

/** Enough to hide a block's end. */
const OVERHANG_PX = 32;
export const LEAST_WIDTH_PX = 6;

/** Null outside the visible range. */
export function placeSpan(view: VisibleRange, span: TimelineSpan): Place | null {
  const left = toPixels(view, span.start);
  const right = Math.max(left + LEAST_WIDTH_PX, toPixels(view, span.end));
  if (right < -OVERHANG_PX || left > view.widthPx + OVERHANG_PX) return null;
  const shownLeft = Math.max(left, -OVERHANG_PX);
  const shownRight = Math.min(right, view.widthPx + OVERHANG_PX);
  // Rounded, so that a block that only moves keeps the same part.
  const toPart = (px: number) =>
    Math.round(((px - left) * (view.end - view.start) * 10) / view.widthPx) / 10;
  return {
    left: shownLeft,
    width: shownRight - shownLeft,
    hiddenLeft: Math.max(0, -shownLeft),
    hiddenRight: Math.max(0, shownRight - view.widthPx),
    part: { start: toPart(shownLeft), end: toPart(shownRight) },
  };
}
