import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import type { VisibleRange } from './visibleRange';

/** Blocks and the gaps between them that are narrower can't be seen, nor hit with a pointer. */
const NARROW_PX = 5;
const NARROW_GAP_PX = 3;
/** A few blocks cost nothing, and look better one by one. */
const FEWEST = 8;

interface CrowdOf<Item> {
  first: Item;
  last: Item;
}

/** Puts long runs of narrow neighbours together. */
export function gatherCrowds<Item extends { span: TimelineSpan }>(
  { start, end, widthPx }: VisibleRange,
  items: readonly Item[],
  isAlone: (item: Item) => boolean,
): readonly (Item | CrowdOf<Item>)[] {
  const pxPerMs = widthPx / (end - start);
  const isNarrow = ({ span }: Item) => (span.end - span.start) * pxPerMs < NARROW_PX;
  const blocks: (Item | CrowdOf<Item>)[] = [];
  let run: Item[] = [];
  const endRun = () => {
    if (run.length < FEWEST) blocks.push(...run);
    else blocks.push({ first: run[0]!, last: run.at(-1)! });
    run = [];
  };
  // The items come in the order in which they were made.
  for (const item of items.toSorted((a, b) => a.span.start - b.span.start)) {
    const last = run.at(-1);
    const isApart = last && (item.span.start - last.span.end) * pxPerMs > NARROW_GAP_PX;
    const isSingle = !isNarrow(item) || isAlone(item);
    if (isApart || isSingle) endRun();
    if (isSingle) blocks.push(item);
    else run.push(item);
  }
  endRun();
  return blocks;
}
