import { createServer, type Socket } from 'node:net';
import { dropStrangers } from '../../../dropStrangers';
import { connectToDisplay } from '../../x11/connectToDisplay';
import type { CapturedPicture } from '../picture/capturedPicture';
import type { CaptureView } from './captureView';
import { bringsKey, createRefusal, readSetup, withKey } from './clientSetup';
import { listenAsDisplay } from './listenAsDisplay';
import { createX11Filter } from './x11Filter';

/** Clients send their first message at once. */
const greetingLimitMs = 10_000;

interface DisplayFilter {
  /** The stand-in display is 127.0.0.1 with this number. */
  number: number;
  /** What connections made from now on get to see; those that are open keep their view. */
  setView(view: CaptureView | null): Promise<void>;
  /** Leaves these windows out of all pictures of a screen from now on. */
  leaveOut(windows: number[]): void;
  close(): void;
}

/**
 * Other parts of the browser connect to the display as well. A prepared picture is therefore offered to
 * every client that connects in time, and is there until the last of them has gone: on a busy machine
 * it can take long until the right one looks at it, and that one would wait for ever.
 */
interface Offer {
  picture: CapturedPicture;
  clients: Set<Socket>;
}

async function relay(
  from: AsyncIterable<Buffer>,
  to: Socket,
  change: (data: Buffer) => Promise<Buffer>,
) {
  for await (const data of from) to.write(await change(data));
}

/**
 * Opens a stand-in display that shows its clients only what they shall capture of the real one. Every
 * user of this computer can connect to it, so clients have to bring `key`. The real display's own goes
 * nowhere but to the real display.
 */
export async function startDisplayFilter(realDisplay: string, key: Buffer): Promise<DisplayFilter> {
  const sockets = new Set<Socket>();
  let leftOut: number[] = [];
  let offer: Offer | null = null;

  function closeUnused(one: Offer) {
    if (one !== offer && one.clients.size === 0) one.picture.close();
  }

  function endOffer() {
    const ended = offer;
    offer = null;
    if (ended) closeUnused(ended);
  }

  function keep(socket: Socket) {
    sockets.add(socket);
    socket.on('error', () => {});
    socket.on('close', () => sockets.delete(socket));
  }

  /** Settles when the client or the real display has closed its end. */
  async function serve(client: Socket): Promise<void> {
    const arriving: AsyncIterableIterator<Buffer> = client.iterator();
    // Some programs connect only to see whether the display exists, and send nothing.
    const patience = setTimeout(() => client.destroy(), greetingLimitMs);
    const first = await readSetup(arriving).finally(() => clearTimeout(patience));
    if (!first) return;
    if (!bringsKey(first.setup, key)) {
      await new Promise<void>((resolve) => client.end(createRefusal(), resolve));
      return;
    }
    const offered = offer;
    offered?.clients.add(client);
    try {
      const { socket: display, key: realKey } = await connectToDisplay(realDisplay);
      keep(display);
      display.on('close', () => client.destroy());
      client.on('close', () => display.destroy());
      const filter = createX11Filter(offered?.picture ?? null);
      async function* requests() {
        yield Buffer.concat([withKey(first!.setup, realKey), first!.rest]);
        yield* arriving;
      }
      await Promise.race([
        relay(requests(), display, filter.fromClient),
        relay(display, client, filter.fromServer),
      ]);
    } finally {
      offered?.clients.delete(client);
      if (offered) closeUnused(offered);
    }
  }

  const server = createServer({ noDelay: true }, (client) => {
    keep(client);
    serve(client)
      // Client and server each close their end when the capture is over, which is no failure.
      .catch(() => {})
      .finally(() => client.destroy());
  });
  dropStrangers(server);
  const number = await listenAsDisplay(server);
  // A client that can't be let in must not end the others.
  server.on('error', (error) => console.error('[capture] The stand-in display:', error));

  return {
    number,
    async setView(view) {
      endOffer();
      if (!view) return;
      // Reading it takes long, and the browser can't start before this display is there.
      const { openCapturedPicture } = await import('../picture/capturedPicture');
      const picture = await openCapturedPicture(realDisplay, view, () => leftOut);
      offer = { picture, clients: new Set() };
    },
    leaveOut(windows) {
      leftOut = windows;
    },
    close() {
      server.close();
      for (const socket of sockets) socket.destroy();
    },
  };
}
