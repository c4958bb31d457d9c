import { Emitter } from '../../emitter';
import type { NavigationRules, PageEvents, ShellPage } from '../../index';
import { droppedFileName } from '../../page/layerChannels';
import type { ProtocolSession } from '../chromium/protocol';
import { readFailure } from './loadFailure';

interface Load {
  url: string;
  /** The browser has begun to show what was loaded. */
  isCommitted: boolean;
  /** Why it failed; the browser then shows a page of its own, which has to come first. */
  failure: string | null;
  resolve(): void;
  reject(error: Error): void;
}

interface Frame {
  id: string;
  parentId?: string;
  url: string;
  urlFragment?: string;
  unreachableUrl?: string;
}

interface InternalEvents extends PageEvents {
  painted: [];
  /** What it shows is about to be replaced. */
  leaving: [];
  /** The browser has asked the page whether it may be left: the user closes its window. */
  'asked-to-leave': [];
}

interface PageParts {
  /** Sends the new window from where it waits to its first address. */
  goToFirst(url: string): void;
  /** Serves a document of our own. */
  addDocument(html: string): { url: string; remove(): void };
  /** Lets pages of this origin use the channels. */
  allowOrigin(origin: string): void;
}

/** A letter pressed with Ctrl, and what the browser calls its effect on a text. */
export interface EditingKeys {
  key: string;
  isShifted: boolean;
  command: string;
}

/** The only failure after which the page stays as it was. */
const aborted = 'net::ERR_ABORTED';

/** Inches. */
const a4 = { paperWidth: 8.27, paperHeight: 11.69 };

const ctrlModifier = 2;
const shiftModifier = 8;

function withoutFragment(url: string): string {
  return url.split('#')[0]!;
}

/** Emits more than the interface tells: `painted`, `leaving` and `asked-to-leave` are for its window. */
export class Page extends Emitter<InternalEvents> implements ShellPage {
  readonly kind = 'window';
  readonly #parts: PageParts;
  #session: ProtocolSession | null = null;
  #mainFrame = '';
  #url = '';
  #load: Load | null = null;
  #isLoading = false;
  #hasLeftStart = false;
  #isDestroyed = false;
  #isReloading = false;
  #hasCrashed = false;
  #isDark = false;
  #rules: NavigationRules | null = null;
  #document: { remove(): void } | null = null;

  constructor(parts: PageParts) {
    super();
    this.#parts = parts;
  }

  isDestroyed = () => this.#isDestroyed;
  isLoading = () => this.#isLoading;
  getUrl = () => this.#url;

  load(url: string): Promise<void> {
    return new Promise((resolve, reject) => {
      if (this.#isDestroyed) {
        reject(new Error('The window is closed'));
        return;
      }
      this.#load?.reject(new Error('Another load took its place'));
      this.#load = { url, isCommitted: false, failure: null, resolve, reject };
      this.#isLoading = true;
      this.#parts.allowOrigin(URL.canParse(url) ? new URL(url).origin : '');
      this.#go(this.#load);
    });
  }

  async loadInline(html: string): Promise<void> {
    this.#document?.remove();
    const document = this.#parts.addDocument(html);
    this.#document = document;
    await this.load(document.url);
  }

