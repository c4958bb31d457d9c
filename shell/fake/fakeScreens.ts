/*
 * Plays displays and the mouse from values that a test sets. Display queries are computed from the
 * current list, whose first entry is the primary, while the pointer reports the position it was
 * last moved to. Changing the displays or moving the mouse stores the new state first and then
 * calls the subscribers, so a listener that asks back gets the new values.
 */
import type {
  Display,
  MouseButtonEvent,
  Point,
  Rect,
  ShellPointer,
  ShellScreens,
  Unsubscribe,
} from '../index';

export const fullHdDisplay: Display = {
  id: 1,
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
  scaleFactor: 1,
};

function sharedArea(a: Rect, b: Rect): number {
  // Negative when the rectangles lie apart. Each side is cut off at 0 before multiplying, since
  // two negative sides would give a positive area. A 300 by 200 rectangle at x 1800, y 0 shares
  // 120 * 200 = 24000 with the full HD display.
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return Math.max(0, width) * Math.max(0, height);
}

function distance({ x, y }: Point, { bounds }: Display): number {
  const outside = (value: number, start: number, size: number) =>
    Math.max(start - value, 0, value - (start + size - 1));
  return Math.hypot(outside(x, bounds.x, bounds.width), outside(y, bounds.y, bounds.height));
}

/**
 * Ties keep the earlier item, so a rectangle that touches no display matches the first one. An
 * empty list throws, because `reduce` has no initial value.
 */
function best<T>(items: T[], score: (item: T) => number): T {
  return items.reduce((winner, item) => (score(item) > score(winner) ? item : winner));
}

export class FakeScreens implements ShellScreens {
  #displays: Display[];
  readonly #listeners = new Set<() => void>();

  constructor(displays: Display[]) {
    this.#displays = displays;
  }

  all = () => this.#displays;
  primary = () => this.#displays[0]!;
  /**
   * The distance is negated because `best` looks for the highest score: the nearest display has
   * the one closest to 0.
   */
  nearestTo = (point: Point) => best(this.#displays, (display) => -distance(point, display));
  matching = (rect: Rect) => best(this.#displays, ({ bounds }) => sharedArea(bounds, rect));

  toDip = ({ x, y }: Point) => {
    // The primary's factor applies wherever the point lies: with a factor of 2, (3000, 1000)
    // becomes (1500, 500).
    const { scaleFactor } = this.primary();
    return { x: x / scaleFactor, y: y / scaleFactor };
  };

  onChanged(listener: () => void): Unsubscribe {
    const own = () => listener();
    this.#listeners.add(own);
    return () => this.#listeners.delete(own);
  }

  /** The desktop's displays change; the first one is the primary. */
  change(displays: Display[]) {
    this.#displays = displays;
    // Runs over a copy, so a listener added during the round is first called at the next change.
    for (const listener of [...this.#listeners]) listener();
  }
}

type MouseListeners = Parameters<ShellPointer['watchMouse']>[0];

export class FakePointer implements ShellPointer {
  position: Point = { x: 0, y: 0 };
  cursorName: string | null = null;
  readonly #watchers = new Set<MouseListeners>();

  getPosition = () => ({ ...this.position });
  getCursorName = () => this.cursorName;

  watchMouse(listeners: MouseListeners): Unsubscribe {
    // A copy makes each watch a separate entry, even when the same object is passed twice.
    const own = { ...listeners };
    this.#watchers.add(own);
    return () => this.#watchers.delete(own);
  }

  get isWatched() {
    return this.#watchers.size > 0;
  }

  moveTo(position: Point) {
    this.position = position;
    for (const watcher of [...this.#watchers]) watcher.onMove?.(position);
  }

  button(type: MouseButtonEvent['type'], button = 1) {
    for (const watcher of [...this.#watchers]) {
      // A button event happens where the pointer is now, so call `moveTo` first to click
      // elsewhere.
      watcher.onButton({ type, button, position: this.getPosition() });
    }
  }

  failWatching(error: Error) {
    for (const watcher of [...this.#watchers]) watcher.onError?.(error);
  }
}
