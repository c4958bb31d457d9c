import { memo, type PointerEvent, type ReactNode } from 'react';
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import { classNames } from '../../ui/classNames';
import type { LiveBlock } from './gestures/LiveEdit';
import type { TimelineItem } from './items/timelineItems';
import type { BlockEdge } from './placement/resizeBlock';
import { useLiveBlock, useVisibleRange } from './timelineContext';
import { placeSpan } from './view/placeSpan';
import { type BlockSound, placeWaveform } from './waveform/placeWaveform';
import { WaveformCanvas } from './waveform/WaveformCanvas';

export const kinds: Record<TimelineItem['variant'], string> = {
  zoom: '[--kind:var(--track-zoom)]',
  clip: '[--kind:var(--track-clip)]',
  audio: '[--kind:var(--track-audio)]',
  caption: '[--kind:var(--track-caption)]',
  annotation: '[--kind:var(--track-annotation)]',
};

export const BODY_LOOK =
  'absolute inset-y-[7.5%] rounded-control border bg-[color-mix(in_oklab,var(--kind)_var(--fill),var(--ground,var(--canvas)))] bg-linear-to-b to-(--kind)/20 dark:bg-none';

const looks: Record<LiveBlock['look'], string> = {
  held: 'z-30 will-change-transform',
  refused: 'z-30 will-change-transform opacity-45',
  following: 'z-10 will-change-transform',
  removed: 'opacity-0',
};

export interface BlockLabel {
  icon: ReactNode;
  text: string;
  badge?: string | null;
  detailIcon?: ReactNode;
  detail: string;
}

/** What a block has room for: its icon, the text beside it, and a second line. */
type Room = 'nothing' | 'icon' | 'text' | 'detail';

function findRoom(px: number): Room {
  if (px < 26) return 'nothing';
  if (px < 52) return 'icon';
  return px < 100 ? 'text' : 'detail';
}

function Label({
  label: { icon, text, badge, detailIcon, detail },
  room,
  isSelected,
  variant,
}: {
  label: BlockLabel;
  room: Room;
  isSelected: boolean;
  variant: TimelineItem['variant'];
}) {
  if (room === 'nothing') return null;
  const [selected, hovered] =
    variant === 'zoom'
      ? ['opacity-70', 'group-hover:opacity-50']
      : ['opacity-60', 'group-hover:opacity-40'];
  return (
    <span
      className={classNames(
        'relative flex min-w-0 flex-col items-center px-1.5',
        variant === 'audio' &&
          'rounded-tag bg-[color-mix(in_oklab,var(--kind)_22%,var(--canvas))]/75',
      )}
    >
      <span className="flex max-w-full items-center gap-1 [&>svg]:shrink-0 text-xs leading-4 font-semibold whitespace-nowrap">
        {icon}
        {room !== 'icon' && <span className="truncate">{text}</span>}
        {room !== 'icon' && badge && (
          <span className="rounded-tag bg-(--kind)/35 px-1 text-xs leading-3.5 font-bold tabular-nums">
            {badge}
          </span>
        )}
      </span>
      {room === 'detail' && (
        <span
          className={classNames(
            'hidden items-center gap-1 overflow-hidden text-xs leading-3 whitespace-nowrap tabular-nums transition-[height,opacity] [@container(min-height:36px)]:flex',
            // A held block has its new times beside the pointer.
            'in-data-held:invisible',
            isSelected ? `h-3 ${selected}` : `h-0 opacity-0 group-hover:h-3 ${hovered}`,
          )}
        >
          {detailIcon}
          {detail}
        </span>
      )}
    </span>
  );
}

interface BlockBodyProps
  extends Pick<BlockFrameProps, 'variant' | 'isSelected' | 'label' | 'isMuted'> {
  room: Room;
  isHeld: boolean;
  hiddenLeft: number;
  hiddenRight: number;
  /** The waveform below the label. */
  children?: ReactNode;
}

