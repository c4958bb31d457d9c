import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import { isDeepEqual } from '../document/isDeepEqual';
import type { Timeline } from './createTimeline';
import type { TimelineItem } from './items/timelineItems';
import { type BlockEdge, resolveResizeSpan } from './placement/resizeBlock';
import { resolveDragSpan } from './placement/resolveDragSpan';

export type BlockPart = BlockEdge | 'whole';

function findMovedSpan({ document }: Pick<Timeline, 'document'>, item: TimelineItem, byMs: number) {
  const moveBy = (ms: number) =>
    resolveDragSpan(item, item.span.start + ms, item.rowId, document.readRoom())?.span;
  const span = moveBy(byMs);
  const isStuck = item.variant === 'clip' && isDeepEqual(span, item.span);
  if (!isStuck) return span;
  // The clip touches another one. Moved by half of its length, it changes places with that one.
  return moveBy(Math.sign(byMs) * Math.ceil((item.span.end - item.span.start) / 2));
}

/** Moves a block or one of its edges as dragging would; null where it can't go on. */
export function nudgeBlock(
  { document, blocks }: Pick<Timeline, 'document' | 'blocks'>,
  item: TimelineItem,
  part: BlockPart,
  byMs: number,
): TimelineSpan | null {
  const span =
    part === 'whole'
      ? findMovedSpan({ document }, item, byMs)
      : resolveResizeSpan(item, part, item.span[part] + byMs, {
          ...document.readRoom(),
          ...document.readMaterial(item.id),
        });
  if (!span || isDeepEqual(span, item.span)) return null;
  blocks[item.variant].changeSpan(item.id, span, item.rowId);
  return span;
}
