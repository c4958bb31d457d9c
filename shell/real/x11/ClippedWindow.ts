import type { Rect, SolidPart, WindowOptions } from '../../index';
import type { Surface, SurfaceEvents } from '../windows/surface';
import type { Compositor } from './compositor';
import { configureNotify, createConfigureNotify } from './configureNotify';
import { eventMask, type X11Connection, type XEvent } from './connection';
import { DesktopWindow, type DesktopWindowParts, setGround } from './desktopWindow';
import { scaleRect, surround } from './screens';
import { shadowReach, WindowEdges } from './WindowEdges';
import { cutWindow, type ShapeExtension, shapeKind, WindowCut } from './windowCut';

const revertToParent = 2;
const transparentDepth = 32;
const drawable = 1;
const staysOnScreen = 10;
/** Details of a focus event that say that the window itself gets the keyboard, not one within it. */
const directly = [0, 2, 3];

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

/** Creates a window for the browser's one to lie in. It has no content of its own. */
function createPane(x11: X11Connection, opening: number): number {
  const id = x11.newId();
  x11.tell('CreateWindow', id, opening, 0, 0, 1, 1, 0, 0, 0, 0, {});
  x11.tell('MapWindow', id);
  return id;
}

interface DesktopHabits {
  /** Whether it shows only those parts of a window that the window was cut to. */
  knowsShapes: boolean;
  /** Whether it puts every window that changes its size into the middle of the screen. */
  centresWindows: boolean;
  compositor: Compositor;
}

/**
 * The browser's window, which has room for menus, behind another one that is all the desktop knows of.
 * The browser makes its own window whole now and then, which would cover the desktop as a dark block;
 * the other one stays cut. On a desktop that shows all of a window and gives it every click, whatever
 * it was cut to, the other one is only as large as what is to be seen.
 *
 * Where a compositor runs, the other window has smooth edges and a shadow round what is seen. A pane between
 * the two is cut for that, since it stays cut, too.
 */
export class ClippedWindow implements Surface {
  readonly #x11: X11Connection;
  readonly #scaleFactor: number;
  readonly #opening: DesktopWindow;
  readonly #cut: WindowCut;
  readonly #knowsShapes: boolean;
  /** Whether the window manager has to be kept from choosing its place. */
  readonly #placesItself: boolean;
  /** What the browser's window lies in; null where nothing but the window's size limits what is seen. */
  readonly #pane: number | null;
  readonly #edges: WindowEdges | null;
  readonly #compositor: Compositor;
  readonly #shape: ShapeExtension | null;
  /** What the window manager has put round the outer window. */
  #frame: number | null = null;
  readonly #stopFollowing: () => void;
  readonly #stopListening: () => void;
  /** Null until the page has told them. */
  #parts: SolidPart[] | null = null;
  #isSoft = false;
  /** The browser's window, in pixels of the screen and of the page. */
  #bounds: Rect;
  /** What is seen of it. */
  #view: Rect;
  /** How much more than the browser's window is seen on each side. */
  readonly #room: number;

