import { createServer, type RequestListener } from 'node:http';

/** An HTTP server that only this machine reaches, on a port that the system picks. */
interface LoopbackServer {
  /** Answers its address; calls while it starts or runs share one server. */
  start(): Promise<string>;
  /** `null` until it listens. */
  getUrl(): string | null;
}

export function createLoopbackServer(name: string, listener: RequestListener): LoopbackServer {
  let url: string | null = null;
  let starting: Promise<string> | undefined;

  function listen(): Promise<string> {
    return new Promise((resolve, reject) => {
      const server = createServer(listener);
      server.once('error', reject);
      server.listen(0, '127.0.0.1', () => {
        const address = server.address();
        if (address === null || typeof address === 'string') {
          server.close();
          reject(new Error(`${name} did not expose a TCP address`));
          return;
        }
        server.off('error', reject);
        server.on('error', (error) => console.error(`${name} failed:`, error));
        url = `http://127.0.0.1:${address.port}`;
        resolve(url);
      });
    });
  }

  return {
    start() {
      starting ??= listen().catch((error: unknown) => {
        starting = undefined;
        throw error;
      });
      return starting;
    },
    getUrl: () => url,
  };
}
