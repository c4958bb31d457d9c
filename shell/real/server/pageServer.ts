import { randomBytes } from 'node:crypto';
import {
  Agent,
  createServer,
  type IncomingMessage,
  request,
  type Server,
  type ServerResponse,
} from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { pageOrigin } from '../../index';

/** Addresses that the layer keeps for itself; everything else is the pages' own. */
export const ownPath = '/~shell/';

/**
 * A document may come from elsewhere. Frames of another site run their scripts also where the window
 * forbids it, and the browser lets every page hear the microphone: recording without questions needs that.
 */
const documentHeaders = {
  'Content-Type': 'text/html; charset=utf-8',
  'Content-Security-Policy': "frame-src 'none'; object-src 'none'",
  'Permissions-Policy': 'camera=(), display-capture=(), microphone=()',
};

export interface WaitingAddress {
  url: string;
  token: string;
  goTo(url: string): void;
  remove(): void;
}

export function newToken(): string {
  return randomBytes(24).toString('base64url');
}

interface Route {
  request?(request: IncomingMessage, response: ServerResponse): void;
  upgrade?(request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

/**
 * The browser looks here for everything under `pageOrigin`. What is not the layer's own goes on to
 * the server that the program has named, so that pages and channels share one origin.
 */
export class PageServer {
  readonly #server: Server;
  readonly #routes = new Map<string, Route>();
  readonly #agent = new Agent({ keepAlive: true });
  #setTarget: (baseUrl: string) => void = () => {};
  #target = new Promise<string>((resolve) => {
    this.#setTarget = resolve;
  });

  constructor() {
    this.#server = createServer((request, response) => {
      const route = this.#route(request);
      if (route?.request) route.request(request, response);
      else if (request.url?.startsWith(ownPath)) response.writeHead(404).end();
      else void this.#forward(request, response);
    });
    this.#server.on('upgrade', (request, socket, head) => {
      const route = this.#route(request);
      if (route?.upgrade) route.upgrade(request, socket, head);
      else socket.destroy();
    });
  }

  /** Its port; it stays the same. */
  async listen(): Promise<number> {
    if (!this.#server.listening) await this.#open();
    return (this.#server.address() as AddressInfo).port;
  }

  async #open(): Promise<void> {
    await new Promise<void>((resolve, reject) => {
      this.#server.once('error', reject);
      this.#server.listen(0, '127.0.0.1', resolve);
    });
  }

  setTarget(baseUrl: string): void {
    this.#setTarget(baseUrl);
    this.#target = Promise.resolve(baseUrl);
  }

  /** Answers requests below `ownPath` and `name`. */
  addRoute(name: string, route: Route): () => void {
    this.#routes.set(name, route);
    return () => this.#routes.delete(name);
  }

  /**
   * An address that a new window can be opened at before it is known what it will show, and before
   * its page's script is installed: the browser waits there until it is told where to go.
   */
  createWaitingAddress(): WaitingAddress {
    // It becomes part of the window's class, which every program on the desktop can read.
    const token = randomBytes(6).toString('hex');
    let goTo: (url: string) => void = () => {};
    const destination = new Promise<string>((resolve) => {
      goTo = resolve;
    });
    const remove = this.addRoute(token, {
      async request(_, response) {
        response.writeHead(302, { Location: await destination, 'Cache-Control': 'no-store' }).end();
        remove();
      },
    });
    return { url: `${pageOrigin}${ownPath}${token}`, token, goTo, remove };
  }

  /** Serves a document that is no file; answers its address. */
  addDocument(html: string): { url: string; remove(): void } {
    const token = newToken();
    const remove = this.addRoute(token, {
      request(_, response) {
        response.writeHead(200, documentHeaders).end(html);
      },
    });
    return { url: `${pageOrigin}${ownPath}${token}`, remove };
  }

  close(): void {
    this.#server.close();
    this.#server.closeAllConnections();
    this.#agent.destroy();
  }

  #route({ url = '', headers }: IncomingMessage): Route | undefined {
    // A name that someone else points at this port gets nothing.
    if (headers.host !== new URL(pageOrigin).host || !url.startsWith(ownPath)) return undefined;
    return this.#routes.get(url.slice(ownPath.length).split('/')[0]!);
  }

  async #forward(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const target = new URL(await this.#target);
    const { method, url, headers } = incoming;
    const outgoing = request(
      {
        host: target.hostname,
        port: target.port,
        agent: this.#agent,
        method,
        path: url,
        headers: { ...headers, host: target.host },
      },
      (answer) => {
        response.writeHead(answer.statusCode!, answer.headers);
        answer.pipe(response);
        answer.on('error', () => response.destroy());
      },
    );
    // The browser then reports a failed load, which a page of ours with an error text would hide.
    outgoing.on('error', () => response.destroy());
    response.on('close', () => outgoing.destroy());
    incoming.pipe(outgoing);
  }
}
