import { PlusIcon } from '@phosphor-icons/react';
import type { PointerEvent, ReactNode } from 'react';
import { useStore } from 'zustand';
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import type { RegionKindName } from '../../project/regionKinds';
import { classNames } from '../../ui/classNames';
import { BODY_LOOK, kinds } from './BlockFrame';
import { CLICK_PX } from './gestures/dragBlock';
import { followPointer } from './gestures/followPointer';
import type { PlacementRoom } from './placement/resolveDragSpan';
import { useLiveEdit, useTimeline, useVisibleRange } from './timelineContext';
import { placeSpan } from './view/placeSpan';
import { toMs } from './view/visibleRange';

/** The blocks that come to this row when the pointer is released. */
function ReturningBlocks({ rowId }: { rowId: string }) {
  const view = useVisibleRange();
  const returning = useLiveEdit((edit) => edit?.returning);
  return returning
    ?.filter((block) => block.rowId === rowId)
    .map(({ id, variant, span }) => {
      const place = placeSpan(view, span);
      return (
        place && (
          <div
            key={id}
            data-returning
            className={classNames(
              'pointer-events-none absolute inset-y-[7.5%] rounded-control border border-(--kind)/70 bg-(--kind)/25',
              kinds[variant],
            )}
            style={{ left: place.left, width: place.width }}
          />
        )
      );
    });
}

export function TimelineRow({
  id,
  className,
  onClick,
  children,
}: {
  id: string;
  className?: string;
  /** A press on the free part then belongs to the row, and doesn't seek. */
  onClick?(timeMs: number): void;
  children?: ReactNode;
}) {
  const timeline = useTimeline();
  const press = (event: PointerEvent) => {
    if (!onClick || event.target !== event.currentTarget) return;
    event.stopPropagation();
    if (event.button !== 0) return;
    followPointer(timeline, event, ({ timeMs }) => {
      // Who drags has missed a block.
      let isClick = true;
      return {
        move({ distance }) {
          isClick &&= distance < CLICK_PX;
        },
        end: () => isClick && onClick(timeMs),
      };
    });
  };
  return (
    <div
      data-row={id}
      className={classNames(
        // A layer of its own: what moves elsewhere needn't draw hundreds of blocks anew. A block that is
        // held over another row comes before it.
        'relative min-h-7 rounded-control bg-ink/[0.03] [container-type:size] will-change-transform has-[.z-30]:z-30',
        className,
      )}
      onPointerDown={press}
    >
      <ReturningBlocks rowId={id} />
      {children}
    </div>
  );
}

const LEAST_GHOST_PX = 18;

/** What a click would add under the pointer. */
function GhostBlock({
  rowId,
  kind,
  findSpan,
}: {
  rowId: string;
  kind: RegionKindName;
  findSpan(timeMs: number): TimelineSpan | null;
}) {
  const { hover } = useTimeline();
  const view = useVisibleRange();
  const isEditing = useLiveEdit((edit) => edit !== null);
  const px = useStore(hover, (rest) => (rest?.rowId === rowId ? rest.px : null));
  const span = px === null || isEditing ? null : findSpan(toMs(view, px));
  const place = span && placeSpan(view, span);
  if (!place) return null;
  const endCap = kind === 'zoom' && <span className="h-[70%] w-1 rounded-[2px] bg-(--cap)" />;
  return (
    <div
      data-ghost
      className={classNames(
        BODY_LOOK,
        'pointer-events-none flex items-center justify-between border-(--kind)/60 px-1.5 opacity-80',
        kinds[kind],
      )}
      style={{ left: place.left, width: Math.max(LEAST_GHOST_PX, place.width) }}
    >
      {endCap}
      <span className="mx-auto grid size-4 shrink-0 place-items-center rounded-full border border-white/45 bg-white/15">
        <PlusIcon size={10} weight="bold" />
      </span>
      {endCap}
    </div>
  );
}

/** A row whose free parts take a new block with a click. */
export function QuickAddRow({
  id,
  kind,
  findSpan,
  onAdd,
  children,
}: {
  id: string;
  kind: RegionKindName;
  /** Null where nothing can be added. */
  findSpan(room: PlacementRoom, timeMs: number): TimelineSpan | null;
  onAdd(timeMs: number): void;
  children: ReactNode;
}) {
  const { document } = useTimeline();
  const find = (timeMs: number) => findSpan(document.readRoom(), timeMs);
  return (
    <TimelineRow id={id} onClick={(timeMs) => find(timeMs) && onAdd(timeMs)}>
      <GhostBlock rowId={id} kind={kind} findSpan={find} />
      {children}
    </TimelineRow>
  );
}
