/*
 * Carries messages between the main process and the pages of each window. `openLine` adds a route
 * with a secret of its own to the page server; a page reaches it either by a socket, for events
 * and requests, or by a single HTTP call, for answers it must have synchronously. Handlers and
 * listeners belong to the whole `Channels` and are told which window is calling, while each line
 * keeps its own socket, allowed origin and waiting frames. Events sent before the page has
 * connected wait in the line and go out first when the socket opens.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { type WebSocket, WebSocketServer } from 'ws';
import { pageOrigin, type ShellChannels, type ShellWindow, type Unsubscribe } from '../../index';
import {
  createFrameReader,
  decodeMessage,
  encodeFrames,
  encodeTextMessage,
  frameLength,
  type MainMessage,
  type PageMessage,
  type SyncAnswer,
} from '../../wire/messages';
import { newToken, ownPath, type PageServer } from './pageServer';

type Handler = (sender: ShellWindow, ...args: unknown[]) => unknown;

/**
 * A message may be spread over several frames: `frameLength` limits each, this limits the whole
 * that a frame reader puts together.
 */
const maxMessageLength = 2 ** 31 + 2 ** 20;

/** A page that never comes, because it couldn't be loaded, must not fill the memory. */
const mostWaiting = 1000;

/** The main process's end of one window's channels. */
interface Line {
  send(message: MainMessage): void;
  close(): void;
}

interface PageLine {
  /** What the page's end needs to find this one; it holds the window's secret. */
  address: string;
  /** Only documents of this origin may use the channels. */
  allowOrigin(origin: string): void;
  close(): void;
}

function register(handlers: Map<string, Handler>, channel: string, handler: Handler): Unsubscribe {
  if (handlers.has(channel)) throw new Error(`'${channel}' has a handler already`);
  handlers.set(channel, handler);
  return () => {
    // Ending the same registration twice must not remove a different handler that has taken the
    // channel since.
    if (handlers.get(channel) === handler) handlers.delete(channel);
  };
}

function toFailure(id: number, error: unknown): SyncAnswer {
  // Only name and message go to the page, not the stack. A thrown string 'gone' arrives as an
  // `Error` with that message.
  const { name, message } = error instanceof Error ? error : new Error(String(error));
  return { kind: 'failure', id, error: { name, message } };
}

