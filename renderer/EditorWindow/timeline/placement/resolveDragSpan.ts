import { MIN_ITEM_MS, type TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { REGION_KINDS } from '../../../project/regionKinds';
import type { TimelineItem, TimelineItems } from '../items/timelineItems';
import { clampItemSpan, spansOverlap } from './spans';

export interface PlacementRoom {
  items: TimelineItems;
  totalMs: number;
}

/** The blocks that one may not overlap on a row, in order. */
export function findObstacles(
  item: TimelineItem,
  rowId: string,
  items: TimelineItems,
): TimelineItem[] {
  const { blocks, mayOverlap } = REGION_KINDS[item.variant];
  const peers: readonly TimelineItem[] = mayOverlap === 'yes' ? [] : items[blocks];
  return peers
    .filter((other) => other.id !== item.id && other.rowId === rowId)
    .sort((a, b) => a.span.start - b.span.start);
}

export const overlapsAny = (span: TimelineSpan, obstacles: readonly TimelineItem[]) =>
  obstacles.some((other) => spansOverlap(span, other.span));

/** A block may be dropped on the rows of its own kind. */
export const listTargetRowIds = (item: TimelineItem, items: TimelineItems): string[] =>
  items[REGION_KINDS[item.variant].blocks].map(({ rowId }) => rowId);

/** The first place behind a block where the length fits. */
function findGapAfter(obstacles: readonly TimelineItem[], index: number, length: number) {
  let start = obstacles[index]!.span.end;
  for (const { span } of obstacles.slice(index + 1)) {
    if (start + length <= span.start) break;
    start = span.end;
  }
  return start;
}

function findGapBefore(obstacles: readonly TimelineItem[], index: number, length: number) {
  let end = obstacles[index]!.span.start;
  for (const { span } of obstacles.slice(0, index).reverse()) {
    if (end - length >= span.end) break;
    end = span.start;
  }
  return end - length;
}

/** A clip whose middle has reached a neighbour changes places with it. */
function findReorderStart(
  { span: stored }: TimelineItem,
  wanted: TimelineSpan,
  obstacles: readonly TimelineItem[],
): number | null {
  const length = wanted.end - wanted.start;
  const middle = wanted.start + length / 2;
  if (wanted.start > stored.start) {
    const crossed = obstacles.findIndex(
      ({ span }) => span.start >= stored.end && spansOverlap(wanted, span) && middle >= span.start,
    );
    return crossed < 0 ? null : findGapAfter(obstacles, crossed, length);
  }
  const crossed = obstacles.findLastIndex(
    ({ span }) => span.end <= stored.start && spansOverlap(wanted, span) && middle <= span.end,
  );
  const start = crossed < 0 ? -1 : findGapBefore(obstacles, crossed, length);
  return start < 0 ? null : start;
}

/** Limits the move to the room between the neighbours that the block had when it was lifted. */
function stopAtNeighbours(
  { span: stored }: TimelineItem,
  wanted: TimelineSpan,
  obstacles: readonly TimelineItem[],
): number {
  const left = obstacles.findLast(({ span }) => span.end <= stored.start);
  const right = obstacles.find(({ span }) => span.start >= stored.end);
  const latest = right ? right.span.start - (wanted.end - wanted.start) : wanted.start;
  return Math.max(left?.span.end ?? 0, Math.min(wanted.start, latest));
}

/**
 * Where a dragged block comes to lie when it is dropped with its start at a time, over a row; null
 * when there is no room for it.
 */
export function resolveDragSpan(
  item: TimelineItem,
  wantedStart: number,
  rowId: string,
  { items, totalMs }: PlacementRoom,
): { span: TimelineSpan; rowId: string } | null {
  const length = item.span.end - item.span.start;
  /** Clips may go beyond the end: the timeline grows with them. */
  const place = (start: number) => {
    const end = start + length;
    const reach = item.variant === 'clip' ? Math.max(totalMs, Math.ceil(end)) : totalMs;
    const placed = clampItemSpan({ start, end }, reach);
    // A fast clip may be shorter than what a drag would leave, and must not show other footage for it.
    return length < MIN_ITEM_MS ? { start: placed.start, end: placed.start + length } : placed;
  };
  const obstacles = findObstacles(item, rowId, items);
  const wanted = place(wantedStart);
  if (!overlapsAny(wanted, obstacles)) return { span: wanted, rowId };
  if (item.variant === 'caption') return null;
  const start =
    (item.variant === 'clip' ? findReorderStart(item, wanted, obstacles) : null) ??
    stopAtNeighbours(item, wanted, obstacles);
  const span = place(start);
  return overlapsAny(span, obstacles) ? null : { span, rowId };
}
