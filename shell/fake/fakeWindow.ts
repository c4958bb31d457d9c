/*
 * Plays windows and their pages without a browser, keeping the state and sending the events that a
 * program would see. Most requests to a window are noted in `calls` before they take effect, and
 * they throw once it is destroyed. A page load is held as one pending entry that ends by itself in
 * a microtask or by the test's hand. What windows share, such as the focus and the rule for
 * failing loads, lies with the `WindowHost` that is passed in.
 */
import { Emitter } from '../emitter';
import type {
  CloseRequest,
  NavigationRules,
  PageEvents,
  Point,
  Rect,
  ShellPage,
  ShellWindow,
  SolidPart,
  Unsubscribe,
  WindowEvents,
  WindowOptions,
} from '../index';
import { isPartAt } from '../solidParts';

/** Everything that was asked of a window or its page, in order: the method and its arguments. */
type Call = [method: string, ...args: unknown[]];

/**
 * Gives one entry per call, so its length counts the calls: for [['show'], ['setTitle', 'A']],
 * asking for 'setTitle' gives [['A']] and asking for 'show' gives [[]].
 */
function argumentsOf(calls: Call[], method: string): unknown[][] {
  return calls.filter(([name]) => name === method).map(([, ...args]) => args);
}

/** What the fake's parts need of each other. */
export interface WindowHost {
  /** An error for an address that can't be loaded; null loads it. */
  failureOf(url: string): { code: number; description: string } | null;
  /** While true, a load ends only with `page.finishLoad()` or `page.failLoad()`. */
  holdLoads: boolean;
  focus(window: FakeWindow | null): void;
  isFocused(window: FakeWindow): boolean;
  closed(window: FakeWindow): void;
}

interface PendingLoad {
  url: string;
  resolve(): void;
  reject(error: Error): void;
}

export class FakePage extends Emitter<PageEvents> implements ShellPage {
  readonly kind: 'window' | 'other';
  readonly calls: Call[] = [];
  navigationRules: NavigationRules | null = null;
  #url = '';
  #pending: PendingLoad | null = null;
  #isDestroyed = false;
  readonly #host: Pick<WindowHost, 'failureOf' | 'holdLoads'>;
  /**
   * Called at every finished load, not just the first; whoever passes it must keep count.
   */
  readonly #firstLoad: () => void;

  constructor(
    host: Pick<WindowHost, 'failureOf' | 'holdLoads'>,
    kind: 'window' | 'other' = 'window',
    firstLoad: () => void = () => {},
  ) {
    super();
    this.#host = host;
    this.kind = kind;
    this.#firstLoad = firstLoad;
  }

  called = (method: string) => argumentsOf(this.calls, method);
  isDestroyed = () => this.#isDestroyed;
  isLoading = () => this.#pending !== null;
  getUrl = () => this.#url;

  load(url: string): Promise<void> {
    this.calls.push(['load', url]);
    return this.#start(url);
  }

  loadInline(html: string): Promise<void> {
    this.calls.push(['loadInline', html]);
    // An inline document has no address of its own, so `failureOf` and `getUrl` see 'about:blank'.
    return this.#start('about:blank');
  }

  reload() {
    this.calls.push(['reload']);
    // Nobody holds this promise, so its rejection is swallowed here. A failure still reaches the
    // listeners of 'failed-load'.
    this.#start(this.#url).catch(() => {});
  }

  setNavigationRules(rules: NavigationRules) {
    this.navigationRules = rules;
  }

  droppedFile: string | null = null;
  findDroppedFile = async () => this.droppedFile;

  async printToPdf() {
    return new TextEncoder().encode('%PDF-1.7');
  }

  /** Ends the running load as the browser would. */
  finishLoad() {
    // Taken off before any event goes out: listeners find `isLoading()` false and may start the
    // next load. Without a running load this throws.
    const load = this.#take();
    // Set before the events, so that listeners read the new address. A failed load leaves the old
    // one in place.
    this.#url = load.url;
    this.emit('navigated', load.url);
    this.#firstLoad();
    this.emit('finished-load');
    load.resolve();
  }

