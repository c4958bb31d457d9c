import type { IncomingMessage, ServerResponse } from 'node:http';
import { startLoopbackServer } from '../../shell/loopbackServer';

/** One of the servers that run as long as the program. */
interface LastingServer {
  /** Answers its address; calls while it starts or runs share one server. */
  start(): Promise<string>;
  /** `null` until it listens. */
  getUrl(): string | null;
}

export function createLastingServer(
  name: string,
  request: (request: IncomingMessage, response: ServerResponse) => Promise<void>,
): LastingServer {
  let url: string | null = null;
  let starting: Promise<string> | undefined;

  async function listen(): Promise<string> {
    const { port } = await startLoopbackServer(name, { request });
    url = `http://127.0.0.1:${port}`;
    return url;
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
