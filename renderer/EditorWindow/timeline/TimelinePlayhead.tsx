import { type PointerEvent, useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { classNames } from '../../ui/classNames';
import { useEditorUiState } from '../document/EditorStoresProvider';
import { useTimelineProjection } from '../editor/EditorProvider';
import { followPointer } from './gestures/followPointer';
import { formatSpanTime } from './items/blockTexts';
import { useTimeline, useVisibleRange } from './timelineContext';
import { toPixels } from './view/visibleRange';

/** Behind the end of the timeline, up to where a scroll bar may lie. */
const MARGIN_PX = 14;
const LINE_PX = 2;
/** The playhead jumps to a keyframe that is this near. */
const SNAP_MS = 150;

/**
 * The playhead's time. While the timeline is being prepared, the characters glimmer one after the
 * other.
 */
function TimeTag({
  text,
  isLoading,
  roomPx,
}: {
  text: string;
  isLoading: boolean;
  /** Up to the right end of the timeline, where a long time would be cut off. */
  roomPx: number;
}) {
  return (
    <span
      // Over the ruler's own time, which stands beside the line.
      style={{ translate: `min(2px, ${roomPx}px - 100%)` }}
      className={classNames(
        'pointer-events-none absolute top-0.5 left-1/2 rounded-tag bg-black px-1.5 text-xs leading-4 font-medium whitespace-nowrap text-white tabular-nums',
        // Appears late, since most recordings are ready before anybody could see it.
        isLoading && 'animate-fade-in [animation-delay:400ms] [animation-fill-mode:both]',
      )}
    >
      {isLoading
        ? Array.from(text, (character, index) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: a place in the text is what glimmers
              key={index}
              className="animate-glimmer"
              style={{ animationDelay: `${index * 50}ms` }}
            >
              {character}
            </span>
          ))
        : text}
    </span>
  );
}

/** The only part of the timeline that is drawn while the preview plays. */
export function TimelinePlayhead({ isPreparing }: { isPreparing: boolean }) {
  const { t } = useI18n();
  const timeline = useTimeline();
  const view = useVisibleRange();
  const playheadMs = useTimelineProjection(() => timeline.document.getPlayheadMs());
  const [isDragged, setIsDragged] = useState(false);
  // What prepares the timeline rests while the film plays.
  const isLoading = useEditorUiState((state) => !state.isPlaying) && isPreparing;
  const timeMs = Math.min(playheadMs, view.totalMs);
  if (view.totalMs === 0) return null;
  const isInView = view.start <= timeMs && timeMs <= view.end;

  const drag = (event: PointerEvent) => {
    event.stopPropagation();
    if (event.button !== 0) return;
    setIsDragged(true);
    const letGo = () => setIsDragged(false);
    let isMoved = false;
    followPointer(timeline, event, (pressed) => ({
      move({ timeMs: pointerMs }) {
        isMoved = true;
        const { start, end } = timeline.view.getState();
        const near = timeline.selection
          .getState()
          .keyframes.find(
            ({ time }) => Math.abs(time - pointerMs) <= SNAP_MS && start <= time && time <= end,
          );
        timeline.seek(near?.time ?? pointerMs);
      },
      end() {
        letGo();
        // The head lies over the ruler, where a click is meant for the time that is clicked.
        const isOnLine = Math.abs(pressed.px - toPixels(view, timeMs)) <= LINE_PX / 2;
        if (!isMoved && !isOnLine) timeline.seek(pressed.timeMs);
      },
      cancel: letGo,
    }));
  };
  return (
    <div
      data-playhead
      role="slider"
      // The playhead has no keys of its own: the timeline around it handles them.
      tabIndex={0}
      aria-label={t('timeline.playhead')}
      aria-valuemin={0}
      aria-valuemax={view.totalMs}
      aria-valuenow={timeMs}
      aria-valuetext={formatSpanTime(timeMs)}
      onPointerDown={drag}
      className={classNames(
        'group pointer-events-none absolute inset-y-0 left-0 z-30 -ml-px w-0.5 cursor-ew-resize touch-none will-change-transform',
        // Outside of the visible range it is only made invisible, so that it keeps the focus.
        !isInView && 'opacity-0 *:pointer-events-none!',
      )}
      style={{ translate: `${isInView ? toPixels(view, timeMs) : 0}px` }}
    >
      {/* The area that can be pressed is no wider than the line, because the edge of a clip may
          lie beside it. */}
      <span className="pointer-events-auto absolute inset-0 bg-accent shadow-[0_0_6px_var(--accent)] transition-shadow group-hover:shadow-[0_0_12px_var(--accent)]" />
      <span className="pointer-events-auto sticky top-0 -mx-2 block h-8">
        <span className="absolute bottom-0 left-[3px] size-3 rotate-45 rounded-[3px] bg-accent transition-transform group-hover:scale-125" />
        {(isDragged || isLoading) && (
          <TimeTag
            text={formatSpanTime(timeMs)}
            isLoading={isLoading}
            roomPx={toPixels(view, view.end) - toPixels(view, timeMs) + MARGIN_PX}
          />
        )}
      </span>
    </div>
  );
}