export class Channels implements ShellChannels {
  readonly #handlers = new Map<string, Handler>();
  readonly #syncHandlers = new Map<string, Handler>();
  readonly #listeners = new Map<string, Set<{ listener: Handler }>>();
  readonly #lines = new Map<number, Line>();
  readonly #pageServer: PageServer;
  /**
   * Opens no port of its own; the page server hands it the connections to upgrade.
   */
  readonly #sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: frameLength,
  });

  constructor(pageServer: PageServer) {
    this.#pageServer = pageServer;
  }

  handle(channel: string, handler: Handler): Unsubscribe {
    return register(this.#handlers, channel, handler);
  }

  handleSync(channel: string, handler: Handler): Unsubscribe {
    return register(this.#syncHandlers, channel, handler);
  }

  on(channel: string, listener: Handler): Unsubscribe {
    const listeners = this.#listeners.get(channel) ?? new Set();
    this.#listeners.set(channel, listeners);
    // Wrapped in an object of its own, so that a function subscribed twice is called twice, and
    // each unsubscribing removes just one of them.
    const subscription = { listener };
    listeners.add(subscription);
    return () => {
      listeners.delete(subscription);
    };
  }

  send(target: ShellWindow, channel: string, ...payload: unknown[]): void {
    // Without an open line for the window the event is dropped.
    this.#lines.get(target.id)?.send({ kind: 'event', channel, payload });
  }

  broadcast(channel: string, ...payload: unknown[]): void {
    for (const line of this.#lines.values()) line.send({ kind: 'event', channel, payload });
  }

  /** Lets the pages of a window reach the main process. */
  openLine(window: ShellWindow): PageLine {
    const secret = newToken();
    let allowedOrigin = pageOrigin;
    let socket: WebSocket | null = null;
    /** Events for a page that is still on its way. */
    let waiting: Uint8Array[] = [];

    // Reads the origin at each request, so `allowOrigin` holds from the next one on; a socket
    // already open stays open. A request without the header never matches.
    const isAllowed = ({ headers }: IncomingMessage) => headers.origin === allowedOrigin;

    const removeRoute = this.#pageServer.addRoute(secret, {
      request: (request, response) => {
        if (isAllowed(request) && request.url?.endsWith('/sync')) {
          return this.#answerSync(window, request, response, allowedOrigin);
        }
        response.writeHead(403).end();
      },
      upgrade: (request, connection, head) => {
        if (!isAllowed(request)) {
          // There is no response object in an upgrade, so the connection is simply cut.
          connection.destroy();
          return;
        }
        this.#accept(window, request, connection, head, (opened) => {
          // A new document took the place of the old one.
          socket?.terminate();
          socket = opened;
          // Nothing can come between these frames and later events, as the loop runs without a
          // pause. Order is kept.
          for (const frame of waiting) opened.send(frame);
          waiting = [];
          opened.on('close', () => {
            // The old socket's close may arrive when a new one is already in place, which must
            // then stay.
            if (socket === opened) socket = null;
          });
        });
      },
    });

    this.#lines.set(window.id, {
      send(message) {
        // Counts frames, and before the message is split, so a message waits whole or not at all.
        // With 1000 waiting, one of three frames still gets in and makes 1003; the next is
        // dropped. While a socket is open, the list is empty.
        if (waiting.length > mostWaiting) return;
        for (const frame of encodeFrames(message)) {
          if (socket) socket.send(frame);
          else waiting.push(frame);
        }
      },
      close: () => socket?.terminate(),
    });

    return {
      address: `${pageOrigin}${ownPath}${secret}/`,
      allowOrigin(origin) {
        allowedOrigin = origin;
      },
      close: () => {
        // The route goes first, so that no document can connect to a line that is being closed.
        removeRoute();
        this.#lines.get(window.id)?.close();
        this.#lines.delete(window.id);
      },
    };
  }

  #accept(
    window: ShellWindow,
    request: IncomingMessage,
    connection: Duplex,
    head: Buffer,
    onOpen: (socket: WebSocket) => void,
  ): void {
    this.#sockets.handleUpgrade(request, connection, head, (socket) => {
      // One reader for each socket, so that half a message from one document can't run into the
      // next document's.
      const readFrame = createFrameReader(maxMessageLength);
      // An 'error' event that nobody listens to would be thrown and could end the process.
      socket.on('error', () => {});
      socket.on('message', (data: Buffer) => {
        try {
          const message = readFrame(data) as PageMessage | undefined;
          // Undefined until the last frame of a message has come.
          if (message) this.#receive(window, message, socket);
        } catch (error) {
          console.error('[channels] A page sent what can’t be read:', error);
          socket.terminate();
        }
      });
      onOpen(socket);
    });
  }

  #receive(window: ShellWindow, message: PageMessage, socket: WebSocket): void {
    if (message.kind === 'request') {
      // Not waited for: a slow handler doesn't hold up later messages. Replies can therefore
      // overtake each other, and the page needs the `id` to match them.
      void this.#answer(window, message, socket);
      return;
    }
    // Goes over a copy, so listeners that subscribe or unsubscribe meanwhile change only later
    // rounds.
    for (const { listener } of [...(this.#listeners.get(message.channel) ?? [])]) {
      try {
        listener(window, ...message.args);
      } catch (error) {
        console.error(`[channels] '${message.channel}' failed:`, error);
      }
    }
  }

  /** The answer goes to the document that asked, never to the one that came after it. */
  async #answer(
    window: ShellWindow,
    { id, channel, args }: Extract<PageMessage, { kind: 'request' }>,
    socket: WebSocket,
  ): Promise<void> {
    const send = (answer: SyncAnswer) => {
      // The socket may have closed while the handler worked; the empty callback takes the error.
      for (const frame of encodeFrames(answer)) socket.send(frame, () => {});
    };
    try {
      const handler = this.#handlers.get(channel);
      if (!handler) throw new Error(`No handler registered for '${channel}'`);
      // Handlers may return a value or a promise. If the value can't be encoded, the page gets a
      // failure in place of the reply.
      send({ kind: 'reply', id, value: await handler(window, ...args) });
    } catch (error) {
      send(toFailure(id, error));
    }
  }

  async #answerSync(
    window: ShellWindow,
    request: IncomingMessage,
    response: ServerResponse,
    allowedOrigin: string,
  ): Promise<void> {
    const body = await buffer(request);
    let answer: string;
    try {
      const message = decodeMessage(body) as PageMessage;
      const handler = this.#syncHandlers.get(message.channel);
      if (!handler) throw new Error(`No handler registered for '${message.channel}'`);
      // Not awaited, so a handler registered with `handleSync` has to return the value itself.
      const value = handler(window, ...message.args);
      // The id is always 0, since an HTTP response belongs to its request anyway.
      answer = encodeTextMessage({ kind: 'reply', id: 0, value } satisfies SyncAnswer);
    } catch (error) {
      answer = encodeTextMessage(toFailure(0, error));
    }
    const headers = {
      'Access-Control-Allow-Origin': allowedOrigin,
      'Cache-Control': 'no-store',
      'Content-Type': 'text/plain; charset=utf-8',
    };
    // Failures go out with status 200 as well; the page tells them by their `kind`.
    response.writeHead(200, headers).end(answer);
  }
}
