/*
 * Joins the look of a block to selecting, moving and resizing it. A press on the body or on a
 * handle first selects the item, and with the main button then starts moveBlock or resizeBlock.
 * BlockFrame asks for a handle at each visible end, and placeHandle settles from the room there
 * whether and where one is drawn. The block also brings its row into view once it is selected.
 */
import { memo, type PointerEvent, useEffect } from 'react';
import { useI18n } from '../../locales/i18n';
import { classNames } from '../../ui/classNames';
import { BlockFrame, type HandleRoom } from './BlockFrame';
import type { Timeline } from './createTimeline';
import { moveBlock, resizeBlock } from './gestures/dragBlock';
import { describeBlock } from './items/describeBlock';
import type { TimelineItem } from './items/timelineItems';
import { labelBlock } from './labelBlock';
import type { BlockEdge } from './placement/resizeBlock';
import { useTimeline } from './timelineContext';
import { findSpaceBeside, type HandlePlace, placeHandle } from './view/placeHandle';
import { revealRow } from './view/revealRow';
import type { BlockSound } from './waveform/placeWaveform';

interface ResizeHandleProps extends HandlePlace {
  edge: BlockEdge;
  onPress(edge: BlockEdge, event: PointerEvent): void;
}

/** Remembered, because there are two for each block, and zooming draws all blocks anew. */
const ResizeHandle = memo(function ResizeHandle({
  edge,
  widthPx,
  isBeside,
  onPress,
}: ResizeHandleProps) {
  const { t } = useI18n();
  // The start handle is anchored at the left, the end handle at the right. With a widthPx of 8 it
  // sits at 0, inside the block, or at -8, just outside of it, when isBeside is set.
  const isStart = edge === 'start';
  return (
    <span
      data-handle={edge}
      title={t(isStart ? 'timeline.resizeLeft' : 'timeline.resizeRight')}
      onPointerDown={(event) => onPress(edge, event)}
      className={classNames(
        'group/handle absolute inset-y-0 flex cursor-col-resize touch-none items-center',
        isBeside ? 'justify-center' : !isStart && 'justify-end',
      )}
      style={{ width: widthPx, [isStart ? 'left' : 'right']: isBeside ? -widthPx : 0 }}
    >
      <span
        className={classNames(
          'h-[60%] w-1 rounded-[2px] transition-colors group-hover/handle:bg-(--cap-hover)',
          isBeside ? 'bg-(--cap)' : 'group-hover:bg-(--cap)',
          !isBeside && (isStart ? 'ml-[50%]' : 'mr-[50%]'),
        )}
      />
    </span>
  );
});

interface TimelineItemBlockProps {
  item: TimelineItem;
  isSelected: boolean;
  sounds?: readonly BlockSound[];
}

/**
 * Items come in groups, and all of them are searched, because the row is what makes blocks
 * neighbours. The result includes the item itself.
 */
const listRow = ({ document }: Timeline, { rowId }: TimelineItem): TimelineItem[] =>
  Object.values(document.readItems())
    .flat()
    .filter((item) => item.rowId === rowId);

/** A block that can be selected, moved and resized. */
export function TimelineItemBlock({ item, isSelected, sounds }: TimelineItemBlockProps) {
  const timeline = useTimeline();
  // The row is a dependency too, so a selected block that changes its row is revealed again.
  useEffect(() => {
    const surface = timeline.surface.current;
    if (isSelected && surface) revealRow(surface, item.rowId);
  }, [isSelected, item.rowId, timeline]);
  const press = (event: PointerEvent, drag: (event: PointerEvent) => void) => {
    // The surroundings must not take the press as one of their own.
    event.stopPropagation();
    // Selecting comes before the drag, so the gesture starts with this block already selected;
    // other buttons stop after this step.
    timeline.selection.selectBlock(item);
    if (event.button === 0) drag(event);
  };
  const resize = (edge: BlockEdge, event: PointerEvent) =>
    press(event, () => resizeBlock(timeline, item, edge, event));
  const renderHandle = (edge: BlockEdge, room: HandleRoom) => {
    // Space beside the block is looked for only while it is selected. The others answer 0 without
    // going through all items, which would add up with hundreds of blocks.
    const place = placeHandle(room, () =>
      isSelected
        ? findSpaceBeside(timeline.view.getState(), listRow(timeline, item), item, edge)
        : 0,
    );
    // Without a place no handle is drawn, and that end can't be resized by pointer.
    return place && <ResizeHandle {...place} edge={edge} onPress={resize} />;
  };
  return (
    <BlockFrame
      variant={item.variant}
      span={item.span}
      liveId={item.id}
      isSelected={isSelected}
      label={labelBlock(item)}
      sounds={sounds}
      description={describeBlock(item)}
      className="cursor-grab active:cursor-grabbing"
      onPointerDown={(event) => press(event, () => moveBlock(timeline, item, event))}
      renderHandle={renderHandle}
    />
  );
}
