import { useMemo } from 'react';
import { classNames } from '../../ui/classNames';
import { useTimelineProjection } from '../editor/EditorProvider';
import { useTimeline, useVisibleRange } from './timelineContext';
import { computeRulerMarks } from './view/rulerMarks';
import { toPixels, type VisibleRange } from './view/visibleRange';

/** The room that a label needs between the playhead and the end of the ruler. */
const LABEL_PX = 40;

const besidePlayhead = (view: VisibleRange, timeMs: number) =>
  toPixels(view, view.end) - toPixels(view, timeMs) < LABEL_PX
    ? '-translate-x-[calc(50%+6px)]'
    : 'translate-x-[calc(50%+6px)]';

/** Beside the end of the ruler, up to where a scroll bar may lie. */
const MARGIN_PX = 14;

/** The last label is moved to the left as far as it would be cut off. */
const withinRuler = (view: VisibleRange, timeMs: number) => {
  const roomPx = toPixels(view, view.end) - toPixels(view, timeMs) + MARGIN_PX;
  return roomPx < LABEL_PX ? { translate: `min(0px, ${roomPx}px - 50%)` } : undefined;
};

export function TimelineRuler() {
  const { document } = useTimeline();
  const view = useVisibleRange();
  const { labels, minorTicks } = useMemo(() => computeRulerMarks(view), [view]);
  const isCurrent = ({ timeMs }: { timeMs: number }) =>
    Math.abs(timeMs - document.getPlayheadMs()) <= 1;
  // Drawn anew when the playhead reaches or leaves a label, and not with every frame.
  const currentMs = useTimelineProjection(() => labels.find(isCurrent)?.timeMs);
  return (
    <div
      data-ruler
      className="sticky top-0 z-20 -mx-5 h-8 shrink-0 border-b border-line bg-canvas px-5"
    >
      <div className="relative h-full">
        {minorTicks.map((timeMs) => (
          <span
            key={timeMs}
            className="absolute bottom-1 h-1 w-px bg-line-strong"
            style={{ left: toPixels(view, timeMs) }}
          />
        ))}
        {labels.map(({ timeMs, text }) => (
          <span
            key={timeMs}
            className={classNames(
              'absolute bottom-1 flex -translate-x-1/2 flex-col items-center gap-1 text-xs leading-3 tabular-nums',
              timeMs === currentMs ? 'text-accent-text' : 'text-faint',
            )}
            style={{ left: toPixels(view, timeMs) }}
          >
            <span
              // The text stands beside the playhead, whose line would otherwise go through it.
              className={classNames(timeMs === currentMs && besidePlayhead(view, timeMs))}
              style={timeMs === currentMs ? undefined : withinRuler(view, timeMs)}
            >
              {text}
            </span>
            <span className="size-[5px] rounded-full bg-current opacity-70" />
          </span>
        ))}
      </div>
    </div>
  );
}
