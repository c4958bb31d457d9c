import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { clamp } from '../../../project/clamp';
import type { ClipItem, TimelineItem } from '../items/timelineItems';
import { findObstacles, overlapsAny, type PlacementRoom } from './dragBlock';
import { MIN_ITEM_MS } from './spans';

export type BlockEdge = 'start' | 'end';

/** How far a clip can be drawn out on both sides before the recording is used up. */
function findMaterial(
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

/**
 * The span of a block one edge of which was dragged to a time. The other edge always stays. Null
 * when there is no room for it.
 */
export function resolveResizeSpan(
  item: TimelineItem,
  edge: BlockEdge,
  timeMs: number,
  { items, totalMs, sourceDurationMs }: PlacementRoom & { sourceDurationMs: number },
): TimelineSpan | null {
  const { start, end } = item.span;
  const obstacles = findObstacles(item, item.rowId, items);
  const limits = [{ start: 0, end: totalMs > 0 ? totalMs : Number.POSITIVE_INFINITY }];
  if (item.variant === 'clip') limits.push(findMaterial(item, sourceDurationMs));
  // A caption isn't stopped by its neighbours: it may not be dropped on them.
  if (item.variant !== 'caption') {
    limits.push({
      start: obstacles.findLast(({ span }) => span.end <= start)?.span.end ?? 0,
      end: obstacles.find(({ span }) => span.start >= end)?.span.start ?? Number.POSITIVE_INFINITY,
    });
  }
  const earliest = Math.max(...limits.map((limit) => limit.start));
  const latest = Math.min(...limits.map((limit) => limit.end));
  const shortest = totalMs > 0 ? Math.min(MIN_ITEM_MS, totalMs) : MIN_ITEM_MS;
  const hasRoom = edge === 'start' ? end - shortest >= earliest : start + shortest <= latest;
  if (!hasRoom) return null;
  const span =
    edge === 'start'
      ? { start: clamp(timeMs, earliest, end - shortest), end }
      : { start, end: clamp(timeMs, start + shortest, latest) };
  return overlapsAny(span, obstacles) ? null : span;
}
