import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { Agent, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { pageOrigin } from '../../index';
import { type LoopbackServer, startLoopbackServer } from '../../loopbackServer';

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
  request?(request: IncomingMessage, response: ServerResponse): void | Promise<void>;
  upgrade?(request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

/** What the answer for a page depends on. */
const forwardedHeaders = [
  'accept',
  'if-modified-since',
  'if-none-match',
  'if-range',
  'range',
  'sec-fetch-dest',
];

/**
 * The browser looks here for everything under `pageOrigin`. What is not the layer's own goes on to
 * the server that the program has named, so that pages and channels share one origin.
 */
export class PageServer {
  #server: Promise<LoopbackServer> | undefined;
  readonly #routes = new Map<string, Route>();
  readonly #agent = new Agent({ keepAlive: true });
  #setTarget: (baseUrl: string) => void = () => {};
  #target = new Promise<string>((resolve) => {
    this.#setTarget = resolve;
  });

  /** Its port; it stays the same. */
  async listen(): Promise<number> {
    this.#server ??= startLoopbackServer('Page server', {
      request: (request, response) => {
        const route = this.#route(request);
        if (route?.request) return route.request(request, response);
        if (!request.url?.startsWith(ownPath)) return this.#forward(request, response);
        response.writeHead(404).end();
      },
      upgrade: (request, socket, head) => {
        const route = this.#route(request);
        if (route?.upgrade) route.upgrade(request, socket, head);
        else socket.destroy();
      },
    });
    return (await this.#server).port;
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
    this.#server?.then((server) => server.close()).catch(() => {});
    this.#agent.destroy();
  }

  #route({ url = '', headers }: IncomingMessage): Route | undefined {
    // A name that someone else points at this port gets nothing.
    if (headers.host !== new URL(pageOrigin).host || !url.startsWith(ownPath)) return undefined;
    return this.#routes.get(url.slice(ownPath.length).split('/')[0]!);
  }

  async #forward({ method, url, headers }: IncomingMessage, response: ServerResponse) {
    const { hostname: host, port } = new URL(await this.#target);
    const outgoing = request({
      host,
      port,
      agent: this.#agent,
      // A page is only ever read, so nothing follows that could be taken for a request of its own.
      method: method === 'HEAD' ? 'HEAD' : 'GET',
      path: url,
      headers: Object.fromEntries(
        forwardedHeaders.flatMap((name) => (headers[name] ? [[name, headers[name]]] : [])),
      ),
    });
    outgoing.on('error', () => {});
    response.on('close', () => outgoing.destroy());
    try {
      const [answer] = (await once(outgoing.end(), 'response')) as [IncomingMessage];
      response.writeHead(answer.statusCode!, answer.headers);
      await pipeline(answer, response);
    } catch {
      // The browser then reports a failed load, which a page of ours with an error text would hide.
      response.destroy();
    }
  }
}