  failLoad({ code, description }: { code: number; description: string }) {
    const load = this.#take();
    this.emit('failed-load', { code, description, url: load.url, isMainFrame: true });
    load.reject(new Error(`${description} (${code}) loading '${load.url}'`));
  }

  /** A link or script of the page asks to go elsewhere; answers whether it went. */
  navigate(url: string, { isRedirect = false } = {}): boolean {
    // Without rules every navigation is allowed. It changes the address at once, with no load and
    // no 'finished-load'.
    const isAllowed = this.navigationRules?.allowNavigation(url, { isRedirect }) ?? true;
    if (isAllowed) {
      this.#url = url;
      this.emit('navigated', url);
    }
    return isAllowed;
  }

  openWindow(url: string) {
    this.navigationRules?.onWindowRefused(url);
  }

  destroy() {
    this.#isDestroyed = true;
    // Whoever awaits the load would otherwise wait forever.
    this.#pending?.reject(new Error('The window was closed while its page loaded'));
    this.#pending = null;
  }

  #take(): PendingLoad {
    if (!this.#pending) throw new Error('The page is not loading');
    const load = this.#pending;
    this.#pending = null;
    return load;
  }

  #start(url: string): Promise<void> {
    // A page has one load at a time. The replaced one rejects its promise but emits no
    // 'failed-load'.
    this.#pending?.reject(new Error('Another load took its place'));
    return new Promise((resolve, reject) => {
      const load = { url, resolve, reject };
      this.#pending = load;
      // Ending later lets the caller attach its handlers and listeners first, and lets a test
      // still set `holdLoads` after calling `load`.
      queueMicrotask(() => {
        // The load may have been replaced, ended by the test or dropped with the window by now. A
        // held one isn't tried again when `holdLoads` turns false.
        if (this.#pending !== load || this.#host.holdLoads) return;
        const failure = this.#host.failureOf(url);
        if (failure) this.failLoad(failure);
        else this.finishLoad();
      });
    });
  }
}

