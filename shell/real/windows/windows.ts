/*
 * Keeps the program's windows and joins each to what the browser opens for it: a session that
 * steers its page and, where there is a desktop, a surface. Creating a window returns it at once.
 * The token in its waiting address leads the attached page and the caught surface back to it
 * later, in whichever order they come. Openings asked for while no browser runs wait in a queue.
 * The window's 'closed' event clears the entries that lead to it, whether the program or the
 * browser ended it.
 */
import type { ShellPage, ShellWindows, Unsubscribe, WindowOptions } from '../../index';
import type { Browser } from '../chromium/browser';
import type { Protocol, ProtocolSession } from '../chromium/protocol';
import type { Channels } from '../server/channels';
import type { PageServer, WaitingAddress } from '../server/pageServer';
import { Page } from './page';
import { type CaughtSurface, noSurface, type Surface, type SurfaceFinder } from './surface';
import { Window } from './window';

/** What a page has to know of its window. */
interface PageEnd {
  /** Where its channels are served. */
  address: string;
  isCut: boolean;
}

interface WindowsParts {
  pageServer: PageServer;
  channels: Channels;
  /** Null in a run without a desktop. */
  surfaces: SurfaceFinder | null;
  /** What every page with a bridge runs first. */
  pageScript(connection: PageEnd): string;
  /** Keeps windows, by the desktop's own numbers, out of all pictures of the screen. */
  leaveOutOfCaptures(windows: number[]): void;
  onClosed(window: Window): void;
}

interface OpenedPage {
  targetId: string;
  session: ProtocolSession;
}

/** A window on its way: the browser tells of its page, the desktop of its frame. */
interface Opening {
  address: WaitingAddress;
  page: Promise<OpenedPage>;
  surface: Promise<CaughtSurface> | null;
  hasPage(page: OpenedPage): void;
}

/** A window of the browser that belongs to one of ours. */
interface Target {
  window: Window;
  sessionId: string;
}

export class Windows implements ShellWindows {
  readonly #parts: WindowsParts;
  readonly #windows = new Set<Window>();
  /**
   * By the token of the address. An entry leaves when its page attaches, not when its window
   * closes, so a page that comes late is still matched and #fill can close it.
   */
  readonly #openings = new Map<string, Opening>();
  /** By the browser's name for the window's page. */
  readonly #targets = new Map<string, Target>();
  /**
   * Each listener is wrapped in an object of its own, so a function added twice is called twice,
   * and each unsubscribe removes just its own entry.
   */
  readonly #pageListeners = new Set<{ listener: (page: ShellPage) => void }>();
  readonly #surfaces = new Map<Surface, Window>();
  #lastId = 0;
  #isDark = false;
  #focused: Window | null = null;
  #browser: Browser | null = null;
  #waiting: (() => void)[] = [];

  constructor(parts: WindowsParts) {
    this.#parts = parts;
    parts.surfaces?.onFocusChanged((surface) => {
      // A surface that belongs to none of these windows counts as no focus at all, the same as
      // null.
      this.#changeFocus(surface ? (this.#surfaces.get(surface) ?? null) : null);
    });
  }

