import type { PointerEvent as ReactPointerEvent } from 'react';
import { clamp } from '../../../project/clamp';
import { listenForEscape } from '../../../ui/listenForEscape';
import { pageZoom, placeWithin } from '../../../ui/pageZoom';
import type { Timeline } from '../createTimeline';
import { panRange, toMs } from '../view/visibleRange';

export interface TimelinePointer {
  /** From the left edge of the surface. */
  px: number;
  /** Also before the start and beyond the end. */
  timeMs: number;
  clientY: number;
  /** Pixels from where the pointer was pressed. */
  distance: number;
}

interface PointerGesture {
  move(pointer: TimelinePointer): void;
  end?(): void;
  /** After Escape, or when the window loses the pointer. */
  cancel?(): void;
  /** The drag may end on another row, also on one that is out of sight. */
  scrollsRows?: boolean;
}

/** A drag that is this near to an edge scrolls the timeline. Pixels; less in a small area. */
const EDGE_PX = 40;
const EDGE_SHARE = 0.08;
/** A frame, at the edge itself. */
const FASTEST_PX = 18;

/** Below 0 towards the start, above 0 towards the end; 0 away from the edges. */
function edgeSpeed(position: number, size: number): number {
  const zone = Math.min(EDGE_PX, EDGE_SHARE * size);
  const before = clamp(zone - position, 0, zone);
  const after = clamp(position - (size - zone), 0, zone);
  return ((after - before) / zone) * FASTEST_PX;
}

/** Follows the pointer from a press to its release, wherever it goes. */
export function followPointer(
  { view, surface }: Pick<Timeline, 'view' | 'surface'>,
  press: ReactPointerEvent,
  begin: (pressed: TimelinePointer) => PointerGesture,
): void {
  const { pointerId, currentTarget, clientX, clientY } = press;
  const sheet = surface.current;
  const scrollArea = sheet?.parentElement;
  if (!sheet || !scrollArea) return;
  // The pointer keeps the shape that it has over what was pressed.
  currentTarget.setPointerCapture(pointerId);
  let last = { clientX, clientY };
  let frame = 0;
  // Nothing of this changes during a drag, and each look makes the browser lay the page out.
  const area = scrollArea.getBoundingClientRect();
  const { x: pressedPx } = placeWithin(sheet, press);

  const readPointer = (): TimelinePointer => {
    const px = pressedPx + (last.clientX - clientX) / pageZoom();
    return {
      px,
      timeMs: toMs(view.getState(), px),
      clientY: last.clientY,
      distance: Math.hypot(last.clientX - clientX, last.clientY - clientY),
    };
  };
  const { move, end, cancel, scrollsRows } = begin(readPointer());

  const panAtEdges = () => {
    frame = requestAnimationFrame(panAtEdges);
    const panPx = edgeSpeed(last.clientX - area.left, area.width);
    const scrollPx = scrollsRows ? edgeSpeed(last.clientY - area.top, area.height) : 0;
    if (panPx === 0 && scrollPx === 0) return;
    const shown = view.getState();
    const { start, end: shownEnd } = panRange(shown, panPx);
    const { scrollTop } = scrollArea;
    scrollArea.scrollTop += scrollPx;
    if (start === shown.start && scrollTop === scrollArea.scrollTop) return;
    view.show({ start, end: shownEnd });
    move(readPointer());
  };

  const listening = new AbortController();
  const { signal } = listening;
  const stop = (finish?: () => void) => {
    cancelAnimationFrame(frame);
    listening.abort();
    finish?.();
  };
  const isOwn = (event: PointerEvent) => event.pointerId === pointerId;
  window.addEventListener(
    'pointermove',
    (event) => {
      if (!isOwn(event)) return;
      last = event;
      if (frame === 0) frame = requestAnimationFrame(panAtEdges);
      move(readPointer());
    },
    { signal },
  );
  window.addEventListener('pointerup', (event) => isOwn(event) && stop(end), { signal });
  window.addEventListener('pointercancel', (event) => isOwn(event) && stop(cancel), { signal });
  window.addEventListener('blur', () => stop(cancel), { signal });
  listenForEscape(() => stop(cancel), signal);
}
