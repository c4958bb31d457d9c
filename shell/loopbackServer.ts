import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { dropStrangers } from './dropStrangers';

interface LoopbackHandlers {
  request(request: IncomingMessage, response: ServerResponse): void | Promise<void>;
  /** Without it, a wish for another protocol is answered like any other request. */
  upgrade?(request: IncomingMessage, socket: Duplex, head: Buffer): void | Promise<void>;
}

export interface LoopbackServer {
  port: number;
  close(): void;
}

/**
 * An HTTP server that only this computer reaches, on a port that the system picks. Every user of the
 * computer can send it whatever he likes, so what goes wrong with a request ends that one and nothing
 * else. Handlers are watched until they have settled; what fails later, in a callback, isn't caught.
 */
export async function startLoopbackServer(
  name: string,
  handlers: LoopbackHandlers,
): Promise<LoopbackServer> {
  async function guard(connection: Duplex | ServerResponse, handle: () => void | Promise<void>) {
    connection.on('error', () => {});
    try {
      await handle();
    } catch (error) {
      console.error(`${name} could not answer a request:`, error);
      connection.destroy();
    }
  }

  const server = createServer((request, response) => {
    request.on('error', () => {});
    void guard(response, () => handlers.request(request, response));
  });
  dropStrangers(server);
  const { upgrade } = handlers;
  if (upgrade) {
    server.on('upgrade', (request, socket, head) => {
      void guard(socket, () => upgrade(request, socket, head));
    });
  }
  await once(server.listen(0, '127.0.0.1'), 'listening');
  server.on('error', (error) => console.error(`${name} failed:`, error));
  const address = server.address();
  if (address === null || typeof address === 'string') {
    server.close();
    throw new Error(`${name} did not expose a TCP address`);
  }
  return {
    port: address.port,
    close() {
      server.close();
      // Browsers keep theirs open.
      server.closeAllConnections();
    },
  };
}
