import type { Rect, Size } from '../../../index';
import { answer, type X11Connection } from '../../x11/connection';

const viewable = 2;

/** A compositor shows a window for a moment after it has moved or gone. */
const afterglowMs = 300;

interface ShapeExtension {
  QueryExtents(
    window: number,
    callback: (error: Error | null | undefined, extents: { bounding: Rect }) => unknown,
  ): void;
}

/** A window as it is on the screen. */
interface Cover {
  window: number;
  /** With the frame that the window manager gave it. */
  topLevel: number;
  whole: Rect;
  /** What its shape leaves of it. */
  seen: Rect;
}

export interface Covers {
  /** What is in the way of a clear picture; null while nothing is. */
  place: Rect | null;
  topLevels: number[];
}

function unite(rects: Rect[]): Rect | null {
  if (rects.length === 0) return null;
  const x = Math.min(...rects.map((rect) => rect.x));
  const y = Math.min(...rects.map((rect) => rect.y));
  const right = Math.max(...rects.map((rect) => rect.x + rect.width));
  const bottom = Math.max(...rects.map((rect) => rect.y + rect.height));
  return { x, y, width: right - x, height: bottom - y };
}

/** Tells where some windows are on the screen, and were a moment ago. */
export async function createCoverFinder(x11: X11Connection) {
  const shape = await x11.extension<ShapeExtension>('shape');
  let lastCovers: Cover[] = [];
  let traces: { place: Rect; until: number }[] = [];

  async function findTopLevel(window: number): Promise<number> {
    for (let id = window; ; ) {
      const { parent } = await x11.ask<{ parent: number }>('QueryTree', id);
      if (parent === x11.root || parent === 0) return id;
      id = parent;
    }
  }

  async function findCover(window: number): Promise<Cover | null> {
    const [{ mapState }, corner, { width, height }, shaped, topLevel] = await Promise.all([
      x11.ask<{ mapState: number }>('GetWindowAttributes', window),
      x11.ask<{ destX: number; destY: number }>(
        'TranslateCoordinates',
        ...[window, x11.root, 0, 0],
      ),
      x11.ask<Size>('GetGeometry', window),
      shape && answer<{ bounding: Rect }>((callback) => shape.QueryExtents(window, callback)),
      findTopLevel(window),
    ]);
    if (mapState !== viewable) return null;
    const whole = { x: corner.destX, y: corner.destY, width, height };
    const seen = shaped && {
      ...shaped.bounding,
      x: whole.x + shaped.bounding.x,
      y: whole.y + shaped.bounding.y,
    };
    return { window, topLevel, whole, seen: seen ?? whole };
  }

  return async (windows: number[]): Promise<Covers> => {
    // One may have closed.
    const found = await Promise.all(windows.map((window) => findCover(window).catch(() => null)));
    const covers = found.filter((cover) => cover !== null);
    const now = performance.now();
    const leave = (place: Rect) => traces.push({ place, until: now + afterglowMs });
    traces = traces.filter(({ until }) => until > now);
    for (const { seen } of [...lastCovers, ...covers]) leave(seen);
    // A window that changes loses its shape for an instant.
    for (const cover of covers) {
      const isAtRest = lastCovers.some((last) => JSON.stringify(last) === JSON.stringify(cover));
      if (!isAtRest) leave(cover.whole);
    }
    lastCovers = covers;
    return {
      place: unite(traces.map(({ place }) => place)),
      topLevels: covers.map(({ topLevel }) => topLevel),
    };
  };
}