export class FakeWindow extends Emitter<WindowEvents> implements ShellWindow {
  readonly calls: Call[] = [];
  readonly page: FakePage;
  title: string;
  isClickThrough: boolean;
  isContentProtected = false;
  /** Events of the main process that reached this window's page. */
  readonly received: { channel: string; payload: unknown[] }[] = [];
  #bounds: Rect;
  #isFocusable: boolean;
  #state = { visible: false, minimized: false, destroyed: false };
  readonly #closeListeners = new Set<(request: CloseRequest) => void>();
  readonly #host: WindowHost;

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    host: WindowHost,
  ) {
    super();
    this.#host = host;
    this.#bounds = { ...options.bounds };
    this.title = options.title ?? '';
    this.isClickThrough = options.clickThrough ?? false;
    // Both 'by-click' and a missing value count as focusable; only false rules it out.
    this.#isFocusable = options.focusable !== false;
    // The page reports each finished load, and this flag lets just the first one through as
    // 'ready-to-show'.
    let isFirstLoad = true;
    this.page = new FakePage(host, 'window', () => {
      if (isFirstLoad) this.emit('ready-to-show');
      isFirstLoad = false;
    });
  }

  isDestroyed = () => this.#state.destroyed;
  /**
   * Destroying leaves the `visible` flag as it was, so both are checked. A minimized window still
   * counts as visible.
   */
  isVisible = () => this.#state.visible && !this.#state.destroyed;
  isMinimized = () => this.#state.minimized;
  isFocused = () => this.#host.isFocused(this);
  getTitle = () => this.title;
  getBounds = () => ({ ...this.#bounds });

  show() {
    this.#record('show');
    this.#appear();
    this.#takeFocus();
  }

  showInactive() {
    this.#record('showInactive');
    this.#appear();
  }

  hide() {
    this.#record('hide');
    // The request is recorded either way, but a window that is already hidden sends no second
    // 'hide'.
    if (!this.#state.visible) return;
    this.#state.visible = false;
    this.#loseFocus();
    this.emit('hide');
  }

  minimize() {
    this.#record('minimize');
    this.#state.minimized = true;
    this.#loseFocus();
  }

  restore() {
    this.#record('restore');
    this.#state.minimized = false;
  }

  focus() {
    this.#record('focus');
    this.#takeFocus();
  }

  setFocusable(enabled: boolean) {
    this.#record('setFocusable', enabled);
    this.#isFocusable = enabled;
    if (!enabled) this.#loseFocus();
  }

  raise() {
    this.#record('raise');
  }

  setBounds(bounds: Rect) {
    this.#record('setBounds', bounds);
    // A copy, so that later changes to the caller's object don't move the window.
    this.#bounds = { ...bounds };
  }

  setClickThrough(enabled: boolean, options?: { forwardMoves?: boolean }) {
    // Options are recorded only when given, so a plain call compares equal to [enabled] without a
    // trailing undefined.
    this.#record('setClickThrough', enabled, ...(options ? [options] : []));
    this.isClickThrough = enabled;
  }

  setShape(parts: SolidPart[]) {
    this.#record('setShape', parts);
  }

  isSolidAt(point: Point): boolean {
    const isShown = this.isVisible() && !this.isMinimized();
    // The latest shape is read back from the recorded calls: after shapes A and B, `called` gives
    // [[A], [B]] and `parts` is B. It is null when no shape was ever set.
    const [parts = null] = this.called('setShape').at(-1) ?? [];
    return isShown && isPartAt(this.#bounds, parts as SolidPart[] | null, point);
  }

  setContentProtection(enabled: boolean) {
    this.#record('setContentProtection', enabled);
    this.isContentProtected = enabled;
  }

  close() {
    this.#record('close');
    // A refused close stays in `calls`, though the window lives on.
    if (this.agreesToClose()) this.#end();
  }

  destroy() {
    // Destroying twice is allowed, unlike the other recorded requests, which throw on a destroyed
    // window.
    if (this.#state.destroyed) return;
    this.#record('destroy');
    this.#end();
  }

  onCloseRequest(listener: (request: CloseRequest) => void): Unsubscribe {
    const own = (request: CloseRequest) => listener(request);
    this.#closeListeners.add(own);
    return () => this.#closeListeners.delete(own);
  }

  /** Asks all that listen to `onCloseRequest`, without closing the window. */
  agreesToClose(): boolean {
    let isRefused = false;
    const request = {
      preventDefault() {
        isRefused = true;
      },
    };
    // Every listener is asked, even after one has refused. No listener can take back another's
    // refusal.
    for (const listener of [...this.#closeListeners]) listener(request);
    return !isRefused;
  }

  /** The arguments of every call of one method. */
  called = (method: string) => argumentsOf(this.calls, method);

  #record(...call: Call) {
    if (this.#state.destroyed) throw new Error(`${call[0]} on a destroyed window`);
    this.calls.push(call);
  }

  #appear() {
    if (this.#state.visible) return;
    this.#state.visible = true;
    this.emit('show');
  }

  #takeFocus() {
    if (!this.#state.visible || !this.#isFocusable || this.isFocused()) return;
    // The host moves the focus and sends 'blur' to the window that had it, so that event comes
    // before this window's 'focus'.
    this.#host.focus(this);
    this.emit('focus');
  }

  #loseFocus() {
    if (!this.isFocused()) return;
    this.#host.focus(null);
    this.emit('blur');
  }

  #end() {
    // Must come before the destroyed flag is set, so that 'blur' listeners still find a live
    // window.
    this.#loseFocus();
    this.#state.destroyed = true;
    this.page.destroy();
    // The host is told before 'closed' goes out, but `FakeWindows` passes it on in a microtask, so
    // the listeners of 'closed' run first.
    this.#host.closed(this);
    this.emit('closed');
  }
}
