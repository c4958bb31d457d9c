import type { Rect, SolidPart, WindowOptions } from '../../index';
import type { Surface, SurfaceEvents } from '../windows/surface';
import type { X11Connection } from './connection';
import { DesktopWindow, type DesktopWindowParts } from './desktopWindow';
import { scaleRect } from './screens';

const revertToParent = 2;

/** The smallest rectangle that holds all of them. */
export function surround(parts: readonly Rect[]): Rect {
  const left = Math.min(...parts.map(({ x }) => x));
  const top = Math.min(...parts.map(({ y }) => y));
  const right = Math.max(...parts.map(({ x, width }) => x + width));
  const bottom = Math.max(...parts.map(({ y, height }) => y + height));
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/**
 * For a desktop that shows all of a window and gives it every click, whatever it was cut to. The
 * browser's window, which has room for menus, stands behind another one that is only as large as what
 * is to be seen, and that is all the desktop knows of.
 */
export class ClippedWindow implements Surface {
  readonly #x11: X11Connection;
  readonly #scaleFactor: number;
  readonly #opening: DesktopWindow;
  /** The browser's window, in pixels of the screen and of the page. */
  #bounds: Rect;
  /** What is seen of it. */
  #view: Rect;

  constructor(
    private readonly inner: number,
    parts: DesktopWindowParts,
    options: WindowOptions,
    events: SurfaceEvents,
  ) {
    const { x11, holder, scaleFactor } = parts;
    this.#x11 = x11;
    this.#scaleFactor = scaleFactor;
    this.#bounds = options.bounds;
    this.#view = { ...options.bounds, x: 0, y: 0 };
    const opening = x11.newId();
    // Some window managers only ever know the windows that begin on the screen itself.
    x11.tell('CreateWindow', opening, x11.root, 0, 0, 1, 1, 0, 0, 0, 0, {});
    x11.tell('ReparentWindow', opening, holder, 0, 0);
    this.#opening = new DesktopWindow(opening, parts, options, {
      ...events,
      moved: ({ x, y }) => {
        this.#bounds = { ...this.#bounds, x: x - this.#view.x, y: y - this.#view.y };
        events.moved(this.#bounds);
      },
    });
    x11.tell('ReparentWindow', inner, opening, 0, 0);
    x11.tell('MapWindow', inner);
    this.#place();
  }

  get id(): number {
    return this.#opening.id;
  }

  show(options: { focus: boolean }): void {
    this.#opening.show(options);
  }

  hide(): void {
    this.#opening.hide();
  }

  minimize(): void {
    this.#opening.minimize();
  }

  restore(): void {
    this.#opening.restore();
  }

  focus(): void {
    this.#opening.focus();
  }

  setFocusable(enabled: boolean): void {
    this.#opening.setFocusable(enabled);
  }

  /** The desktop has given the keys to the window that it knows. */
  passKeys(): void {
    this.#x11.tell('SetInputFocus', this.inner, revertToParent);
  }

  raise(): void {
    this.#opening.raise();
  }

  setBounds(bounds: Rect): void {
    this.#bounds = bounds;
    this.#place();
  }

  setClickThrough(enabled: boolean): void {
    this.#opening.setClickThrough(enabled);
  }

  setShape(parts: SolidPart[]): void {
    if (parts.length === 0) return;
    const view = surround(parts);
    this.#view = view;
    this.#place();
    this.#opening.setShape(
      parts.map((part) => ({ ...part, x: part.x - view.x, y: part.y - view.y })),
    );
  }

  forget(): void {
    this.#opening.forget();
    this.#x11.tell('DestroyWindow', this.id);
  }

  #place(): void {
    const { x, y, width, height } = this.#bounds;
    const view = this.#view;
    this.#opening.setBounds({ ...view, x: x + view.x, y: y + view.y });
    const inside = scaleRect({ x: -view.x, y: -view.y, width, height }, this.#scaleFactor);
    this.#x11.tell('ConfigureWindow', this.inner, inside);
  }
}