  constructor(
    private readonly inner: number,
    parts: DesktopWindowParts,
    options: WindowOptions,
    events: SurfaceEvents,
    { knowsShapes, centresWindows: placesItself, compositor }: DesktopHabits,
  ) {
    const { x11, shape, holder, scaleFactor } = parts;
    this.#x11 = x11;
    this.#shape = shape;
    this.#knowsShapes = knowsShapes;
    this.#placesItself = placesItself;
    this.#scaleFactor = scaleFactor;
    this.#bounds = options.bounds;
    // The launch bar's window has room for its shadow; others are hardly larger than what they show.
    const needsRoom = knowsShapes && compositor.render && options.focusable !== 'by-click';
    this.#room = needsRoom ? shadowReach : 0;
    this.#view = this.#findWholeView();
    this.#cut = new WindowCut(inner, parts);
    this.#stopListening = x11.onWindowEvent(inner, (event) => {
      this.#cut.receive(event);
      const isTitle = event.name === 'PropertyNotify' && event.atom === x11.atom('_NET_WM_NAME');
      if (isTitle) this.#copyTitle().catch(() => {});
      this.#keepInside(event);
    });
    const opening = createOpening(x11, placesItself);
    x11.tell('ReparentWindow', opening, holder, 0, 0);
    // Its background is what shows round the parts.
    const { backgroundColor: _, ...look } = options;
    this.#opening = new DesktopWindow(opening, parts, look, {
      ...events,
      moved: ({ x, y }) => {
        this.#bounds = { ...this.#bounds, x: x - this.#view.x, y: y - this.#view.y };
        this.#tellPlace();
        events.moved(this.#bounds);
      },
    });
    const { structureNotify, propertyChange, focusChange } = eventMask;
    x11.selectEvents(opening, structureNotify | propertyChange | focusChange);
    x11.onWindowEvent(opening, ({ name, parent, detail, message_type, data }) => {
      const isFramed = parent !== x11.root && parent !== holder;
      if (name === 'ReparentNotify') {
        this.#frame = isFramed ? Number(parent) : null;
        this.#edges?.setFrame(this.#frame);
      }
      if (name === 'FocusIn' && directly.includes(Number(detail))) this.#takeKeys();
      const isWish = name === 'ClientMessage' && message_type === x11.atom('WM_PROTOCOLS');
      if (isWish) x11.tell('SendClientMessage', inner, inner, message_type, 32, data, 0);
    });
    // Without this the window manager ends this program's connection when the window is to be closed.
    x11.setNumbers(opening, 'WM_PROTOCOLS', 'ATOM', [x11.atom('WM_DELETE_WINDOW')]);
    // Compositors that darken what isn't used spare dialogs. Of this window they would darken also what is
    // transparent.
    x11.setNumbers(opening, '_NET_WM_WINDOW_TYPE', 'ATOM', [
      x11.atom('_NET_WM_WINDOW_TYPE_DIALOG'),
    ]);
    // Otherwise the pointer would leave it for a moment whenever a menu opens, which closes the menu.
    if (placesItself) x11.tell('ChangeWindowAttributes', inner, { winGravity: staysOnScreen });
    this.#pane = knowsShapes ? createPane(x11, opening) : null;
    this.#edges =
      shape && this.#pane && x11.transparentVisual
        ? new WindowEdges(x11, shape, scaleFactor, opening, this.#pane)
        : null;
    this.#compositor = compositor;
    this.#stopFollowing = compositor.onChanged(() => {
      if (this.#parts) this.#cutOpening(this.#parts);
    });
    this.#enclose();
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
    // The window manager takes its frame away a moment later, and until then that would be a black block.
    if (this.#shape && this.#frame) cutWindow(this.#shape, this.#frame, shapeKind.bounding, []);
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
    if (this.#knowsShapes) this.#view = this.#findWholeView();
    this.#place();
  }

  setClickThrough(enabled: boolean): void {
    this.#opening.setClickThrough(enabled);
  }

  holdKeys(areHeld: boolean): void {
    this.#opening.holdKeys(areHeld);
  }

  setGround(color: string): void {
    setGround(this.#x11, this.inner, color);
  }

  setShape(parts: SolidPart[]): void {
    const color = parts[0]?.color;
    if (color) this.setGround(color);
    if (this.#knowsShapes) {
      this.#parts = parts;
      this.#cutOpening(parts);
      return;
    }
    if (parts.length === 0) return;
    const view = surround(parts);
    this.#view = view;
    this.#place();
    this.#cut.set(parts);
  }

  #cutOpening(parts: SolidPart[]): void {
    const { render } = this.#compositor;
    const view = this.#view;
    if (render && this.#edges) {
      this.#opening.endShape();
      this.#edges.soften(render, parts, view);
      this.#isSoft = true;
      return;
    }
    if (this.#isSoft) {
      this.#edges?.harden();
      // The browser has to paint what the pane hid.
      this.#x11.tell('ClearArea', this.inner, 0, 0, 0, 0, 1);
    }
    this.#isSoft = false;
    this.#opening.setShape(
      parts.map((part) => ({ ...part, x: part.x - view.x, y: part.y - view.y })),
    );
  }

  forget(): void {
    this.#stopFollowing();
    // When the browser was started anew, another window can have the same number.
    this.#stopListening();
    this.#edges?.forget();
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

  #enclose(): void {
    this.#x11.tell('ReparentWindow', this.inner, this.#pane ?? this.id, 0, 0);
    this.#x11.tell('MapWindow', this.inner);
    this.#place();
  }

  #findWholeView(): Rect {
    const { width, height } = this.#bounds;
    const room = this.#room;
    return { x: -room, y: -room, width: width + 2 * room, height: height + 2 * room };
  }

  /** Where the browser's window has to be in what it lies in. */
  #findInside(): Rect {
    const { x, y } = this.#view;
    return scaleRect({ ...this.#bounds, x: -x, y: -y }, this.#scaleFactor);
  }

  #place(): void {
    const { x, y } = this.#bounds;
    const view = this.#view;
    this.#opening.setBounds({ ...view, x: x + view.x, y: y + view.y });
    if (this.#pane) {
      const { width, height } = scaleRect(view, this.#scaleFactor);
      this.#x11.tell('ConfigureWindow', this.#pane, { width, height });
    }
    this.#x11.tell('ConfigureWindow', this.inner, this.#findInside());
    this.#tellPlace();
  }

  /**
   * On a busy machine the window manager has the browser's window already when this program takes it. It lets
   * go of it only then, and leaves it hidden, in another size or somewhere else: nobody would see the launch
   * bar.
   */
  #keepInside({ name, rawData, parent, x, y, width, height }: XEvent): void {
    const isTaken = name === 'ReparentNotify' && !this.#x11.haveSameMaker(Number(parent), this.id);
    if (isTaken) this.#enclose();
    if (name === 'UnmapNotify') this.#x11.tell('MapWindow', this.inner);
    const isReal = name === 'ConfigureNotify' && rawData[0] === configureNotify;
    const place = { x, y, width, height };
    if (isReal && JSON.stringify(place) !== JSON.stringify(this.#findInside())) this.#place();
  }

  /** Tells the browser where its window is, because it doesn't notice when the outer one moves. */
  #tellPlace(): void {
    const place = createConfigureNotify(this.inner, scaleRect(this.#bounds, this.#scaleFactor));
    this.#x11.tell('SendEvent', this.inner, 0, eventMask.structureNotify, place);
  }
}
