import { type PointerEvent, useEffect } from 'react';
import { useI18n } from '../../locales/i18n';
import { classNames } from '../../ui/classNames';
import { BlockFrame, type BlockLabel } from './BlockFrame';
import { moveBlock, resizeBlock } from './gestures/dragBlock';
import { describeBlock } from './items/describeBlock';
import type { TimelineItem } from './items/timelineItems';
import type { BlockEdge } from './placement/resizeBlock';
import { useTimeline } from './timelineContext';
import { revealRow } from './view/revealRow';
import type { BlockSound } from './waveform/placeWaveform';

function ResizeHandle({ edge, onPress }: { edge: BlockEdge; onPress(event: PointerEvent): void }) {
  const { t } = useI18n();
  const isStart = edge === 'start';
  return (
    <span
      title={t(isStart ? 'timeline.resizeLeft' : 'timeline.resizeRight')}
      onPointerDown={onPress}
      className={classNames(
        // The handles of a narrow block are smaller, so that its middle can still be grabbed.
        'group/handle absolute inset-y-0 flex w-[min(14px,25%)] cursor-col-resize touch-none items-center',
        isStart ? 'left-0 pl-[min(5px,30%)]' : 'right-0 justify-end pr-[min(5px,30%)]',
      )}
    >
      <span className="h-[55%] w-1 max-w-full rounded-[2px] bg-ink/0 transition-colors group-hover:bg-ink/50 group-hover/handle:bg-ink" />
    </span>
  );
}

interface TimelineItemBlockProps {
  item: TimelineItem;
  isSelected: boolean;
  label: BlockLabel;
  sounds?: readonly BlockSound[];
}

/** A block that can be selected, moved and resized. */
export function TimelineItemBlock({ item, isSelected, label, sounds }: TimelineItemBlockProps) {
  const timeline = useTimeline();
  useEffect(() => {
    const surface = timeline.surface.current;
    const row = surface?.querySelector<HTMLElement>(`[data-row="${item.rowId}"]`);
    if (isSelected && row) revealRow(row, surface!);
  }, [isSelected, item.rowId, timeline]);
  const press = (event: PointerEvent, drag: (event: PointerEvent) => void) => {
    event.stopPropagation();
    timeline.selection.selectBlock(item);
    if (event.button === 0) drag(event);
  };
  const resize = (edge: BlockEdge) => (
    <ResizeHandle
      edge={edge}
      onPress={(event) => press(event, () => resizeBlock(timeline, item, edge, event))}
    />
  );
  return (
    <BlockFrame
      variant={item.variant}
      span={item.span}
      liveId={item.id}
      isSelected={isSelected}
      label={label}
      sounds={sounds}
      description={describeBlock(item)}
      className="cursor-grab active:cursor-grabbing"
      onPointerDown={(event) => press(event, () => moveBlock(timeline, item, event))}
      startHandle={resize('start')}
      endHandle={resize('end')}
    />
  );
}
