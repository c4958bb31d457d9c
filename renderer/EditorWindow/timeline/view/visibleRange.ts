import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { clamp } from '../../../project/clamp';

/** What the timeline shows of the edit, and how wide. Times are timeline milliseconds. */
export interface VisibleRange extends TimelineSpan {
  totalMs: number;
  widthPx: number;
}

const SHORTEST_RANGE_MS = 300;

export function showEverything(totalMs: number): TimelineSpan {
  return { start: 0, end: totalMs > 0 ? totalMs : 1000 };
}

export function toPixels({ start, end, widthPx }: VisibleRange, ms: number): number {
  return ((ms - start) * widthPx) / (end - start);
}

/** The time at a pixel of the surface, also before the start and beyond the end. */
export function toMs({ start, end, widthPx }: VisibleRange, px: number): number {
  return start + (px * (end - start)) / Math.max(1, widthPx);
}

/** Keeps the length where it can. */
export function clampRange({ start, end }: TimelineSpan, totalMs: number): TimelineSpan {
  const length = clamp(end - start, Math.min(SHORTEST_RANGE_MS, totalMs), totalMs);
  const clampedStart = clamp(start, 0, totalMs - length);
  return { start: clampedStart, end: clampedStart + length };
}

export function panRange(view: VisibleRange, px: number): TimelineSpan {
  const { start, end, widthPx, totalMs } = view;
  if (!(totalMs > 0 && widthPx > 0)) return { start, end };
  const byMs = (px * (end - start)) / widthPx;
  return clampRange({ start: start + byMs, end: end + byMs }, totalMs);
}

/** What is under the pointer stays there. A factor above 1 shows more. */
export function zoomRange(view: VisibleRange, pointerPx: number, factor: number): TimelineSpan {
  const { start, end, totalMs } = view;
  if (!(totalMs > 0)) return { start, end };
  const fixed = clamp(toMs(view, pointerPx), 0, totalMs);
  const length = clamp((end - start) * factor, Math.min(SHORTEST_RANGE_MS, totalMs), totalMs);
  const share = (fixed - start) / (end - start);
  const newStart = fixed - share * length;
  return clampRange({ start: newStart, end: newStart + length }, totalMs);
}

type WheelMeaning =
  | { type: 'zoom'; factor: number }
  | { type: 'pan'; px: number }
  /** The rows are scrolled. */
  | { type: 'scroll' };

const PIXELS_PER_UNIT: Readonly<Record<number, number>> = { 0: 1, 1: 16, 2: 240 };

/** The most that one turn of the wheel zooms; pinching on a touchpad comes in small steps. */
const MOST_ZOOM_PX = 25;

export function readWheel(
  event: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode' | 'ctrlKey' | 'metaKey' | 'shiftKey'>,
  canScrollRows: boolean,
): WheelMeaning {
  const unit = PIXELS_PER_UNIT[event.deltaMode] ?? 1;
  const [x, y] = [event.deltaX * unit, event.deltaY * unit];
  const hasCommandKey = event.ctrlKey || event.metaKey;
  if (hasCommandKey && !event.shiftKey) {
    return { type: 'zoom', factor: Math.exp(clamp(y, -MOST_ZOOM_PX, MOST_ZOOM_PX) / 100) };
  }
  const px = x || (event.shiftKey || !canScrollRows ? y : 0);
  if (px === 0) return { type: 'scroll' };
  return { type: 'pan', px: hasCommandKey ? 2 * px : px };
}
