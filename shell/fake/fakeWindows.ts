import type { ShellPage, ShellWindows, Unsubscribe, WindowOptions } from '../index';
import { FakePage, FakeWindow, type WindowHost } from './fakeWindow';

export class FakeWindows implements ShellWindows {
  /** Also the closed ones, oldest first. */
  readonly created: FakeWindow[] = [];
  /** While true, a load ends only with `page.finishLoad()` or `page.failLoad()`. */
  holdLoads = false;
  /** Decides which addresses fail to load. */
  failureOf: WindowHost['failureOf'] = () => null;
  #focused: FakeWindow | null = null;
  readonly #pageListeners = new Set<(page: ShellPage) => void>();
  readonly #closed: (window: FakeWindow) => void;

  constructor(closed: (window: FakeWindow) => void) {
    this.#closed = closed;
  }

  create(options: WindowOptions): FakeWindow {
    const window = new FakeWindow(this.created.length + 1, options, this.#host());
    this.created.push(window);
    this.#announce(window.page);
    return window;
  }

  all = () => this.created.filter((window) => !window.isDestroyed());
  getFocused = () => this.#focused;

  onPageCreated(listener: (page: ShellPage) => void): Unsubscribe {
    const own = (page: ShellPage) => listener(page);
    this.#pageListeners.add(own);
    return () => this.#pageListeners.delete(own);
  }

  /** A page that belongs to no window, such as a worker's. */
  createOtherPage(): FakePage {
    const page = new FakePage(this.#host(), 'other');
    this.#announce(page);
    return page;
  }

  /** The newest live window whose page shows this kind, such as 'editor'. */
  ofKind(windowType: string): FakeWindow | undefined {
    return this.all().findLast(
      ({ page }) =>
        URL.canParse(page.getUrl()) &&
        new URL(page.getUrl()).searchParams.get('windowType') === windowType,
    );
  }

  #announce(page: FakePage) {
    for (const listener of [...this.#pageListeners]) listener(page);
  }

  #host(): WindowHost {
    const windows = this;
    return {
      failureOf: (url) => windows.failureOf(url),
      get holdLoads() {
        return windows.holdLoads;
      },
      focus(window) {
        const previous = windows.#focused;
        windows.#focused = window;
        if (window && previous) previous.emit('blur');
      },
      isFocused: (window) => windows.#focused === window,
      closed: (window) => queueMicrotask(() => windows.#closed(window)),
    };
  }
}