/** What is seen of a block. It stays as it is while the timeline is zoomed, as long as its label fits. */
const BlockBody = memo(function BlockBody({
  variant,
  isSelected,
  label,
  isMuted,
  room,
  isHeld,
  hiddenLeft,
  hiddenRight,
  children,
}: BlockBodyProps) {
  return (
    <div
      data-held={isHeld || undefined}
      className={classNames(
        BODY_LOOK,
        'inset-x-px flex items-center justify-center transition-colors',
        isSelected
          ? 'border-(--kind) text-black shadow-[inset_0_0_0_0.5px_var(--kind)] [--fill:var(--fill-selected)] dark:text-white'
          : 'border-(--kind)/60 text-[color-mix(in_oklab,var(--kind)_40%,var(--ink))] group-hover:border-(--kind)/75 group-hover:text-ink group-hover:[--fill:var(--fill-hover)]',
      )}
      style={{ paddingLeft: hiddenLeft, paddingRight: hiddenRight }}
    >
      {children}
      <Label label={label} room={room} isSelected={isSelected} variant={variant} />
      {isMuted && (
        <span className="absolute inset-0 bg-[color-mix(in_oklab,var(--record)_40%,transparent)]" />
      )}
    </div>
  );
});

export interface HandleRoom {
  widthPx: number;
  visiblePx: number;
}

interface BlockFrameProps {
  variant: TimelineItem['variant'];
  span: TimelineSpan;
  /** The block that it follows while something is dragged. */
  liveId: string;
  isSelected: boolean;
  label: BlockLabel;
  sounds?: readonly BlockSound[];
  isMuted?: boolean;
  /** The text for screen readers; missing for a block that only moves along with another one. */
  description?: string;
  /** Whether the block hides what lies beneath; "transparent" lets a waveform be seen. */
  ground?: 'opaque' | 'transparent';
  className?: string;
  onPointerDown(event: PointerEvent): void;
  /** Draws the handle at an end that is visible. */
  renderHandle?(edge: BlockEdge, room: HandleRoom): ReactNode;
}

/**
 * A block at its place in its row, without what can be done with it. Zooming draws all of them anew,
 * so everything that doesn't depend on the place comes from above or is remembered. And there may be
 * hundreds: a transform or an opacity on each would cost the browser more than all the rest.
 */
export function BlockFrame({
  variant,
  span,
  liveId,
  isSelected,
  label,
  sounds = [],
  isMuted,
  description,
  ground = 'opaque',
  className,
  onPointerDown,
  renderHandle,
}: BlockFrameProps) {
  const view = useVisibleRange();
  const live = useLiveBlock(liveId);
  const place = placeSpan(view, live?.span ?? span);
  if (!place) return null;
  const { left, width, hiddenLeft, hiddenRight } = place;
  const visiblePx = width - hiddenLeft - hiddenRight;
  const handleRoom = { widthPx: width, visiblePx };
  return (
    <div
      data-timeline-item="true"
      {...(description
        ? { role: 'option', 'aria-label': description, 'aria-selected': isSelected }
        : { 'aria-hidden': true })}
      data-variant={variant}
      data-selected={isSelected || undefined}
      onPointerDown={onPointerDown}
      className={classNames(
        'group absolute inset-y-0 touch-none',
        kinds[variant],
        ground === 'opaque' ? '[--ground:var(--canvas)]' : '[--ground:transparent]',
        live ? looks[live.look] : isSelected && 'z-10',
        className,
      )}
      style={{ left, width, translate: live?.shiftPx ? `0 ${live.shiftPx}px` : undefined }}
    >
      <BlockBody
        {...{ variant, isSelected, label, isMuted, hiddenLeft, hiddenRight }}
        room={findRoom(visiblePx)}
        isHeld={live?.look === 'held'}
      >
        {sounds.length > 0 && (
          <WaveformCanvas
            waveforms={sounds
              .map((sound) => placeWaveform(sound, place))
              .filter((waveform) => waveform.width > 0)}
            className="inset-0 size-full"
          />
        )}
      </BlockBody>
      {hiddenLeft === 0 && renderHandle?.('start', handleRoom)}
      {hiddenRight === 0 && renderHandle?.('end', handleRoom)}
    </div>
  );
}
