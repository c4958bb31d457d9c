import type { Rect, Size } from '../../../index';
import { findTopLevel } from '../../x11/belongsTo';
import { answer, eventMask, type X11Connection } from '../../x11/connection';

const viewable = 2;

/** A compositor shows a window for a moment after it has moved or gone. */
const afterglowMs = 300;

interface ShapeExtension {
  SelectInput(window: number, enable: number): void;
  QueryExtents(
    window: number,
    callback: (error: Error | null | undefined, extents: { bounding: Rect }) => unknown,
  ): void;
}

/** A window that is to be left out, as it is on the screen. */
interface Cover {
  /** With the frame that the window manager gave it. */
  topLevel: number;
  /** What is to be seen of it. */
  seen: Rect;
}

function unite(rects: Rect[]): Rect | null {
  if (rects.length === 0) return null;
  const x = Math.min(...rects.map((rect) => rect.x));
  const y = Math.min(...rects.map((rect) => rect.y));
  const right = Math.max(...rects.map((rect) => rect.x + rect.width));
  const bottom = Math.max(...rects.map((rect) => rect.y + rect.height));
  return { x, y, width: right - x, height: bottom - y };
}

/** Where on the screen some windows are in the way of a clear picture. */
export class Covers {
  readonly #x11: X11Connection;
  readonly #shape: ShapeExtension | null;
  readonly #watched = new Set<number>();
  #covers: Cover[] = [];
  #traces: { place: Rect; until: number }[] = [];

  private constructor(x11: X11Connection, shape: ShapeExtension | null) {
    this.#x11 = x11;
    this.#shape = shape;
  }

  static async create(x11: X11Connection): Promise<Covers> {
    return new Covers(x11, await x11.extension<ShapeExtension>('shape'));
  }

  /** Finds them again. The connection gets an event whenever that is worth it. */
  async find(windows: number[]): Promise<void> {
    for (const window of windows) this.#watch(window);
    // A window may have closed.
    const found = await Promise.all(windows.map((id) => this.#findOne(id).catch(() => null)));
    const covers = found.filter((cover) => cover !== null);
    if (JSON.stringify(covers) !== JSON.stringify(this.#covers)) {
      const until = performance.now() + afterglowMs;
      this.#traces.push(...this.#covers.map(({ seen }) => ({ place: seen, until })));
    }
    this.#covers = covers;
  }

  /** With the places where they were a moment ago; null while there are none. */
  place(): Rect | null {
    const now = performance.now();
    this.#traces = this.#traces.filter(({ until }) => until > now);
    return unite([
      ...this.#covers.map(({ seen }) => seen),
      ...this.#traces.map((trace) => trace.place),
    ]);
  }

  includes(topLevel: number): boolean {
    return this.#covers.some((cover) => cover.topLevel === topLevel);
  }

  #watch(window: number): void {
    if (this.#watched.has(window)) return;
    this.#watched.add(window);
    this.#x11.selectEvents(window, eventMask.structureNotify);
    this.#shape?.SelectInput(window, 1);
  }

  async #findOne(window: number): Promise<Cover | null> {
    const x11 = this.#x11;
    const shape = this.#shape;
    const [{ mapState }, { destX: x, destY: y }, size, shaped, told, topLevel] = await Promise.all([
      x11.ask<{ mapState: number }>('GetWindowAttributes', window),
      x11.ask<{ destX: number; destY: number }>('TranslateCoordinates', window, x11.root, 0, 0),
      x11.ask<Size>('GetGeometry', window),
      shape && answer<{ bounding: Rect }>((callback) => shape.QueryExtents(window, callback)),
      x11.getNumbers(window, '_QUILLARY_SEEN'),
      findTopLevel(x11, window),
    ]);
    if (mapState !== viewable) return null;
    // A window with soft edges isn't cut, but mostly empty.
    const [left = 0, top = 0, width, height] = told;
    const part = width && height ? { x: left, y: top, width, height } : shaped?.bounding;
    const seen = part ?? { x: 0, y: 0, ...size };
    return { topLevel, seen: { ...seen, x: x + seen.x, y: y + seen.y } };
  }
}
