/*
 * Shows the keyframes of the selection store as diamonds that can be selected and dragged. A press
 * selects the keyframe and hands the pointer to followPointer; each real move writes a new time to
 * the store, and the marker takes its place from there again. Only the flag for being dragged is
 * kept in the marker itself.
 */
import { type PointerEvent, useState } from 'react';
import { say } from '../../locales/say';
import { classNames } from '../../ui/classNames';
import type { TimelineKeyframe } from '../document/windowParts';
import { followPointer } from './gestures/followPointer';
import { useTimeline, useTimelineSelection, useVisibleRange } from './timelineContext';
import { toPixels } from './view/visibleRange';

function KeyframeMarker({ keyframe: { id, time } }: { keyframe: TimelineKeyframe }) {
  const timeline = useTimeline();
  const view = useVisibleRange();
  const isSelected = useTimelineSelection((state) => state.selectedKeyframeId === id);
  const [isDragged, setIsDragged] = useState(false);

  const press = (event: PointerEvent) => {
    // Elements further out don't get the press, so it counts for the keyframe alone.
    event.stopPropagation();
    timeline.selection.selectKeyframe(id);
    // Other buttons select the keyframe but don't drag it.
    if (event.button !== 0) return;
    const letGo = () => setIsDragged(false);
    followPointer(timeline, event, () => ({
      move({ timeMs, distance }) {
        // A mere click must leave the time alone: the marker is 16 pixels wide, so the pointer may
        // be up to 8 beside the keyframe's exact place, and the keyframe would jump there.
        if (distance === 0) return;
        // While this is set the marker has no transition, which would let it lag behind the
        // pointer.
        setIsDragged(true);
        timeline.selection.moveKeyframe(id, timeMs);
      },
      end: letGo,
      cancel: letGo,
    }));
  };
  // This return has to stay below the hooks, which React needs in the same order at each render.
  if (time < view.start || time > view.end) return null;
  return (
    <span
      data-keyframe={id}
      title={say('timeline.keyframe.hint', { time: Math.round(time) })}
      onPointerDown={press}
      className={classNames(
        'pointer-events-auto absolute top-0 left-0 -ml-2 grid size-4 touch-none place-items-center',
        isDragged
          ? 'z-10 cursor-ew-resize'
          : 'cursor-grab transition-[translate] duration-100 active:cursor-grabbing',
      )}
      style={{ translate: `${toPixels(view, time)}px` }}
    >
      <span
        className={classNames(
          'size-2.5 rotate-45 rounded-[2px] bg-[#ffe100] shadow-[0_0_0_1px_rgb(0_0_0/0.4)] transition-opacity duration-150',
          isSelected ? 'outline-2 outline-accent' : 'opacity-60 hover:opacity-100',
        )}
      />
    </span>
  );
}

/** Times that the user has marked, as diamonds under the ruler. */
export function KeyframeMarkers() {
  const keyframes = useTimelineSelection((state) => state.keyframes);
  return (
    <div className="pointer-events-none absolute inset-0 z-40">
      <div className="sticky top-8 h-0">
        {keyframes.map((keyframe) => (
          <KeyframeMarker key={keyframe.id} keyframe={keyframe} />
        ))}
      </div>
    </div>
  );
}
