/**
 * The desktop layer: everything the main process needs from the machine it runs on.
 * `shell/real` drives the system's Chromium, X11 and desktop services; `shell/fake` plays a
 * chosen platform in tests. Both answer this one interface.
 */
import type { FileHandle } from 'node:fs/promises';

export type Platform = 'linux' | 'darwin' | 'win32';
export type Environment = Readonly<Record<string, string | undefined>>;

/** Device-independent pixels; the origin is the primary display's top-left corner. */
export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Rect extends Point, Size {}

/** Ends a subscription; calling it again does nothing. */
export type Unsubscribe = () => void;

/**
 * Where every page lives, in each window and at each start, so that what pages keep in their local
 * storage lasts although the port of their server changes. See `ShellApp.setPageServer`.
 */
export const pageOrigin = 'http://app.quillary.localhost';

export interface Shell {
  readonly platform: Platform;
  /** As the system numbers its own versions. */
  readonly release: string;
  readonly env: Environment;
  readonly app: ShellApp;
  readonly windows: ShellWindows;
  readonly channels: ShellChannels;
  readonly permissions: ShellPermissions;
  readonly screens: ShellScreens;
  readonly pointer: ShellPointer;
  readonly capture: ShellCapture;
  readonly dialogs: ShellDialogs;
  readonly menu: ShellMenu;
  readonly tray: ShellTray;
  readonly notifications: ShellNotifications;
  readonly links: ShellLinks;
  readonly secrets: ShellSecrets;
}

// ---------------------------------------------------------------- application

export type FolderName =
  | 'userData'
  | 'appData'
  | 'temp'
  /** For large temporary files: on many systems `temp` lies in memory. */
  | 'lastingTemp'
  | 'downloads'
  | 'documents'
  | 'resources'
  | 'application';

export interface ShellAppEvents {
  /** A quit has been asked for; windows are about to be closed. */
  'before-quit': [];
  /** One window has closed, and not because of a quit. */
  'window-closed': [ShellWindow];
  /** The last window has closed, and not because of a quit. */
  'window-all-closed': [];
  'second-instance': [];
  activate: [];
  /**
   * The browser behind the windows has ended by itself. They are about to be closed; `startAgain`
   * makes it possible to open others.
   */
  'browser-lost': [];
  /** Every window has agreed to close and the process is about to end. */
  'will-quit': [];
}

export interface ShellApp {
  readonly name: string;
  readonly version: string;
  readonly isPackaged: boolean;
  /**
   * Settles once windows can be opened; rejects with a `MissingProgramError`. The first call
   * starts the browser, so make it as soon as the folders are chosen and the lock is held, and do
   * other work meanwhile.
   */
  whenReady(): Promise<void>;
  isReady(): boolean;
  /** Starts the browser anew after it was lost; fails when that isn't possible. */
  startAgain(): Promise<void>;
  on<E extends keyof ShellAppEvents>(
    event: E,
    listener: (...payload: ShellAppEvents[E]) => void,
  ): Unsubscribe;
  /** Work that must end before the process does; each has a short limit. */
  onQuitCleanup(task: () => Promise<void> | void): Unsubscribe;
  /**
   * Asks every window for leave, and closes them only when all agree. One refusal abandons the quit
   * and leaves every window open; the code that refused calls `quit` again once its question is
   * settled. The process ends with the code, 0 when none is given.
   */
  quit(code?: number): void;
  /** Ends at once, without asking any window. */
  exit(code: number): void;
  /**
   * One lock per user-data folder; false when another instance holds it and was signalled. Rejects with an
   * `OtherSessionError`.
   */
  requestSingleInstanceLock(): Promise<boolean>;
  getFolder(name: FolderName): string;
  /** Only before the application is ready. */
  setFolder(name: 'userData', path: string): void;
  /** Only before the application is ready. */
  appendSwitch(name: string, value?: string): void;
  /** The loopback server that `pageOrigin` leads to; call it before the first page is loaded. */
  setPageServer(baseUrl: string): void;
  /**
   * A file that a page keeps in its private file system, found by what it begins with: much data goes
   * this way far faster than through a channel. Null where it can't be had, or pages have no room for `neededBytes`.
   */
  openPageFile(beginning: string, neededBytes?: number): Promise<FileHandle | null>;
  /** The process that every window belongs to: programs that capture the screen know windows by it. */
  getWindowProcessId(): number | null;
  getGpuFeatureStatus(): Promise<Record<string, string>>;
  getGpuInfo(): Promise<unknown>;
  /** Keeps the display awake until the returned function is called. */
  blockPowerSave(reason: string): Unsubscribe;
  /** Windows only: the id that groups the application's windows in the task bar. */
  setUserModelId(id: string): void;
  /** macOS only; an image that can't be loaded changes nothing. */
  setDockIcon(imagePath: string): Promise<void>;
}

