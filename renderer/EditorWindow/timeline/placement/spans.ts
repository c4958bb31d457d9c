import { MIN_ITEM_MS, type TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { clamp } from '../../../project/clamp';

/** Touching spans don't overlap. */
export function spansOverlap(a: TimelineSpan, b: TimelineSpan): boolean {
  return a.end > b.start && a.start < b.end;
}

/** Moves a span into the timeline, and shortens it only when it is longer than that. */
export function clampItemSpan(span: TimelineSpan, totalMs: number): TimelineSpan {
  const wantedStart = Number.isFinite(span.start) ? span.start : 0;
  const wantedLength = Math.max(MIN_ITEM_MS, span.end - span.start || 0);
  const length = totalMs > 0 ? Math.min(wantedLength, totalMs) : wantedLength;
  const latestStart = totalMs > 0 ? totalMs - length : Number.POSITIVE_INFINITY;
  const start = clamp(wantedStart, 0, latestStart);
  return { start, end: start + length };
}

/** Cuts a stored span off at the end of the timeline. */
export function clampRegionSpan(span: TimelineSpan, totalMs: number): TimelineSpan {
  const shortest = Math.min(MIN_ITEM_MS, totalMs);
  const start = clamp(span.start, 0, totalMs - shortest);
  return { start, end: clamp(span.end, start + shortest, totalMs) };
}
