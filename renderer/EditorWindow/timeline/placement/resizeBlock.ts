import { MIN_ITEM_MS, type TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { clamp } from '../../../project/clamp';
import type { ClipItem, TimelineItem } from '../items/timelineItems';
import { findObstacles, overlapsAny, type PlacementRoom } from './resolveDragSpan';

export type BlockEdge = 'start' | 'end';

/** How much there is of what a block plays; 0 while it isn't known. */
export interface Material {
  sourceDurationMs: number;
  /** As much of the timeline as the file of a sound fills. */
  soundLengthMs: number;
}

/** How far a clip can be drawn out on both sides before the recording is used up. */
function findFootage(
  { span, sourceSpan, speed }: ClipItem,
  sourceDurationMs: number,
): TimelineSpan {
  const before = sourceSpan.start / speed;
  const after = Math.max(0, (sourceDurationMs - sourceSpan.end) / speed);
  return {
    start: Math.ceil(span.start - before),
    end: sourceDurationMs > 0 ? Math.floor(span.end + after) : Number.POSITIVE_INFINITY,
  };
}

/** How far the edges of a block can be drawn out. A clip takes the end of the timeline with it. */
export function findReach(
  item: TimelineItem,
  { items, totalMs, sourceDurationMs, soundLengthMs }: PlacementRoom & Material,
): TimelineSpan {
  const { start, end } = item.span;
  const knowsFootage = item.variant === 'clip' && sourceDurationMs > 0;
  const limits = [
    { start: 0, end: totalMs > 0 && !knowsFootage ? totalMs : Number.POSITIVE_INFINITY },
  ];
  if (item.variant === 'clip') limits.push(findFootage(item, sourceDurationMs));
  if (item.variant === 'audio' && soundLengthMs > 0) {
    limits.push({ start: end - soundLengthMs, end: start + soundLengthMs });
  }
  // A caption isn't stopped by its neighbours: it may not be dropped on them.
  if (item.variant !== 'caption') {
    const obstacles = findObstacles(item, item.rowId, items);
    limits.push({
      start: obstacles.findLast(({ span }) => span.end <= start)?.span.end ?? 0,
      end: obstacles.find(({ span }) => span.start >= end)?.span.start ?? Number.POSITIVE_INFINITY,
    });
  }
  return {
    start: Math.max(...limits.map((limit) => limit.start)),
    end: Math.min(...limits.map((limit) => limit.end)),
  };
}

/**
 * The span of a block one edge of which was dragged to a time. The other edge always stays. Null
 * when there is no room for it.
 */
export function resolveResizeSpan(
  item: TimelineItem,
  edge: BlockEdge,
  timeMs: number,
  room: PlacementRoom & Material,
): TimelineSpan | null {
  const { start, end } = item.span;
  const { start: earliest, end: latest } = findReach(item, room);
  const { totalMs, items } = room;
  const shortest = totalMs > 0 ? Math.min(MIN_ITEM_MS, totalMs) : MIN_ITEM_MS;
  const hasRoom = edge === 'start' ? end - shortest >= earliest : start + shortest <= latest;
  if (!hasRoom) return null;
  const span =
    edge === 'start'
      ? { start: clamp(timeMs, earliest, end - shortest), end }
      : { start, end: clamp(timeMs, start + shortest, latest) };
  return overlapsAny(span, findObstacles(item, item.rowId, items)) ? null : span;
}