  create(options: WindowOptions): Window {
    const { pageServer, channels, pageScript } = this.#parts;
    const opening = this.#prepareOpening();
    // Filled further down, because a line needs the window and the window needs its page. The
    // page's callback looks it up only when called; without a bridge it stays null.
    let line: ReturnType<Channels['openLine']> | null = null;
    const page = new Page({
      goToFirst: opening.address.goTo,
      addDocument: (html) => pageServer.addDocument(html),
      allowOrigin: (origin) => line?.allowOrigin(origin),
    });
    page.setDark(this.#isDark);
    this.#lastId += 1;
    const window = new Window(this.#lastId, page, options, {
      isFocused: (candidate) => this.#focused === candidate,
      closeTarget: () => this.#closeTarget(window),
      protectionChanged: () => this.#tellProtected(),
    });
    this.#windows.add(window);
    let script = '';
    if (options.bridge !== false) {
      const opened = channels.openLine(window);
      line = opened;
      script = pageScript({ address: opened.address, isCut: options.transparent === true });
      window.on('closed', () => opened.close());
    }
    window.on('closed', () => {
      opening.address.remove();
      this.#forget(window);
    });
    // Listeners get the page before #fill starts to attach it. The copy keeps the round fixed when
    // one of them subscribes or unsubscribes meanwhile.
    for (const { listener } of [...this.#pageListeners]) listener(page);
    void this.#fill(opening, window, script);
    const open = () => void this.#open(opening, options);
    if (this.#browser) open();
    else this.#waiting.push(open);
    return window;
  }

  #tellProtected(): void {
    const isProtected = this.all().filter((window) => window.isContentProtected());
    // A window without a number yields an empty list, which flatMap drops: numbers 7, null and 9
    // become [7, 9].
    this.#parts.leaveOutOfCaptures(isProtected.flatMap(({ nativeId }) => nativeId ?? []));
  }

  /**
   * A new array each time, so callers such as endAll can go through it while closing windows
   * removes them from the set.
   */
  all = (): Window[] => [...this.#windows];
  getFocused = (): Window | null => this.#focused;
  get = (id: number): Window | undefined => this.all().find((window) => window.id === id);

  /** Whether the desktop has a dark look that the browser may not see. */
  setDark(isDark: boolean): void {
    this.#isDark = isDark;
    for (const window of this.#windows) window.page.setDark(isDark);
  }

  onPageCreated(listener: (page: ShellPage) => void): Unsubscribe {
    const subscription = { listener };
    this.#pageListeners.add(subscription);
    return () => {
      this.#pageListeners.delete(subscription);
    };
  }

  /** From now on the browser opens windows; those asked for earlier come first. */
  run = async (browser: Browser): Promise<void> => {
    const { protocol } = browser;
    // Both listeners are in place before the request below, since the browser may report pages as
    // soon as it gets it.
    protocol.browser.on('Target.attachedToTarget', (event: AttachedEvent) =>
      this.#attach(protocol, event),
    );
    protocol.browser.on('Target.detachedFromTarget', ({ sessionId }: { sessionId: string }) => {
      // Ending a window deletes its entry from this map during the loop, which a Map allows.
      for (const target of this.#targets.values()) {
        if (target.sessionId === sessionId) target.window.end();
      }
    });
    await protocol.browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
    // Set only after the wait, so create keeps queueing until then. The queue is emptied without a
    // pause, so no later window gets ahead of an earlier one.
    this.#browser = browser;
    for (const open of this.#waiting) open();
    this.#waiting = [];
  };

  /** The browser has ended, and every window with it. */
  endAll(): void {
    // Cleared first: a window created while the others close then waits for the next run.
    this.#browser = null;
    for (const window of this.all()) window.end();
  }

  #prepareOpening(): Opening {
    const { pageServer, surfaces } = this.#parts;
    const address = pageServer.createWaitingAddress();
    let hasPage: Opening['hasPage'] = () => {};
    // The promise runs its function at once, so hasPage is already the real resolver when the
    // opening is put together.
    const page = new Promise<OpenedPage>((resolve) => {
      hasPage = resolve;
    });
    // The finder is asked before the browser is told to open the address.
    const surface = surfaces?.catch(address.token) ?? null;
    const opening = { address, page, surface, hasPage };
    this.#openings.set(address.token, opening);
    return opening;
  }

  async #open({ address, surface }: Opening, { bounds }: WindowOptions): Promise<void> {
    if (surface) await this.#browser?.openWindow(address.url);
    else await this.#browser?.openHeadless(address.url, bounds);
  }

  /** Makes the browser's window the one that the program has created. */
  async #fill(opening: Opening, window: Window, script: string): Promise<void> {
    const { surface, page } = opening;
    // Not waited for, so a slow desktop doesn't hold up the page. A window closed in the meantime
    // takes no surface.
    const desktopSide = surface?.then((caught) => {
      if (window.isDestroyed()) return;
      const own = caught.become(window.options, window.surfaceEvents);
      this.#surfaces.set(own, window);
      window.on('closed', () => this.#surfaces.delete(own));
      window.attach(own);
    });
    if (!desktopSide) window.attach(noSurface);
    const { targetId, session } = await page;
    // Closed before its page came: #closeTarget found no target then, so the browser's window is
    // closed here.
    if (window.isDestroyed()) {
      this.#browser?.protocol.browser.tell('Target.closeTarget', { targetId });
      return;
    }
    // From here on #closeTarget and a detached session can find the window.
    this.#targets.set(targetId, { window, sessionId: session.id! });
    const { backgroundColor, scripts } = window.options;
    if (scripts === false) session.tell('Emulation.setScriptExecutionDisabled', { value: true });
    if (backgroundColor) {
      const color = parseColor(backgroundColor);
      session.tell('Emulation.setDefaultBackgroundColorOverride', { color });
    }
    await window.page.attach(session, targetId, script).catch(() => {});
  }

  #attach(protocol: Protocol, { sessionId, targetInfo }: AttachedEvent): void {
    const { targetId, url } = targetInfo;
    const session = protocol.session(sessionId);
    // The token is the last part of the path: an address ending in "/abc" gives "abc".
    const token = url.split('/').at(-1)!;
    const opening = this.#openings.get(token);
    this.#openings.delete(token);
    if (opening) {
      opening.hasPage({ targetId, session });
      return;
    }
    // Should a page open a window in spite of its guard, that window is closed at once.
    session.tell('Runtime.runIfWaitingForDebugger');
    protocol.browser.tell('Target.closeTarget', { targetId });
  }

  #closeTarget(window: Window): void {
    for (const [targetId, target] of this.#targets) {
      if (target.window !== window) continue;
      this.#browser?.protocol.browser.tell('Target.closeTarget', { targetId });
    }
  }

  #changeFocus(window: Window | null): void {
    const previous = this.#focused;
    if (previous === window) return;
    // Changed before the events go out, so a 'blur' listener that asks for the focused window gets
    // the new one.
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
    // Put off until the running code is done, so the window is already gone from all() and the
    // rest of its 'closed' listeners have had their turn.
    queueMicrotask(() => this.#parts.onClosed(window));
  }
}

interface AttachedEvent {
  sessionId: string;
  targetInfo: { targetId: string; url: string };
}

/** "#rrggbb", or "#aarrggbb" with the opacity first. */
function parseColor(text: string): { r: number; g: number; b: number; a: number } {
  // Six digits are filled up with "ff" in front, which makes them opaque: "#102030" becomes
  // "ff102030", with a = 255 / 255 = 1. "#80102030" keeps its own opacity, 128 / 255, or about
  // 0.5.
  const hex = text.slice(1).padStart(8, 'f');
  const [a, r, g, b] = [0, 2, 4, 6].map((start) =>
    Number.parseInt(hex.slice(start, start + 2), 16),
  );
  return { r: r!, g: g!, b: b!, a: a! / 255 };
}
