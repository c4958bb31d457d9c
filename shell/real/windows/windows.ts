import type { ShellPage, ShellWindows, Unsubscribe, WindowOptions } from '../../index';
import type { Browser } from '../chromium/browser';
import type { Channels } from '../server/channels';
import type { PageServer } from '../server/pageServer';
import { Page } from './page';
import { noSurface, type Surface, type SurfaceEvents } from './surface';
import { Window } from './window';

/** Finds the desktop's side of the browser's windows; absent in a run without a desktop. */
export interface SurfaceFinder {
  /** The window that the browser opens for this token, hidden before it appears. */
  find(token: string, options: WindowOptions, events: SurfaceEvents): Promise<Surface>;
  onFocusChanged(listener: (surface: Surface | null) => void): void;
}

export interface WindowsParts {
  pageServer: PageServer;
  channels: Channels;
  /** What every page with a bridge runs first, for a given address of its channels. */
  pageScript(address: string): string;
  onAllClosed(): void;
}

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
}

interface Opening {
  window: Window;
  script: string;
}

/** A window of the browser that belongs to one of ours. */
interface Target {
  window: Window;
  sessionId: string;
}

export class Windows implements ShellWindows {
  readonly #parts: WindowsParts;
  readonly #windows = new Set<Window>();
  readonly #openings = new Map<string, Opening>();
  /** By the browser's name for the window's page. */
  readonly #targets = new Map<string, Target>();
  readonly #pageListeners = new Set<{ listener: (page: ShellPage) => void }>();
  readonly #surfaces = new Map<Surface, Window>();
  #lastId = 0;
  #focused: Window | null = null;
  #running: { browser: Browser; surfaces: SurfaceFinder | null } | null = null;
  #waiting: (() => void)[] = [];

  constructor(parts: WindowsParts) {
    this.#parts = parts;
  }

  create(options: WindowOptions): Window {
    const { pageServer, channels, pageScript } = this.#parts;
    const waiting = pageServer.createWaitingAddress();
    const line: { allowOrigin(origin: string): void }[] = [];
    const page = new Page({
      goToFirst: waiting.goTo,
      addDocument: (html) => pageServer.addDocument(html),
      allowOrigin: (origin) => line[0]?.allowOrigin(origin),
    });
    this.#lastId += 1;
    const window = new Window(this.#lastId, page, options, {
      isFocused: (candidate) => this.#focused === candidate,
      closeTarget: () => this.#closeTarget(window),
    });
    this.#windows.add(window);
    let script = '';
    if (options.bridge !== false) {
      const opened = channels.openLine(window);
      line.push(opened);
      script = pageScript(opened.address);
      window.on('closed', () => opened.close());
    }
    window.on('closed', () => {
      waiting.remove();
      this.#openings.delete(waiting.token);
      this.#forget(window);
    });
    this.#openings.set(waiting.token, { window, script });
    for (const { listener } of [...this.#pageListeners]) listener(page);
    const open = () => void this.#open(window, waiting.token, waiting.url);
    if (this.#running) open();
    else this.#waiting.push(open);
    return window;
  }

  all = (): Window[] => [...this.#windows];
  getFocused = (): Window | null => this.#focused;
  get = (id: number): Window | undefined => this.all().find((window) => window.id === id);

  onPageCreated(listener: (page: ShellPage) => void): Unsubscribe {
    const subscription = { listener };
    this.#pageListeners.add(subscription);
    return () => {
      this.#pageListeners.delete(subscription);
    };
  }

  /** From now on the browser opens windows; those asked for earlier come first. */
  async run(browser: Browser, surfaces: SurfaceFinder | null): Promise<void> {
    const { protocol } = browser;
    protocol.browser.on('Target.attachedToTarget', (event: AttachedEvent) => this.#attach(event));
    protocol.browser.on('Target.detachedFromTarget', ({ sessionId }: { sessionId: string }) => {
      for (const target of this.#targets.values()) {
        if (target.sessionId === sessionId) target.window.end();
      }
    });
    surfaces?.onFocusChanged((surface) => {
      this.#changeFocus(surface ? (this.#surfaces.get(surface) ?? null) : null);
    });
    this.#running = { browser, surfaces };
    await protocol.browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
    for (const open of this.#waiting) open();
    this.#waiting = [];
  }

  /** The browser has ended, and every window with it. */
  endAll(): void {
    for (const window of this.all()) window.end();
  }

  async #open(window: Window, token: string, url: string): Promise<void> {
    const { browser, surfaces } = this.#running!;
    if (window.isDestroyed()) return;
    if (surfaces) {
      const finding = surfaces.find(token, window.options, window.surfaceEvents);
      await browser.openWindow(url);
      const surface = await finding;
      if (window.isDestroyed()) return;
      this.#surfaces.set(surface, window);
      window.attach(surface);
      window.on('closed', () => this.#surfaces.delete(surface));
    } else {
      await browser.openHeadless(url, window.options.bounds);
      window.attach(noSurface);
    }
  }

  #attach({ sessionId, targetInfo }: AttachedEvent): void {
    const { protocol } = this.#running!.browser;
    const session = protocol.session(sessionId);
    const token = targetInfo.url.split('/').at(-1)!;
    const opening = this.#openings.get(token);
    this.#openings.delete(token);
    if (!opening || opening.window.isDestroyed()) {
      // Something in a page got past its guard, or the window was given up meanwhile.
      session.tell('Runtime.runIfWaitingForDebugger');
      protocol.browser.tell('Target.closeTarget', { targetId: targetInfo.targetId });
      return;
    }
    const { window, script } = opening;
    this.#targets.set(targetInfo.targetId, { window, sessionId });
    const { backgroundColor } = window.options;
    if (backgroundColor) {
      const color = parseColor(backgroundColor);
      session.tell('Emulation.setDefaultBackgroundColorOverride', { color });
    }
    window.page.attach(session, targetInfo.targetId, script).catch(() => {});
  }

  #closeTarget(window: Window): void {
    for (const [targetId, target] of this.#targets) {
      if (target.window !== window) continue;
      this.#running?.browser.protocol.browser.tell('Target.closeTarget', { targetId });
    }
  }

  #changeFocus(window: Window | null): void {
    const previous = this.#focused;
    if (previous === window) return;
    this.#focused = window;
    previous?.emit('blur');
    window?.emit('focus');
  }

  #forget(window: Window): void {
    this.#windows.delete(window);
    if (this.#focused === window) this.#focused = null;
    for (const [targetId, target] of this.#targets) {
      if (target.window === window) this.#targets.delete(targetId);
    }
    if (this.#windows.size === 0) queueMicrotask(() => this.#parts.onAllClosed());
  }
}

interface AttachedEvent {
  sessionId: string;
  targetInfo: TargetInfo;
}

/** "#rrggbb", or "#aarrggbb" with the opacity first. */
function parseColor(text: string): { r: number; g: number; b: number; a: number } {
  const hex = text.slice(1).padStart(8, 'f');
  const [a, r, g, b] = [0, 2, 4, 6].map((start) =>
    Number.parseInt(hex.slice(start, start + 2), 16),
  );
  return { r: r!, g: g!, b: b!, a: a! / 255 };
}
