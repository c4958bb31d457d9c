import x11, { type ReplyHandler, type XClient, type XDisplay, type XEvent } from 'x11';
import type { Unsubscribe } from '../../index';
import { connectToDisplay } from './connectToDisplay';

export type { XEvent } from 'x11';

const atomNames = [
  'UTF8_STRING',
  'WM_PROTOCOLS',
  'WM_STATE',
  'WM_CHANGE_STATE',
  'WM_DELETE_WINDOW',
  'WM_TAKE_FOCUS',
  '_GTK_FRAME_EXTENTS',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_CLIENT_LIST',
  '_NET_FRAME_EXTENTS',
  '_NET_REQUEST_FRAME_EXTENTS',
  '_NET_SUPPORTING_WM_CHECK',
  '_NET_WM_ALLOWED_ACTIONS',
  '_NET_WM_CM_S0',
  '_NET_WM_DESKTOP',
  '_NET_WM_ICON',
  '_NET_WM_NAME',
  '_NET_WM_PID',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_SKIP_PAGER',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_STATE_STICKY',
  '_NET_WM_USER_TIME',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WM_WINDOW_TYPE_DIALOG',
  '_NET_WORKAREA',
  '_QUILLARY_SEEN',
  '_XSETTINGS_S0',
  '_XSETTINGS_SETTINGS',
  '_XROOTPMAP_ID',
] as const;

/** These have the same number on every server. */
const fixedAtoms = {
  ATOM: 4,
  CARDINAL: 6,
  RESOURCE_MANAGER: 23,
  STRING: 31,
  WINDOW: 33,
  WM_CLASS: 67,
  WM_HINTS: 35,
  WM_NAME: 39,
  WM_NORMAL_HINTS: 40,
  WM_SIZE_HINTS: 41,
  WM_TRANSIENT_FOR: 68,
} as const;

export type AtomName = (typeof atomNames)[number] | keyof typeof fixedAtoms;

/** As if the user had asked for it: what a program asks for itself is often refused. */
const fromPager = 2;

export const eventMask = {
  structureNotify: 0x20000,
  substructureNotify: 0x80000,
  substructureRedirect: 0x100000,
  focusChange: 0x200000,
  propertyChange: 0x400000,
} as const;

type Callback<T> = (error: Error | null | undefined, result: T) => unknown;

/** Waits for the answer to a request, also to one of an extension. */
export function answer<T>(send: (callback: Callback<T>) => void): Promise<T> {
  return new Promise((resolve, reject) => {
    send((error, result) => {
      if (error) reject(error);
      else resolve(result);
      // The error is dealt with.
      return true;
    });
  });
}

/**
 * One connection to the X server for everything the desktop layer does with it. Windows of the
 * browser can go at any moment, so an error about a single request is never fatal: `tell` ignores
 * it, `ask` rejects.
 */
export class X11Connection {
  readonly root: number;
  readonly rootDepth: number;
  readonly rootVisual: number;
  /** For windows through which others are seen; null where there are none. */
  readonly transparentVisual: number | null;
  readonly rootSize: { width: number; height: number };
  readonly #client: XClient;
  readonly #ownDigits: number;
  readonly #atoms = new Map<string, number>(Object.entries(fixedAtoms));
  readonly #listeners = new Map<number, Set<(event: XEvent) => void>>();

