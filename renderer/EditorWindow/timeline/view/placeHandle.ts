import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { LEAST_WIDTH_PX } from './placeSpan';
import { toPixels, type VisibleRange } from './visibleRange';

/** Where the end of a block can be taken. */
export interface HandlePlace {
  widthPx: number;
  /** Next to the block, not within it. */
  isBeside: boolean;
}

const WIDEST_PX = 14;
const WIDEST_BESIDE_PX = 9;
/** What is narrower can't be hit. */
const NARROWEST_PX = 4;
/** A narrower block is moved by all of its width: there is hardly a middle between two handles. */
const LEAST_BLOCK_PX = 24;

/**
 * Null where there is no room for a handle. `findSpace` tells how many pixels beside the block are free
 * for one.
 */
export function placeHandle(
  { widthPx, visiblePx }: { widthPx: number; visiblePx: number },
  findSpace: () => number,
): HandlePlace | null {
  if (widthPx >= LEAST_BLOCK_PX) {
    return { widthPx: Math.min(WIDEST_PX, visiblePx / 4), isBeside: false };
  }
  const spacePx = findSpace();
  if (spacePx < NARROWEST_PX) return null;
  return { widthPx: Math.min(WIDEST_BESIDE_PX, spacePx), isBeside: true };
}

/** The pixels between an end of a block and the next one on its row. What lies under the block is no neighbour. */
export function findSpaceBeside<Item extends { span: TimelineSpan }>(
  view: VisibleRange,
  row: readonly Item[],
  { span: own }: Item,
  edge: 'start' | 'end',
): number {
  const drawnEnd = ({ start, end }: TimelineSpan) =>
    Math.max(toPixels(view, start) + LEAST_WIDTH_PX, toPixels(view, end));
  const neighbours =
    edge === 'start'
      ? row.filter(({ span }) => span.end <= own.start).map(({ span }) => [span, own] as const)
      : row.filter(({ span }) => span.start >= own.end).map(({ span }) => [own, span] as const);
  const spaces = neighbours.map(([left, right]) => toPixels(view, right.start) - drawnEnd(left));
  return Math.min(Number.POSITIVE_INFINITY, ...spaces);
}
