import type { Rect, SolidPart, WindowOptions } from '../../index';
import type { Surface, SurfaceEvents } from '../windows/surface';
import { createConfigureNotify } from './configureNotify';
import { eventMask, type X11Connection } from './connection';
import { DesktopWindow, type DesktopWindowParts } from './desktopWindow';
import { scaleRect } from './screens';
import { WindowCut } from './windowCut';

const revertToParent = 2;
const transparentDepth = 32;
const drawable = 1;
const staysOnScreen = 10;
/** Details of a focus event that say that the window itself gets the keyboard, not one within it. */
const directly = [0, 2, 3];

/** The smallest rectangle that holds all of them. */
export function surround(parts: readonly Rect[]): Rect {
  const left = Math.min(...parts.map(({ x }) => x));
  const top = Math.min(...parts.map(({ y }) => y));
  const right = Math.max(...parts.map(({ x, width }) => x + width));
  const bottom = Math.max(...parts.map(({ y, height }) => y + height));
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** Creates the outer window: a transparent one, where the X server has such windows. */
function createOpening(x11: X11Connection, overrideRedirect: boolean): number {
  const id = x11.newId();
  const visual = x11.transparentVisual;
  // Some window managers only manage windows that were created as children of the root window.
  const create = (depth: number, kind: number, visual: number, values: object) =>
    x11.tell('CreateWindow', id, x11.root, 0, 0, 1, 1, 0, depth, kind, visual, values);
  if (visual === null) {
    create(0, 0, 0, { overrideRedirect });
    return id;
  }
  const colormap = x11.newId();
  x11.tell('CreateColormap', colormap, x11.root, visual, 0);
  const values = { backgroundPixel: 0, borderPixel: 0, colormap, overrideRedirect };
  create(transparentDepth, drawable, visual, values);
  return id;
}

interface DesktopHabits {
  /** Whether it shows only those parts of a window that the window was cut to. */
  knowsShapes: boolean;
  /** Whether it puts every window that changes its size into the middle of the screen. */
  centresWindows: boolean;
}

/**
 * The browser's window, which has room for menus, behind another one that is all the desktop knows of.
 * The browser makes its own window whole now and then, which would cover the desktop as a dark block;
 * the other one stays cut. On a desktop that shows all of a window and gives it every click, whatever
 * it was cut to, the other one is only as large as what is to be seen.
 */
export class ClippedWindow implements Surface {
  readonly #x11: X11Connection;
  readonly #scaleFactor: number;
  readonly #opening: DesktopWindow;
  readonly #cut: WindowCut;
  readonly #knowsShapes: boolean;
  /** Whether the window manager has to be kept from choosing its place. */
  readonly #placesItself: boolean;
  /** The browser's window, in pixels of the screen and of the page. */
  #bounds: Rect;
  /** What is seen of it. */
  #view: Rect;

  constructor(
    private readonly inner: number,
    parts: DesktopWindowParts,
    options: WindowOptions,
    events: SurfaceEvents,
    { knowsShapes, centresWindows: placesItself }: DesktopHabits,
  ) {
    const { x11, holder, scaleFactor } = parts;
    this.#x11 = x11;
    this.#knowsShapes = knowsShapes;
    this.#placesItself = placesItself;
    this.#scaleFactor = scaleFactor;
    this.#bounds = options.bounds;
    this.#view = { ...options.bounds, x: 0, y: 0 };
    this.#cut = new WindowCut(inner, parts);
    x11.onWindowEvent(inner, (event) => {
      this.#cut.receive(event);
      const isTitle = event.name === 'PropertyNotify' && event.atom === x11.atom('_NET_WM_NAME');
      if (isTitle) this.#copyTitle().catch(() => {});
    });
    const opening = createOpening(x11, placesItself);
    x11.tell('ReparentWindow', opening, holder, 0, 0);
    this.#opening = new DesktopWindow(opening, parts, options, {
      ...events,
      moved: ({ x, y }) => {
        this.#bounds = { ...this.#bounds, x: x - this.#view.x, y: y - this.#view.y };
        this.#tellPlace();
        events.moved(this.#bounds);
      },
    });
    const { structureNotify, propertyChange, focusChange } = eventMask;
    x11.selectEvents(opening, structureNotify | propertyChange | focusChange);
    x11.onWindowEvent(opening, ({ name, detail, message_type, data }) => {
      if (name === 'FocusIn' && directly.includes(Number(detail))) this.#takeKeys();
      const isWish = name === 'ClientMessage' && message_type === x11.atom('WM_PROTOCOLS');
      if (isWish) x11.tell('SendClientMessage', inner, inner, message_type, 32, data, 0);
    });
    // Without this the window manager ends this program's connection when the window is to be closed.
    x11.setNumbers(opening, 'WM_PROTOCOLS', 'ATOM', [x11.atom('WM_DELETE_WINDOW')]);
    // Otherwise the pointer would leave it for a moment whenever a menu opens, which closes the menu.
    if (placesItself) x11.tell('ChangeWindowAttributes', inner, { winGravity: staysOnScreen });
    x11.tell('ReparentWindow', inner, opening, 0, 0);
    x11.tell('MapWindow', inner);
    this.#place();
  }

  get id(): number {
    return this.#opening.id;
  }

  show(options: { focus: boolean }): void {
    this.#opening.show(options);
    if (!this.#placesItself) return;
    // The desktop notices a place that changes, but not the first one.
    this.#x11.tell('ConfigureWindow', this.id, { x: 0, y: 0 });
    this.#place();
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
    if (this.#placesItself) this.#takeKeys();
    else this.#opening.focus();
  }

  setFocusable(enabled: boolean): void {
    this.#opening.setFocusable(enabled);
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

  holdKeys(areHeld: boolean): void {
    this.#opening.holdKeys(areHeld);
  }

  setShape(parts: SolidPart[]): void {
    if (this.#knowsShapes) {
      this.#opening.setShape(parts);
      return;
    }
    if (parts.length === 0) return;
    const view = surround(parts);
    this.#view = view;
    this.#place();
    this.#cut.set(parts);
  }

  forget(): void {
    this.#opening.forget();
    this.#x11.tell('DestroyWindow', this.id);
  }

  async #copyTitle(): Promise<void> {
    const title = await this.#x11.getProperty(this.inner, '_NET_WM_NAME');
    this.#x11.setText(this.id, '_NET_WM_NAME', 'UTF8_STRING', title.toString());
  }

  /** The desktop gives the keyboard to the outer window; the browser's own needs it. */
  #takeKeys(): void {
    this.#x11.tell('SetInputFocus', this.inner, revertToParent);
  }

  #place(): void {
    const { x, y, width, height } = this.#bounds;
    const view = this.#view;
    this.#opening.setBounds({ ...view, x: x + view.x, y: y + view.y });
    const inside = scaleRect({ x: -view.x, y: -view.y, width, height }, this.#scaleFactor);
    this.#x11.tell('ConfigureWindow', this.inner, inside);
    this.#tellPlace();
  }

  /** Tells the browser where its window is, because it doesn't notice when the outer one moves. */
  #tellPlace(): void {
    const place = createConfigureNotify(this.inner, scaleRect(this.#bounds, this.#scaleFactor));
    this.#x11.tell('SendEvent', this.inner, 0, eventMask.structureNotify, place);
  }
}
