/*
 * Draws a list of items, with runs of narrow ones merged into a single plain bar. gatherCrowds
 * decides from the visible range and the selection what is merged: an entry with a "first" key
 * becomes a Crowd, and the others go through the caller's children function. Scrolling or zooming
 * changes the range and so gathers them anew.
 */
import { Fragment, type ReactNode } from 'react';
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import type { TimelineItem } from './items/timelineItems';
import { useLiveBlock, useVisibleRange } from './timelineContext';
import { gatherCrowds } from './view/gatherCrowds';
import { placeSpan } from './view/placeSpan';

/** Where blocks are too narrow to be told apart, one stands for all: there may be thousands. */
function Crowd({ first, last }: { first: TimelineItem; last: TimelineItem }) {
  const view = useVisibleRange();
  // Each end prefers the span of the running edit, so the bar follows a block that is dragged.
  const start = (useLiveBlock(first.id)?.span ?? first.span).start;
  const end = (useLiveBlock(last.id)?.span ?? last.span).end;
  // An edit can carry the first block past the last: a start of 900 and an end of 400 become 400
  // to 900, so the span never runs backwards.
  const span: TimelineSpan = { start: Math.min(start, end), end: Math.max(start, end) };
  const place = placeSpan(view, span);
  if (!place) return null;
  return (
    <div
      data-crowd
      className="pointer-events-none absolute inset-y-[7.5%] rounded-control border border-(--kind)/60 bg-(--kind)/40"
      style={{ left: place.left, width: place.width }}
    />
  );
}

export function BlockList<Item extends TimelineItem>({
  items,
  isSelected,
  className,
  children,
}: {
  items: readonly Item[];
  isSelected(item: Item): boolean;
  /** Sets the colour of the crowds. */
  className: string;
  children(item: Item): ReactNode;
}) {
  const view = useVisibleRange();
  return (
    <div className={`contents ${className}`}>
      {gatherCrowds(view, items, isSelected).map((block) =>
        'first' in block ? (
          <Crowd key={`crowd-${block.first.id}`} {...block} />
        ) : (
          <Fragment key={block.id}>{children(block)}</Fragment>
        ),
      )}
    </div>
  );
}