/** Why the program can't start, and what the user can do. */
export class StartError extends Error {
  override readonly name: string = 'StartError';
}

/** A program that the layer can't do without is not installed. */
export class MissingProgramError extends StartError {
  override readonly name = 'MissingProgramError';

  constructor(
    readonly program: string,
    readonly hint: string,
  ) {
    super(`${program} is not installed. ${hint}`);
  }
}

/** Windows need a desktop, and there is none. */
export class NoDisplayError extends StartError {
  override readonly name = 'NoDisplayError';

  constructor(cause?: unknown) {
    super(
      'No display to open windows on. Start Quillary from a desktop, or try it on a virtual one (package xvfb): xvfb-run -a npm start',
      { cause },
    );
  }
}

/** The same user has started it on another desktop, where its windows stay. */
export class OtherSessionError extends StartError {
  override readonly name = 'OtherSessionError';

  constructor() {
    super('Quillary is running in another session. Quit it there first.');
  }
}

/** A Wayland desktop shows our windows only through its X server. */
export class NoXwaylandError extends StartError {
  override readonly name = 'NoXwaylandError';

  constructor() {
    super(
      'Quillary’s windows need Xwayland, which this desktop doesn’t run. Install it (package xwayland), and log in again.',
    );
  }
}

// -------------------------------------------------------------------- windows

export interface WindowOptions {
  bounds: Rect;
  minSize?: Size;
  maxSize?: Size;
  title?: string;
  /** Title changes of the page are ignored. */
  fixedTitle?: boolean;
  /** Linux shows the icon that the page names. */
  iconPath?: string;
  frame?: boolean;
  transparent?: boolean;
  shadow?: boolean;
  resizable?: boolean;
  /** 'by-click': it gets the keys when it is clicked or told to take them, not when it appears. */
  focusable?: boolean | 'by-click';
  skipTaskbar?: boolean;
  /** 'screen-saver' stands above 'floating'. */
  alwaysOnTop?: false | 'floating' | 'status' | 'screen-saver';
  allWorkspaces?: boolean;
  backgroundColor?: string;
  /** The window shows the application menu strip when Alt is pressed. */
  menuStrip?: boolean;
  /** The page gets the bridge; false for inline documents of our own. */
  bridge?: boolean;
  /** False for a document from elsewhere: its scripts don't run. */
  scripts?: boolean;
  /** Mouse input goes to whatever lies below. */
  clickThrough?: boolean;
  /** macOS only: the title bar is hidden and its buttons stand here. */
  windowButtonsAt?: Point;
}

/** A rounded rectangle of a transparent window that can be seen and clicked. */
export interface SolidPart extends Rect {
  radius: number;
  /** Of its edge, as "#rrggbb". */
  color?: string;
}

export interface WindowEvents {
  'ready-to-show': [];
  show: [];
  hide: [];
  focus: [];
  blur: [];
  closed: [];
}

export interface CloseRequest {
  preventDefault(): void;
}