  reload(): void {
    // A page whose process has crashed can't reload itself; it has to be loaded from here.
    if (this.#hasCrashed) {
      this.load(this.#url).catch(() => {});
      return;
    }
    this.#isReloading = true;
    this.emit('leaving');
    this.#session?.tell('Page.reload');
  }

  /** As if the user had pressed them: the page may take them, else they edit the text in focus. */
  pressEditingKeys({ key, isShifted, command }: EditingKeys): void {
    const code = key.toUpperCase();
    const event = {
      modifiers: ctrlModifier | (isShifted ? shiftModifier : 0),
      key: isShifted ? code : key,
      code: `Key${code}`,
      windowsVirtualKeyCode: code.charCodeAt(0),
    };
    this.#session?.tell('Input.dispatchKeyEvent', {
      type: 'rawKeyDown',
      ...event,
      commands: [command],
    });
    this.#session?.tell('Input.dispatchKeyEvent', { type: 'keyUp', ...event });
  }

  /** For a desktop whose dark look the browser doesn't see. */
  setDark(isDark: boolean): void {
    if (isDark === this.#isDark) return;
    this.#isDark = isDark;
    if (this.#session) this.#tellColors(this.#session);
  }

  #tellColors(session: ProtocolSession): void {
    // Without a value it goes back to what the browser sees.
    const feature = { name: 'prefers-color-scheme', value: this.#isDark ? 'dark' : '' };
    session.tell('Emulation.setEmulatedMedia', { features: [feature] });
  }

  setNavigationRules(rules: NavigationRules): void {
    this.#rules = rules;
  }

  refuseWindow(url: string): void {
    this.#rules?.onWindowRefused(url);
  }

  async findDroppedFile(): Promise<string | null> {
    if (!this.#session) return null;
    const { result } = await this.#session.send<{ result: { objectId?: string } }>(
      'Runtime.evaluate',
      { expression: droppedFileName },
    );
    if (!result.objectId) return null;
    const file = { objectId: result.objectId };
    return (await this.#session.send<{ path: string }>('DOM.getFileInfo', file)).path || null;
  }

  async printToPdf(): Promise<Uint8Array> {
    if (!this.#session) throw new Error('The window has no page yet');
    const { data } = await this.#session.send<{ data: string }>('Page.printToPDF', {
      printBackground: true,
      ...a4,
    });
    return new Uint8Array(Buffer.from(data, 'base64'));
  }

  /** The browser has made the page; it waits until everything here is told. */
  async attach(session: ProtocolSession, mainFrame: string, script: string): Promise<void> {
    this.#mainFrame = mainFrame;
    this.#listen(session);
    session.tell('Page.enable');
    session.tell('Inspector.enable');
    session.tell('Page.setLifecycleEventsEnabled', { enabled: true });
    session.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
    if (this.#isDark) this.#tellColors(session);
    if (script) session.tell('Page.addScriptToEvaluateOnNewDocument', { source: script });
    await session.send('Runtime.runIfWaitingForDebugger');
    this.#session = session;
    if (this.#load) this.#go(this.#load);
  }

  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#document?.remove();
    this.#load?.reject(new Error('The window was closed while its page loaded'));
    this.#load = null;
  }

  #listen(session: ProtocolSession): void {
    session.on('Page.frameNavigated', ({ frame }: { frame: Frame }) => {
      if (frame.id === this.#mainFrame) this.#commit(session, frame);
    });
    session.on(
      'Page.navigatedWithinDocument',
      ({ frameId, url }: { frameId: string; url: string }) => {
        if (frameId === this.#mainFrame) this.#url = url;
      },
    );
    session.on('Page.lifecycleEvent', ({ frameId, name }: { frameId: string; name: string }) => {
      if (frameId !== this.#mainFrame) return;
      if (name === 'firstContentfulPaint') this.emit('painted');
      if (name === 'load') this.#finish();
    });
    session.on('Page.javascriptDialogOpening', ({ type }: { type: string }) => {
      if (type !== 'beforeunload') return;
      const isOwnWish = this.#isReloading || (this.#load !== null && !this.#load.isCommitted);
      session.tell('Page.handleJavaScriptDialog', { accept: isOwnWish });
      if (!isOwnWish) this.emit('asked-to-leave');
    });
    session.on('Inspector.targetCrashed', () => {
      this.#load?.reject(new Error('The page crashed while it loaded'));
      this.#load = null;
      this.#isLoading = false;
      this.#hasCrashed = true;
      this.emit('crashed', { reason: 'crashed' });
    });
    session.on('Fetch.requestPaused', (paused: PausedRequest) => {
      if (this.#mayGo(paused)) {
        session.tell('Fetch.continueRequest', { requestId: paused.requestId });
      } else {
        session.tell('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Aborted' });
      }
    });
  }

  #mayGo({ frameId, request, redirectedRequestId }: PausedRequest): boolean {
    if (frameId !== this.#mainFrame || this.#isReloading) return true;
    if (this.#load && !this.#load.isCommitted) {
      const isAsked = withoutFragment(this.#load.url) === withoutFragment(request.url);
      if (isAsked || this.#url === '') return true;
    }
    const isRedirect = redirectedRequestId !== undefined;
    return this.#rules?.allowNavigation(request.url, { isRedirect }) ?? true;
  }

  #commit(session: ProtocolSession, frame: Frame): void {
    this.#isReloading = false;
    this.#hasCrashed = false;
    if (frame.unreachableUrl) {
      this.#showFailure(session);
      return;
    }
    this.#isLoading = true;
    if (this.#load) this.#load.isCommitted = true;
    this.#url = frame.url + (frame.urlFragment ?? '');
    // Without a sign of use the browser doesn't ask a page before it closes its window.
    session.tell('Runtime.evaluate', { expression: '0', userGesture: true });
    this.emit('navigated', this.#url);
  }

  #finish(): void {
    if (!this.#isLoading || (this.#load && !this.#load.isCommitted)) return;
    this.#isLoading = false;
    const load = this.#load;
    this.#load = null;
    this.emit('finished-load');
    load?.resolve();
  }

  #go(load: Load): void {
    if (!this.#session) return;
    if (this.#hasLeftStart) void this.#navigate(this.#session, load);
    else {
      this.#hasLeftStart = true;
      this.#parts.goToFirst(load.url);
    }
  }

  async #navigate(session: ProtocolSession, load: Load): Promise<void> {
    this.emit('leaving');
    try {
      const { errorText } = await session.send<{ errorText?: string }>('Page.navigate', {
        url: load.url,
      });
      if (errorText === aborted) this.#fail(load, errorText);
      else if (errorText) load.failure = errorText;
    } catch (error) {
      this.#fail(load, error instanceof Error ? error.message : String(error));
    }
  }

  /** The browser shows its own page about a failure. */
  #showFailure(session: ProtocolSession): void {
    const load = this.#load;
    if (!load) return;
    if (load.failure) this.#fail(load, load.failure);
    // The browser doesn't tell why the first address failed, so it is loaded once more.
    else void this.#navigate(session, load);
  }

  #fail(load: Load, reason: string): void {
    if (this.#load !== load) return;
    this.#load = null;
    this.#isLoading = false;
    const { code, description } = readFailure(reason);
    this.emit('failed-load', { code, description, url: load.url, isMainFrame: true });
    load.reject(new Error(`${description} (${code}) loading '${load.url}'`));
  }
}

interface PausedRequest {
  requestId: string;
  frameId: string;
  request: { url: string };
  redirectedRequestId?: string;
}
