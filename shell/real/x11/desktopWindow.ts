import { setTimeout as sleep } from 'node:timers/promises';
import type { Rect, Size, SolidPart, WindowOptions } from '../../index';
import type { Surface, SurfaceEvents } from '../windows/surface';
import { eventMask, type X11Connection, type XEvent } from './connection';
import type { FocusHistory } from './focusHistory';
import { scaleRect } from './screens';
import { type ShapeExtension, setClickThrough, WindowCut } from './windowCut';
import { decorationHints, focusHints, initialStates, sizeHints } from './windowHints';

const withdrawn = 0;
const iconic = 3;
const everyDesktop = 0xffffffff;

const anyKey = 0;
const anyModifier = 0x8000;
const doNotFreeze = 1;

/** How long a window manager may take to let go of a window. */
const leaveLimitMs = 300;

/** How long a window manager may take to put up a title bar and to take it away again. */
const reframeMs = 200;

interface Frame {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

const noFrame: Frame = { left: 0, right: 0, top: 0, bottom: 0 };

export interface DesktopWindowParts {
  x11: X11Connection;
  shape: ShapeExtension | null;
  scaleFactor: number;
  focusHistory: FocusHistory;
  /**
   * An invisible window that hidden ones live in. There they stay mapped, so that the browser goes
   * on painting them at full speed, and the window manager doesn't know of them.
   */
  holder: number;
}

export function holdWindow({ x11, holder }: DesktopWindowParts, id: number): void {
  x11.tell('ReparentWindow', id, holder, 0, 0);
  x11.tell('MapWindow', id);
}

/** What is seen of a window until the browser paints it anew; without a colour that can be anything. */
export function setGround(x11: X11Connection, id: number, color: string): void {
  const backgroundPixel = Number.parseInt(color.slice(1).padStart(8, 'f'), 16);
  x11.tell('ChangeWindowAttributes', id, { backgroundPixel });
}

/**
 * One of the browser's windows, held since its creation. The browser thinks that it shows the window;
 * where that really is, how it is framed and when it appears is decided here.
 */
export class DesktopWindow implements Surface {
  readonly #x11: X11Connection;
  readonly #parts: DesktopWindowParts;
  readonly #options: WindowOptions;
  readonly #events: SurfaceEvents;
  readonly #stopListening: () => void;
  /** With its frame, in pixels of the X screen. */
  #place: Rect;
  #frame = noFrame;
  /** 'leaving' until the window manager has let go of it. */
  #state: 'held' | 'shown' | 'leaving' = 'held';
  #isWanted = false;
  /** It was minimised after it was shown again, but before the window manager had let go of it. */
  #startsMinimized = false;
  #isFocusable: boolean;
  #holdsKeys = false;
  #takesFocus = false;
  #leaveTimer: NodeJS.Timeout | undefined;
  readonly #cut: WindowCut;
  #ground: string | undefined;

  constructor(
    readonly id: number,
    parts: DesktopWindowParts,
    options: WindowOptions,
    events: SurfaceEvents,
  ) {
    this.#x11 = parts.x11;
    this.#parts = parts;
    this.#isFocusable = options.focusable !== false;
    this.#options = options;
    this.#ground = options.backgroundColor;
    this.#events = events;
    this.#cut = new WindowCut(id, parts);
    this.#place = scaleRect(options.bounds, parts.scaleFactor);
    this.#stopListening = this.#x11.onWindowEvent(id, (event) => this.#receive(event));
    this.#x11.selectEvents(id, eventMask.structureNotify | eventMask.propertyChange);
    this.#describe();
    this.#configure();
    if (options.clickThrough) this.setClickThrough(true);
    void this.#checkHold();
  }