export interface ShellWindow {
  readonly id: number;
  readonly page: ShellPage;
  isDestroyed(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
  isFocused(): boolean;
  show(): void;
  showInactive(): void;
  hide(): void;
  minimize(): void;
  restore(): void;
  focus(): void;
  /** Linux: whether the window may have the keys. One that has them gives them back. */
  setFocusable(enabled: boolean): void;
  raise(): void;
  /** Asks the window to close; `onCloseRequest` may refuse. */
  close(): void;
  /** Closes it without asking. */
  destroy(): void;
  /** What the task bar shows: the page's title, unless it is fixed. */
  getTitle(): string;
  getBounds(): Rect;
  setBounds(bounds: Rect): void;
  setClickThrough(enabled: boolean, options?: { forwardMoves?: boolean }): void;
  /**
   * Linux, where windows can't be blended with what lies below: leaves only these parts of a
   * transparent window, in pixels of its page. A page with the bridge tells its own.
   */
  setShape(parts: SolidPart[]): void;
  /** Whether something of the window is shown at this point of the screen. */
  isSolidAt(point: Point): boolean;
  /** Leaves the window out of screen captures, where `ShellCapture.canLeaveWindowsOut`. */
  setContentProtection(enabled: boolean): void;
  on<E extends keyof WindowEvents>(
    event: E,
    listener: (...payload: WindowEvents[E]) => void,
  ): Unsubscribe;
  onCloseRequest(listener: (request: CloseRequest) => void): Unsubscribe;
}

export interface LoadFailure {
  code: number;
  description: string;
  url: string;
  isMainFrame: boolean;
}

export interface PageEvents {
  'finished-load': [];
  'failed-load': [failure: LoadFailure];
  crashed: [details: { reason: string }];
  navigated: [url: string];
}

export interface NavigationRules {
  /** Answers whether the page may go to `url`. */
  allowNavigation(url: string, details: { isRedirect: boolean }): boolean;
  /** A page asked for a new window. It never gets one; this only reports the wish. */
  onWindowRefused(url: string): void;
}

export interface ShellPage {
  readonly kind: 'window' | 'other';
  isDestroyed(): boolean;
  isLoading(): boolean;
  getUrl(): string;
  /** Rejects when the main document can't be loaded. */
  load(url: string): Promise<void>;
  loadInline(html: string): Promise<void>;
  reload(): void;
  setNavigationRules(rules: NavigationRules): void;
  /** Where the file lies that was last dropped into the page; null without one. */
  findDroppedFile(): Promise<string | null>;
  /** On A4. */
  printToPdf(): Promise<Uint8Array>;
  on<E extends keyof PageEvents>(
    event: E,
    listener: (...payload: PageEvents[E]) => void,
  ): Unsubscribe;
}

export interface ShellWindows {
  /** The window is created hidden; it is usable at once, what it is told is carried out in order. */
  create(options: WindowOptions): ShellWindow;
  /** Live windows, oldest first. */
  all(): ShellWindow[];
  getFocused(): ShellWindow | null;
  onPageCreated(listener: (page: ShellPage) => void): Unsubscribe;
}

// ------------------------------------------------------------------- channels

/**
 * Named messages between pages and the main process. Arguments are copied; `undefined` stays
 * apart from `null`, byte arrays stay byte arrays. Messages of one page arrive in order, and an
 * event sent before a reply arrives before it.
 */
export interface ShellChannels {
  handle(
    channel: string,
    handler: (sender: ShellWindow, ...args: unknown[]) => unknown | Promise<unknown>,
  ): Unsubscribe;
  on(channel: string, listener: (sender: ShellWindow, ...args: unknown[]) => void): Unsubscribe;
  /** The page waits for the answer, so the handler can't be asynchronous. */
  handleSync(
    channel: string,
    handler: (sender: ShellWindow, ...args: unknown[]) => unknown,
  ): Unsubscribe;
  send(target: ShellWindow, channel: string, ...payload: unknown[]): void;
  broadcast(channel: string, ...payload: unknown[]): void;
}

export interface MediaAccessRequest {
  window: ShellWindow | null;
  permission: string;
  isMainFrame: boolean;
  documentUrl: string;
  requestingUrl: string;
  securityOrigins: string[];
}

export interface ShellPermissions {
  /** Decides who may use microphone, camera and screen; without a rule nobody may. */
  setMediaAccessRule(rule: (request: MediaAccessRequest) => boolean): void;
  /** Which source a page's own screen-capture request gets; null refuses. */
  setDisplayCaptureRule(
    rule: (
      request: Omit<MediaAccessRequest, 'permission'> & { videoRequested: boolean },
    ) => Promise<{ id: string; name: string } | null>,
  ): void;
  getMediaAccessStatus(kind: 'camera' | 'microphone' | 'screen'): string;
  /** macOS asks the user the first time; true elsewhere. */
  askForMicrophone(): Promise<boolean>;
  /** macOS only; true elsewhere. */
  isTrustedAccessibilityClient(prompt: boolean): boolean;
}

// --------------------------------------------------------- screens and pointer

export interface Display {
  id: number;
  bounds: Rect;
  /** Without task bars and docks. */
  workArea: Rect;
  scaleFactor: number;
}

export interface ShellScreens {
  all(): Display[];
  primary(): Display;
  nearestTo(point: Point): Display;
  /** The display that shares the largest area with the rectangle. */
  matching(rect: Rect): Display;
  /** From pixels of the screen. */
  toDip(point: Point): Point;
  onChanged(listener: () => void): Unsubscribe;
}

export interface MouseButtonEvent {
  type: 'down' | 'up';
  /** 1 left, 2 right, 3 middle. */
  button: number;
  /** Physical pixels of the X screen on Linux. */
  position: Point;
}

export interface ShellPointer {
  /** Cheap enough for 30 calls a second. */
  getPosition(): Point;
  /** Buttons and moves anywhere on the screen, also over other programs. */
  watchMouse(listeners: {
    onButton(event: MouseButtonEvent): void;
    onMove?(position: Point): void;
    onError?(error: Error): void;
  }): Unsubscribe;
  /**
   * The kind of cursor shown now, by its name in style sheets; null for what the system
   * doesn't tell. It is up to date soon after the first question.
   */
  getCursorName(): string | null;
}

// -------------------------------------------------------------------- capture

export interface ScreenSource {
  /** "screen:<display id>:0" or "window:<X window id>:0". */
  id: string;
  name: string;
  displayId: string;
  /** PNG data URLs, or null when none was asked for or none could be made. */
  thumbnail: string | null;
  appIcon: string | null;
}

export interface ShellCapture {
  /** Whether a window can be kept out of the picture of a screen. */
  canLeaveWindowsOut(): Promise<boolean>;
  /**
   * Whether the desktop itself asks what to capture, each time anew. The pointer is then in the
   * picture, and nothing tells where it or a window is.
   */
  readonly asksUser: boolean;
  /**
   * Whether something at this place may be in the picture that the user has chosen last on such a desktop;
   * true when nobody can tell.
   */
  mayShow(place: Rect): boolean;
  /**
   * Where a window is now, without the shadow that it draws, in pixels of the X screen; null when it is
   * gone, and on other systems.
   */
  findWindow(id: number): Promise<Rect | null>;
  /** Whether the pointer is on this window or on what it has opened, and not on another one above it. */
  isPointerOn(window: number): Promise<boolean>;
  listSources(options: {
    types: ('screen' | 'window')[];
    thumbnailSize?: Size;
    appIcons?: boolean;
  }): Promise<ScreenSource[]>;
}

// -------------------------------------------------------------------- dialogs

export interface MessageBoxOptions {
  kind: 'info' | 'warning' | 'error' | 'question';
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultId?: number;
  /** The answer when the box is dismissed. */
  cancelId?: number;
  parent?: ShellWindow | null;
}

export interface FileFilter {
  name: string;
  /** Without the point; "*" matches everything. */
  extensions: string[];
}

export interface FileDialogOptions {
  title: string;
  defaultPath?: string;
  filters?: FileFilter[];
  /** The window that asks: the dialog stays above it, and there is only one at a time. */
  parent: ShellWindow | null;
  /**
   * The dialog comes after long work. A user who works in another program by then keeps the keyboard.
   */
  isUnexpected?: boolean;
}

export interface ShellDialogs {
  /** Answers the index of the chosen button. */
  showMessageBox(options: MessageBoxOptions): Promise<number>;
  /**
   * Null when dismissed, or while the same window already shows another dialog. The same holds for
   * `chooseFolder` and `saveFile`.
   */
  openFile(options: FileDialogOptions): Promise<string | null>;
  chooseFolder(options: FileDialogOptions): Promise<string | null>;
  /** Asks before an existing file is chosen. */
  saveFile(options: FileDialogOptions): Promise<string | null>;
}

// -------------------------------------------------------------- menu and tray

export type MenuRole =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'close'
  | 'zoom'
  | 'front';

export type MenuItem =
  | { type: 'separator' }
  | { type: 'role'; role: MenuRole; label?: string; accelerator?: string }
  | { type: 'item'; label: string; accelerator?: string; run: () => void }
  | { type: 'submenu'; label: string; items: MenuItem[] };

export interface ShellMenu {
  setApplicationMenu(menus: MenuItem[]): void;
}

export interface TrayIcon {
  setImage(imagePath: string): void;
  setTooltip(text: string): void;
  setMenu(items: MenuItem[]): void;
  onClick(listener: () => void): Unsubscribe;
  /** Whether the desktop has a place for such icons. */
  isShown(): Promise<boolean>;
  destroy(): void;
}

export interface ShellTray {
  create(imagePath: string): TrayIcon;
}

export interface ShellNotifications {
  /** Stays until it is clicked or taken back; null where the desktop shows none. */
  show(options: {
    title: string;
    text: string;
    iconPath?: string;
    onClick(): void;
    /** It has gone without a click: the user, or the desktop, has closed it. */
    onDismissed(): void;
  }): Promise<Unsubscribe | null>;
}

// ---------------------------------------------------------- links and secrets

export interface ShellLinks {
  /** Hands an address to the system; rejects when it is refused. */
  openExternal(url: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  openFolder(path: string): Promise<void>;
}

export interface ShellSecrets {
  isAvailable(): Promise<boolean>;
  read(key: string): Promise<string | null>;
  write(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
}
