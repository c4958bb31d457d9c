import type { PointerEvent as ReactPointerEvent } from 'react';
import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { pageZoom } from '../../../ui/pageZoom';
import { isDeepEqual } from '../../document/isDeepEqual';
import type { Timeline } from '../createTimeline';
import type { TimelineItem } from '../items/timelineItems';
import { type BlockEdge, findReach, resolveResizeSpan } from '../placement/resizeBlock';
import { listTargetRowIds, resolveDragSpan } from '../placement/resolveDragSpan';
import { followPointer, type TimelinePointer } from './followPointer';
import type { LiveBlock, LiveEdit } from './LiveEdit';
import { previewClipEdit } from './previewClipEdit';

/** A hand isn't steady: so little movement still is a click. */
export const CLICK_PX = 3;

interface Drop {
  span: TimelineSpan;
  rowId: string;
}

/** False once a key has changed or removed the block while it was held, such as those for undo. */
function isAsPressed({ document }: Timeline, { id, span }: TimelineItem): boolean {
  return Object.values(document.readItems()).some((items: readonly TimelineItem[]) =>
    items.some((item) => item.id === id && isDeepEqual(item.span, span)),
  );
}

/** Shows what a drag does until it is dropped, and commits that then. */
function followDrag(
  timeline: Timeline,
  item: TimelineItem,
  press: ReactPointerEvent,
  begin: (pressed: TimelinePointer) => (pointer: TimelinePointer) => {
    live: LiveEdit;
    /** Null where the block can't be. */
    drop: Drop | null;
  },
): void {
  followPointer(timeline, press, (pressed) => {
    const drag = begin(pressed);
    let isDragging = false;
    let drop: Drop | null = null;
    const letGo = () => {
      timeline.live.setState(null, true);
      timeline.view.setTotalMs(timeline.document.getTotalMs());
    };
    return {
      scrollsRows: item.variant === 'annotation' || item.variant === 'audio',
      move(pointer) {
        isDragging ||= pointer.distance >= CLICK_PX;
        if (!isDragging) return;
        const now = isAsPressed(timeline, item) ? drag(pointer) : null;
        drop = now?.drop ?? null;
        timeline.live.setState(now?.live ?? null, true);
      },
      end() {
        const isMoved = drop && !isDeepEqual(drop, { span: item.span, rowId: item.rowId });
        if (drop && isMoved && isAsPressed(timeline, item)) {
          timeline.blocks[item.variant].changeSpan(item.id, drop.span, drop.rowId);
        }
        letGo();
      },
      cancel: letGo,
    };
  });
}

/** What the other blocks do while a clip is held. */
function previewOthers({ document }: Timeline, item: TimelineItem, span?: TimelineSpan) {
  if (item.variant !== 'clip' || !span) return { blocks: [], returning: [] };
  return previewClipEdit(document.readLists(), item, span, document.readItems().captions);
}

interface Row {
  id: string;
  top: number;
  bottom: number;
}

function readRows(timeline: Timeline): Row[] {
  const rows = timeline.surface.current?.querySelectorAll<HTMLElement>('[data-row]') ?? [];
  return Array.from(rows, (row) => {
    const { top, bottom } = row.getBoundingClientRect();
    return { id: row.dataset.row!, top, bottom };
  });
}

/** Of the rows of the block's own kind the one nearest to the pointer; none once it has left the timeline. */
function findTargetRow(
  { surface, document }: Timeline,
  item: TimelineItem,
  rows: readonly Row[],
  clientY: number,
) {
  const area = surface.current?.parentElement?.getBoundingClientRect();
  if (!area || clientY < area.top || clientY >= area.bottom) return undefined;
  const own = listTargetRowIds(item, document.readItems());
  const distanceTo = ({ top, bottom }: Row) => Math.max(top - clientY, clientY - bottom);
  return rows.filter(({ id }) => own.includes(id)).sort((a, b) => distanceTo(a) - distanceTo(b))[0];
}

/** Moves a block along its row, or to another track of its kind. */
export function moveBlock(timeline: Timeline, item: TimelineItem, press: ReactPointerEvent): void {
  const { document } = timeline;
  followDrag(timeline, item, press, (pressed) => ({ px, timeMs, clientY }) => {
    const start = Math.max(0, item.span.start + timeMs - pressed.timeMs);
    const wanted = { start, end: start + item.span.end - item.span.start };
    const rows = readRows(timeline);
    const target = findTargetRow(timeline, item, rows, clientY);
    const drop = target ? resolveDragSpan(item, start, target.id, document.readRoom()) : null;

    // A clip may jump over others, so it floats; everything else stops against its neighbours.
    const isFloating = item.variant === 'clip';
    const topOf = (rowId?: string) => rows.find(({ id }) => id === rowId)?.top ?? 0;
    const held: LiveBlock = {
      span: drop && !isFloating ? drop.span : wanted,
      look: drop ? 'held' : 'refused',
      shiftPx: drop ? (topOf(drop.rowId) - topOf(item.rowId)) / pageZoom() : 0,
    };
    const { blocks, returning } = previewOthers(timeline, item, drop?.span);
    return {
      drop,
      live: {
        blocks: new Map([...blocks, [item.id, held]]),
        returning,
        landing: isFloating && drop ? drop.span : null,
        told: drop && { span: drop.span, px },
      },
    };
  });
}

export function resizeBlock(
  timeline: Timeline,
  item: TimelineItem,
  edge: BlockEdge,
  press: ReactPointerEvent,
): void {
  const { document, view } = timeline;
  followDrag(timeline, item, press, (pressed) => ({ px, timeMs }) => {
    const room = { ...document.readRoom(), ...document.readMaterial(item.id) };
    // Footage beyond the end can be reached by holding the pointer at the edge.
    if (edge === 'end') view.reachTo(findReach(item, room).end);
    const edgeMs = item.span[edge] + timeMs - pressed.timeMs;
    const span = resolveResizeSpan(item, edge, edgeMs, room);
    const held: LiveBlock = {
      span: span ?? { ...item.span, [edge]: edgeMs },
      look: span ? 'held' : 'refused',
      shiftPx: 0,
    };
    const { blocks, returning } = previewOthers(timeline, item, span ?? undefined);
    return {
      drop: span && { span, rowId: item.rowId },
      live: {
        blocks: new Map([...blocks, [item.id, held]]),
        returning,
        landing: null,
        told: span && { span, px },
      },
    };
  });
}