  show({ focus }: { focus: boolean }): void {
    this.#isWanted = true;
    this.#startsMinimized = false;
    this.#takesFocus = focus;
    if (this.#state === 'held') this.#appear();
    if (focus) this.focus();
  }

  hide(): void {
    this.#isWanted = false;
    if (this.#state === 'shown') this.#withdraw();
  }

  minimize(): void {
    if (this.#state === 'shown')
      this.#x11.sendToWindowManager(this.id, 'WM_CHANGE_STATE', [iconic]);
    else this.#startsMinimized = this.#isWanted;
  }

  restore(): void {
    if (this.#state === 'shown') this.#x11.tell('MapWindow', this.id);
  }

  focus(): void {
    if (this.#state === 'shown' && this.#isFocusable) this.#x11.activate(this.id);
  }

  setFocusable(enabled: boolean): void {
    this.#isFocusable = enabled;
    this.#setFocusHints();
    if (!enabled) void this.#parts.focusHistory.giveBack(this.id);
  }

  raise(): void {
    this.#x11.tell('RaiseWindow', this.id);
  }

  setBounds(bounds: Rect): void {
    this.#place = scaleRect(bounds, this.#parts.scaleFactor);
    this.#configure();
  }

  setClickThrough(enabled: boolean): void {
    setClickThrough(this.#parts.shape, this.id, enabled);
  }

  holdKeys(areHeld: boolean): void {
    if (areHeld === this.#holdsKeys) return;
    this.#holdsKeys = areHeld;
    if (areHeld)
      this.#x11.tell('GrabKey', this.id, 0, anyModifier, anyKey, doNotFreeze, doNotFreeze);
    else this.#x11.tell('UngrabKey', this.id, anyKey, anyModifier);
  }

  setShape(parts: SolidPart[]): void {
    this.#cut.set(parts);
  }

  setGround(color: string): void {
    this.#ground = color;
    setGround(this.#x11, this.id, color);
  }

  /** All of it can be seen again. */
  endShape(): void {
    this.#cut.end();
  }

  forget(): void {
    clearTimeout(this.#leaveTimer);
    this.#stopListening();
  }

  #appear(): void {
    this.#state = 'shown';
    // The browser has written hints of its own since, and the window manager forgets what it was
    // told about a window that was hidden.
    this.#describe();
    this.#setStates();
    const userTime = this.#takesFocus ? 1 : 0;
    this.#x11.setNumbers(this.id, '_NET_WM_USER_TIME', 'CARDINAL', [userTime]);
    this.#configure();
    const { x, y } = this.#place;
    this.#x11.tell('ReparentWindow', this.id, this.#x11.root, x, y);
    this.#x11.tell('MapWindow', this.id);
    // Some window managers choose a place of their own for a new window.
    this.#configure();
    if (this.#startsMinimized) this.minimize();
  }

  /** Tells the window manager that the window isn't its business any more. */
  #withdraw(): void {
    const { root } = this.#x11;
    this.#state = 'leaving';
    this.#x11.tell('UnmapWindow', this.id);
    // A minimised window is unmapped already, so that alone would say nothing.
    const unmapped = { name: 'UnmapNotify', event: root, wid: this.id, fromConfigure: 0 };
    const mask = eventMask.substructureNotify | eventMask.substructureRedirect;
    this.#x11.tell('SendEvent', root, 0, mask, unmapped);
    clearTimeout(this.#leaveTimer);
    this.#leaveTimer = setTimeout(() => this.#leave(), leaveLimitMs);
  }

  #leave(): void {
    if (this.#state !== 'leaving') return;
    clearTimeout(this.#leaveTimer);
    if (this.#isWanted) this.#appear();
    else this.#hold();
  }

  /** The window manager may have been faster and have shown it already. */
  async #checkHold(): Promise<void> {
    const [state] = await this.#x11.getNumbers(this.id, 'WM_STATE').catch(() => []);
    if (state !== undefined && this.#state === 'held') this.#withdraw();
  }

  #hold(): void {
    this.#state = 'held';
    holdWindow(this.#parts, this.id);
  }

  #describe(): void {
    const { frame = true, shadow = true } = this.#options;
    const { id } = this;
    // A window that draws its own shadow gets none from the desktop. This program's windows draw
    // none, so the shadow is declared as 0 wide.
    if (!shadow) this.#x11.setNumbers(id, '_GTK_FRAME_EXTENTS', 'CARDINAL', [0, 0, 0, 0]);
    if (this.#ground) setGround(this.#x11, id, this.#ground);
    this.#setFrameHints();
    this.#setFocusHints();
    this.#x11.setText(id, 'WM_CLASS', 'STRING', 'quillary\0Quillary\0');
    this.#keepTitle();
    if (frame) this.#x11.sendToWindowManager(id, '_NET_REQUEST_FRAME_EXTENTS', []);
  }

  #setFocusHints(): void {
    this.#x11.setNumbers(this.id, 'WM_HINTS', 'WM_HINTS', focusHints(this.#isFocusable));
    if (!this.#isFocusable) void this.#refuseFocus();
  }

  #frameHints(): number[] {
    return decorationHints(this.#options.frame ?? true);
  }

  #setFrameHints(): void {
    const name = '_MOTIF_WM_HINTS';
    this.#x11.setNumbers(this.id, name, name, this.#frameHints());
  }

  /** Without this the window manager hands over the keyboard although the hints say no. */
  async #refuseFocus(): Promise<void> {
    const takeFocus = this.#x11.atom('WM_TAKE_FOCUS');
    const protocols = await this.#x11.getNumbers(this.id, 'WM_PROTOCOLS').catch(() => null);
    if (!protocols?.includes(takeFocus)) return;
    const others = protocols.filter((protocol) => protocol !== takeFocus);
    this.#x11.setNumbers(this.id, 'WM_PROTOCOLS', 'ATOM', others);
  }

  #setStates(): void {
    const states = initialStates(this.#options).map((name) => this.#x11.atom(name));
    this.#x11.setNumbers(this.id, '_NET_WM_STATE', 'ATOM', states);
    if (this.#options.allWorkspaces) {
      this.#x11.setNumbers(this.id, '_NET_WM_DESKTOP', 'CARDINAL', [everyDesktop]);
    }
  }

  #configure(): void {
    const { width, height } = this.#contentSize();
    const { x, y } = this.#place;
    this.#setSizeHints();
    this.#x11.tell(
      'ConfigureWindow',
      this.id,
      this.#state === 'held' ? { width, height } : { x, y, width, height },
    );
  }

  #contentSize(): Size {
    const { left, right, top, bottom } = this.#frame;
    return {
      width: Math.max(1, this.#place.width - left - right),
      height: Math.max(1, this.#place.height - top - bottom),
    };
  }

  #setSizeHints(): void {
    const { minSize, maxSize, resizable = true } = this.#options;
    const content = this.#contentSize();
    const inner = (size: Size | undefined) => {
      if (!size) return null;
      const { width, height } = scaleRect({ x: 0, y: 0, ...size }, this.#parts.scaleFactor);
      return {
        width: width - (this.#place.width - content.width),
        height: height - (this.#place.height - content.height),
      };
    };
    const [smallest, largest] = resizable ? [inner(minSize), inner(maxSize)] : [content, content];
    const hints = sizeHints({ ...this.#place, ...content }, smallest, largest);
    this.#x11.setNumbers(this.id, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints);
  }

  #keepTitle(): void {
    const { title, fixedTitle } = this.#options;
    if (title === undefined || !fixedTitle) return;
    this.#x11.setText(this.id, '_NET_WM_NAME', 'UTF8_STRING', title);
    this.#x11.setText(this.id, 'WM_NAME', 'STRING', title);
  }

  #receive(event: XEvent): void {
    if (event.name === 'ConfigureNotify') void this.#follow();
    this.#cut.receive(event);
    // The window manager was faster, or thinks that it has to put the window back.
    const isStray = event.name === 'ReparentNotify' && event.parent !== this.#parts.holder;
    if (isStray && this.#state === 'held') this.#withdraw();
    if (event.name !== 'PropertyNotify') return;
    if (event.atom === this.#x11.atom('WM_STATE')) void this.#readState();
    if (event.atom === this.#x11.atom('_NET_FRAME_EXTENTS')) void this.#readFrame();
    if (event.atom === this.#x11.atom('_MOTIF_WM_HINTS')) void this.#keepFrame();
    if (event.atom === this.#x11.atom('_NET_WM_NAME')) void this.#readTitle();
  }

  /** The browser gives its window a title bar anew when the desktop's colours change. */
  async #keepFrame(): Promise<void> {
    const place = this.#place;
    const hints = await this.#x11.getNumbers(this.id, '_MOTIF_WM_HINTS').catch(() => null);
    if (!hints || String(hints) === String(this.#frameHints())) return;
    this.#setFrameHints();
    // The window manager moves the window to make room for the bar, and doesn't move it back.
    await sleep(reframeMs);
    if (this.#state !== 'shown' || this.#options.frame !== false) return;
    this.#place = place;
    this.#configure();
  }

  async #readTitle(): Promise<void> {
    const shown = await this.#x11.getProperty(this.id, '_NET_WM_NAME').catch(() => null);
    if (!shown) return;
    const { title, fixedTitle } = this.#options;
    if (!fixedTitle) this.#events.titled(shown.toString());
    else if (shown.toString() !== title) this.#keepTitle();
  }

  async #readState(): Promise<void> {
    const [state = withdrawn] = await this.#x11.getNumbers(this.id, 'WM_STATE').catch(() => []);
    if (state === withdrawn) {
      this.#leave();
      return;
    }
    this.#events.minimized(state === iconic);
    // Asked earlier, some window managers leave it behind the active window.
    if (this.#takesFocus && state !== iconic) this.focus();
    this.#takesFocus = false;
  }

  async #askFrame(): Promise<Frame> {
    const extents = await this.#x11.getNumbers(this.id, '_NET_FRAME_EXTENTS').catch(() => []);
    const [left = 0, right = 0, top = 0, bottom = 0] = extents;
    return this.#options.frame === false ? noFrame : { left, right, top, bottom };
  }

  async #readFrame(): Promise<void> {
    const frame = await this.#askFrame();
    if (JSON.stringify(frame) === JSON.stringify(this.#frame)) return;
    this.#frame = frame;
    this.#configure();
  }

  /** The user, or the window manager, has moved or resized the window. */
  async #follow(): Promise<void> {
    if (this.#state !== 'shown') return;
    const [corner, size, frame] = await Promise.all([
      this.#x11.ask<{ destX: number; destY: number }>(
        'TranslateCoordinates',
        this.id,
        this.#x11.root,
        0,
        0,
      ),
      this.#x11.ask<{ width: number; height: number }>('GetGeometry', this.id),
      this.#askFrame(),
    ]).catch(() => [null, null, null]);
    if (!corner || !size || this.#state !== 'shown') return;
    // A new title bar moves what is below it. The window gets its place back as soon as that is known.
    if (JSON.stringify(frame) !== JSON.stringify(this.#frame)) return;
    const { left, right, top, bottom } = this.#frame;
    const place = {
      x: corner.destX - left,
      y: corner.destY - top,
      width: size.width + left + right,
      height: size.height + top + bottom,
    };
    if (JSON.stringify(place) === JSON.stringify(this.#place)) return;
    this.#place = place;
    this.#events.moved(scaleRect(place, 1 / this.#parts.scaleFactor));
  }
}
