import { Emitter } from '../../emitter';
import type {
  CloseRequest,
  Point,
  Rect,
  ShellWindow,
  SolidPart,
  Unsubscribe,
  WindowEvents,
  WindowOptions,
} from '../../index';
import { isPartAt } from '../../solidParts';
import type { Page } from './page';
import type { Surface, SurfaceEvents } from './surface';

export interface WindowHost {
  isFocused(window: ShellWindow): boolean;
  /** Closes the browser's window without asking its page. */
  closeTarget(window: ShellWindow): void;
  /** What may be captured of the windows has changed. */
  protectionChanged(): void;
}

/**
 * How long a window waits for its page to paint, and to say which parts of it can be seen. Then it is
 * shown anyway.
 */
const paintLimitMs = 300;
const shapeLimitMs = 3000;

/**
 * A window as the program sees it. The browser takes a moment to open it; until then what it is
 * told is kept, and carried out in order.
 */
export class Window extends Emitter<WindowEvents> implements ShellWindow {
  readonly #host: WindowHost;
  readonly #closeListeners = new Set<(request: CloseRequest) => void>();
  #surface: Surface | null = null;
  #waiting: ((surface: Surface) => void)[] = [];
  #bounds: Rect;
  #title: string;
  #solidParts: SolidPart[] | null = null;
  /** The page has yet to say what is to be seen of its window. */
  #awaitsShape: boolean;
  /** How to show the window once that is known. */
  #appearance: { focus: boolean } | null = null;
  #isVisible = false;
  #isMinimized = false;
  #isDestroyed = false;
  #isReadyToShow = false;
  #isContentProtected = false;

  constructor(
    readonly id: number,
    readonly page: Page,
    readonly options: WindowOptions,
    host: WindowHost,
  ) {
    super();
    this.#host = host;
    this.#bounds = { ...options.bounds };
    this.#title = options.title ?? '';
    this.#awaitsShape = options.transparent === true && options.bridge !== false;
    page.on('finished-load', () => setTimeout(() => this.#endWaitForShape(), shapeLimitMs));
    page.on('painted', () => this.#pageShows());
    page.on('finished-load', () => setTimeout(() => this.#pageShows(), paintLimitMs));
    page.on('failed-load', () => this.#holdKeys(false));
    page.on('leaving', () => this.#holdKeys(true));
    page.on('asked-to-leave', () => this.close());
  }

  /** The desktop's own number of the window, once it has one. */
  get nativeId(): number | null {
    return this.#surface?.id ?? null;
  }

  isDestroyed = () => this.#isDestroyed;
  isVisible = () => this.#isVisible && !this.#isDestroyed;
  isMinimized = () => this.#isMinimized;
  isFocused = () => this.#host.isFocused(this);
  getTitle = () => this.#title;
  getBounds = () => ({ ...this.#bounds });

  show(): void {
    this.#appear(true);
  }

  showInactive(): void {
    this.#appear(false);
  }

  hide(): void {
    if (!this.#isVisible) return;
    this.#isVisible = false;
    this.#appearance = null;
    this.#tell((surface) => {
      surface.hide();
      this.emit('hide');
    });
  }

  minimize(): void {
    this.#tell((surface) => surface.minimize());
  }

  restore(): void {
    this.#tell((surface) => surface.restore());
  }

  focus(): void {
    this.#tell((surface) => surface.focus());
  }

  setFocusable(enabled: boolean): void {
    this.#tell((surface) => surface.setFocusable(enabled));
  }

  raise(): void {
    this.#tell((surface) => surface.raise());
  }

  close(): void {
    if (!this.#isDestroyed && this.agreesToClose()) this.destroy();
  }

  destroy(): void {
    if (this.#isDestroyed) return;
    this.#host.closeTarget(this);
    this.end();
  }

  setBounds(bounds: Rect): void {
    this.#bounds = { ...bounds };
    this.#tell((surface) => surface.setBounds(bounds));
  }

  setClickThrough(enabled: boolean): void {
    this.#tell((surface) => surface.setClickThrough(enabled));
  }

  setShape(parts: SolidPart[]): void {
    this.#solidParts = parts;
    this.#tell((surface) => surface.setShape(parts));
    if (parts.length > 0) this.#endWaitForShape();
  }

  /** The colour that the page lies on. */
  setGround(color: string): void {
    this.#tell((surface) => surface.setGround(color));
  }

  isSolidAt(point: Point): boolean {
    const isShown = this.isVisible() && !this.#isMinimized;
    return isShown && isPartAt(this.#bounds, this.#solidParts, point);
  }

  isContentProtected = () => this.#isContentProtected;

  setContentProtection(enabled: boolean): void {
    this.#isContentProtected = enabled;
    // The desktop's number of the window, which is needed for this, comes with its surface.
    this.#tell(() => this.#host.protectionChanged());
  }

  onCloseRequest(listener: (request: CloseRequest) => void): Unsubscribe {
    const own = (request: CloseRequest) => listener(request);
    this.#closeListeners.add(own);
    return () => {
      this.#closeListeners.delete(own);
    };
  }

  /** Asks all that listen to `onCloseRequest`, without closing the window. */
  agreesToClose(): boolean {
    let isRefused = false;
    const request = {
      preventDefault() {
        isRefused = true;
      },
    };
    for (const listener of [...this.#closeListeners]) listener(request);
    return !isRefused;
  }

  /** The browser has opened the window. */
  attach(surface: Surface): void {
    this.#surface = surface;
    const waiting = this.#waiting;
    this.#waiting = [];
    for (const action of waiting) action(surface);
  }

  /** What happens on the desktop. */
  readonly surfaceEvents: SurfaceEvents = {
    moved: (bounds) => {
      this.#bounds = bounds;
    },
    minimized: (isMinimized) => {
      this.#isMinimized = isMinimized;
    },
    titled: (title) => {
      this.#title = title;
    },
  };

  /** The window is closed, by the user, the program or the browser. */
  end(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#surface?.forget();
    this.page.destroy();
    this.emit('closed');
  }

  #endWaitForShape(): void {
    if (!this.#awaitsShape) return;
    this.#awaitsShape = false;
    if (!this.#appearance) return;
    this.#isVisible = false;
    this.#appear(this.#appearance.focus);
  }

  #appear(focus: boolean): void {
    const wasVisible = this.#isVisible;
    this.#isVisible = true;
    if (this.#awaitsShape) {
      this.#appearance = { focus };
      return;
    }
    this.#tell((surface) => {
      surface.show({ focus });
      if (!wasVisible) this.emit('show');
    });
  }

  #tell(action: (surface: Surface) => void): void {
    if (this.#isDestroyed) return;
    if (this.#surface) action(this.#surface);
    else this.#waiting.push(action);
  }

  /**
   * A page that is on its way hears no keys, and the browser would act on them itself: Escape ends the
   * load and leaves an empty window, Ctrl+W closes it.
   */
  #holdKeys(areHeld: boolean): void {
    this.#tell((surface) => surface.holdKeys(areHeld));
  }

  #pageShows(): void {
    this.#holdKeys(false);
    if (this.#isReadyToShow || this.#isDestroyed) return;
    this.#isReadyToShow = true;
    this.emit('ready-to-show');
  }
}
