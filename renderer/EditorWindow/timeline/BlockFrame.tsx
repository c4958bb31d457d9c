import { SpeakerSimpleSlashIcon } from '@phosphor-icons/react';
import type { PointerEvent, ReactNode } from 'react';
import { classNames } from '../../ui/classNames';
import type { TimelineSpan } from '../editing/regionEdits';
import type { LiveBlock } from './gestures/LiveEdit';
import type { TimelineItem } from './items/timelineItems';
import { useLiveBlock, useVisibleRange } from './timelineContext';
import { type Place, placeSpan } from './view/placeSpan';
import { WaveformCanvas } from './waveform/WaveformCanvas';
import type { WaveformPeaks } from './waveform/WaveformPeaks';

const kinds: Record<TimelineItem['variant'], string> = {
  zoom: '[--kind:var(--track-zoom)]',
  clip: '[--kind:var(--track-clip)]',
  audio: '[--kind:var(--track-audio)]',
  caption: '[--kind:var(--track-caption)]',
  annotation: '[--kind:var(--track-annotation)]',
};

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

/** From these widths on there is room for the icon, the text beside it, and the line below. */
const ICON_PX = 26;
const TEXT_PX = 52;
const DETAIL_PX = 100;

function Label({
  icon,
  text,
  badge,
  detailIcon,
  detail,
  isSelected,
  isOverSound,
  roomPx,
}: BlockLabel & {
  isSelected: boolean;
  isOverSound: boolean;
  roomPx: number;
}) {
  if (roomPx < ICON_PX) return null;
  return (
    <span
      className={classNames(
        'relative flex min-w-0 flex-col items-center opacity-85 group-hover:opacity-100',
        isOverSound &&
          'rounded-tag bg-[color-mix(in_oklab,var(--kind)_22%,var(--canvas))]/75 px-1.5',
      )}
    >
      <span className="flex max-w-full items-center gap-1 text-xs leading-4 font-semibold whitespace-nowrap">
        {icon}
        {roomPx >= TEXT_PX && <span className="truncate">{text}</span>}
        {roomPx >= TEXT_PX && badge && (
          <span className="rounded-[4px] bg-(--kind)/35 px-1 text-[9px] leading-3.5 font-bold tabular-nums">
            {badge}
          </span>
        )}
      </span>
      {roomPx >= DETAIL_PX && (
        <span
          className={classNames(
            'hidden items-center gap-1 overflow-hidden text-[9px] leading-3 whitespace-nowrap tabular-nums transition-[height,opacity] [@container(min-height:36px)]:flex',
            isSelected ? 'h-3 opacity-75' : 'h-0 opacity-0 group-hover:h-3 group-hover:opacity-55',
          )}
        >
          {detailIcon}
          {detail}
        </span>
      )}
    </span>
  );
}

export interface BlockSound {
  peaks: WaveformPeaks;
  /** What the block plays from its start on: the sound's own milliseconds. */
  startMs: number;
  speed: number;
  gain: number;
  normalize: boolean;
}

function Waveform({ sound, part }: { sound: BlockSound; part: TimelineSpan }) {
  const toSoundMs = (ms: number) => sound.startMs + ms * sound.speed;
  return (
    <WaveformCanvas
      peaks={sound.peaks}
      segment={{ start: toSoundMs(part.start), end: toSoundMs(part.end) }}
      gain={sound.gain}
      normalize={sound.normalize}
      className="pointer-events-none absolute inset-0 size-full text-(--kind) opacity-50"
    />
  );
}

export interface BlockFrameProps {
  variant: TimelineItem['variant'];
  span: TimelineSpan;
  /** The block that it follows while something is dragged. */
  liveId: string;
  isSelected: boolean;
  label: BlockLabel;
  sound?: BlockSound | null;
  isMuted?: boolean;
  className?: string;
  onPointerDown(event: PointerEvent): void;
  /** On top of it. */
  renderHandles?(place: Place): ReactNode;
}

/** A block at its place in its row, without what can be done with it. */
export function BlockFrame({
  variant,
  span,
  liveId,
  isSelected,
  label,
  sound,
  isMuted,
  className,
  onPointerDown,
  renderHandles,
}: BlockFrameProps) {
  const view = useVisibleRange();
  const live = useLiveBlock(liveId);
  const place = placeSpan(view, live?.span ?? span);
  if (!place) return null;
  const { left, width, hiddenLeft, hiddenRight } = place;
  return (
    <div
      data-timeline-item="true"
      data-variant={variant}
      data-selected={isSelected || undefined}
      onPointerDown={onPointerDown}
      className={classNames(
        'group absolute inset-y-0 left-0 touch-none',
        kinds[variant],
        live ? looks[live.look] : isSelected && 'z-10',
        className,
      )}
      style={{ width, translate: `${left}px ${live?.shiftPx ?? 0}px` }}
    >
      <div
        className={classNames(
          live?.look === 'held' && 'shadow-[0_4px_12px_rgb(0_0_0/0.35)]',
          'absolute inset-x-px top-1/2 flex h-[85%] min-h-[22px] -translate-y-1/2 items-center justify-center overflow-hidden rounded-control border text-[color-mix(in_oklab,var(--kind)_35%,var(--ink))] transition-colors',
          isSelected
            ? 'border-(--kind) bg-[color-mix(in_oklab,var(--kind)_48%,var(--canvas))] shadow-[inset_0_0_0_0.5px_var(--kind)]'
            : 'border-[color-mix(in_oklab,var(--kind)_42%,var(--canvas))] bg-[color-mix(in_oklab,var(--kind)_28%,var(--canvas))] group-hover:border-[color-mix(in_oklab,var(--kind)_55%,var(--canvas))] group-hover:bg-[color-mix(in_oklab,var(--kind)_35%,var(--canvas))]',
        )}
        style={{ paddingLeft: hiddenLeft, paddingRight: hiddenRight }}
      >
        {sound && <Waveform sound={sound} part={place.part} />}
        <Label
          {...label}
          isSelected={isSelected}
          isOverSound={Boolean(sound)}
          roomPx={width - hiddenLeft - hiddenRight}
        />
        {isMuted && (
          <span className="absolute inset-0 grid place-items-center bg-[color-mix(in_oklab,var(--record)_40%,transparent)]">
            <SpeakerSimpleSlashIcon size={14} weight="fill" />
          </span>
        )}
      </div>
      {renderHandles?.(place)}
    </div>
  );
}