  private constructor(display: XDisplay) {
    this.#client = display.client;
    this.#ownDigits = display.resource_mask;
    const [screen] = display.screen;
    this.root = screen!.root;
    this.rootDepth = screen!.root_depth;
    this.rootVisual = screen!.root_visual;
    this.transparentVisual = Number(Object.keys(screen!.depths[32] ?? {})[0]) || null;
    this.rootSize = { width: screen!.pixel_width, height: screen!.pixel_height };
    this.#client.on('event', (event) => {
      // Extensions name the window in a field of their own.
      const window = event.wid ?? (event.window as number);
      for (const listener of [...(this.#listeners.get(window) ?? [])]) listener(event);
    });
  }

  static async open(display: string): Promise<X11Connection> {
    const { socket: stream, key } = await connectToDisplay(display);
    const auth = { name: key?.name ?? '', data: key?.data.toString('latin1') ?? '' };
    const opened = await new Promise<XDisplay>((resolve, reject) => {
      const options = { display: ':0', stream, auth, bufferRequests: true };
      const client = x11.createClient(options, (error, result) => {
        if (error) reject(error);
        else resolve(result);
      });
      client.on('error', () => {});
    });
    const connection = new X11Connection(opened);
    await Promise.all(
      atomNames.map(async (name) => {
        connection.#atoms.set(name, await connection.ask<number>('InternAtom', false, name));
      }),
    );
    return connection;
  }

  atom(name: AtomName): number {
    return this.#atoms.get(name)!;
  }

  newId(): number {
    return this.#client.AllocID();
  }

  /** Whether one client of the server has made both windows. */
  haveSameMaker(one: number, other: number): boolean {
    return ((one ^ other) & ~this.#ownDigits) === 0;
  }

  /** Sends a request that has no answer. */
  tell(request: string, ...args: unknown[]): void {
    (this.#client[request] as (...args: unknown[]) => void)(...args);
  }

  /** Sends a request and waits for its answer. */
  ask<T>(request: string, ...args: unknown[]): Promise<T> {
    return answer((callback) => this.tell(request, ...args, callback));
  }

  /** Waits until the server has done everything that it was told. */
  async drawn(): Promise<void> {
    await this.ask('GetInputFocus');
  }

  /** An extension of the server, or null when it has none of that name. */
  extension<T>(name: string): Promise<T | null> {
    return new Promise((resolve) => {
      this.#client.require(name, (error, result) => resolve(error ? null : (result as T)));
    });
  }

  /** For requests that the package doesn't know; answers the reply after its first 8 bytes. */
  askRaw(packet: Buffer): Promise<Buffer> {
    return answer((callback) => {
      this.#sendRaw(packet, [(body) => body, callback as Callback<unknown>]);
    });
  }

  /** For a request whose replies go on until the connection closes; each comes after its first 8 bytes. */
  followRaw(packet: Buffer, onReply: (body: Buffer) => void): void {
    const handler: ReplyHandler = [
      (body) => {
        // The package would keep all of them.
        handler[3] = undefined;
        onReply(body);
        return true;
      },
      () => true,
      true,
    ];
    this.#sendRaw(packet, handler);
  }

  #sendRaw(packet: Buffer, handler: ReplyHandler): void {
    this.#client.seq_num += 1;
    this.#client.replies[this.#client.seq_num] = handler;
    this.#client.pack_stream.put(packet);
    this.#client.pack_stream.submit(true);
  }

  /** Events about one window; which ones come is chosen with `selectEvents`. */
  onWindowEvent(window: number, listener: (event: XEvent) => void): Unsubscribe {
    const listeners = this.#listeners.get(window) ?? new Set();
    this.#listeners.set(window, listeners);
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
      if (listeners.size === 0) this.#listeners.delete(window);
    };
  }

  onEvent(listener: (event: XEvent) => void): void {
    this.#client.on('event', listener);
  }

  selectEvents(window: number, mask: number): void {
    this.tell('ChangeWindowAttributes', window, { eventMask: mask });
  }

  async getProperty(window: number, name: AtomName): Promise<Buffer> {
    const { data } = await this.ask<{ data: Buffer }>(
      'GetProperty',
      0,
      window,
      this.atom(name),
      0,
      0,
      2 ** 20,
    );
    return data;
  }

  /** A property made of atoms, window ids or numbers. */
  async getNumbers(window: number, name: AtomName): Promise<number[]> {
    const data = await this.getProperty(window, name);
    return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4));
  }

  setNumbers(window: number, name: AtomName, type: AtomName, values: number[]): void {
    const [property, typeAtom] = [this.atom(name), this.atom(type)];
    this.tell('ChangeProperty', 0, window, property, typeAtom, 32, values);
  }

  setText(window: number, name: AtomName, type: 'STRING' | 'UTF8_STRING', text: string): void {
    const data = Buffer.from(text, type === 'STRING' ? 'latin1' : 'utf8');
    this.tell('ChangeProperty', 0, window, this.atom(name), this.atom(type), 8, data);
  }

  /** Asks the window manager for something, as the desktop's conventions say. */
  sendToWindowManager(window: number, type: AtomName, values: number[]): void {
    const mask = eventMask.substructureNotify | eventMask.substructureRedirect;
    this.tell('SendClientMessage', this.root, window, this.atom(type), 32, values, mask);
  }

  /** Brings a window to the front and gives it the keys. */
  activate(window: number): void {
    this.sendToWindowManager(window, '_NET_ACTIVE_WINDOW', [fromPager, 0, 0]);
  }

  close(): void {
    this.#client.terminate();
  }
}
