import { once } from 'node:events';
import { chmod, link, lstat, mkdtemp, readdir, rm, unlink } from 'node:fs/promises';
import { createServer, connect as openSocket, type Server, type Socket } from 'node:net';
import { hostname } from 'node:os';
import { join } from 'node:path';
import readCookie from 'x11/lib/auth.js';
import { type CapturedPicture, openCapturedPicture } from '../picture/capturedPicture';
import type { CaptureView, DisplayCookie } from './captureView';
import { firstStandInNumber, socketFolder } from './standInDisplay';
import { createX11Filter } from './x11Filter';

interface DisplayFilter {
  /** What connections made from now on get to see; those that are open keep their view. */
  setView(view: CaptureView | null): Promise<void>;
  /** Leaves these windows out of all pictures of a screen from now on. */
  leaveOut(windows: number[]): void;
  close(): Promise<void>;
}

function parseDisplay(display: string) {
  const parts = /^(?<host>.*):(?<number>\d+)(?:\.\d+)?$/.exec(display)?.groups;
  if (!parts) throw new Error(`"${display}" is not a display`);
  const host = parts.host!;
  return { host: host === 'unix' ? '' : host, number: parts.number! };
}

function connectToDisplay(display: string): Socket {
  const { host, number } = parseDisplay(display);
  return host
    ? openSocket(6000 + Number(number), host)
    : openSocket(join(socketFolder, `X${number}`));
}

async function findCookie(display: string): Promise<DisplayCookie | null> {
  return new Promise((resolve) => {
    readCookie(parseDisplay(display).number, hostname(), undefined, (error, cookie) => {
      const isUsable = !error && cookie && cookie.authData.length > 0;
      resolve(isUsable ? { name: cookie.authName, data: cookie.authData } : null);
    });
  });
}

async function isAbandoned(path: string): Promise<boolean> {
  const socket = openSocket(path);
  try {
    await once(socket, 'connect');
    return false;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ECONNREFUSED';
  } finally {
    socket.destroy();
  }
}

/** Everybody can write to the folder, where `rm` would follow a link that somebody puts there. */
const removeSocket = (path: string) => unlink(path).catch(() => {});

/** A program that was killed leaves its socket behind. */
async function removeAbandonedDisplays(): Promise<void> {
  for (const name of await readdir(socketFolder)) {
    const number = Number(/^X(\d+)$/.exec(name)?.[1]);
    if (!(number >= firstStandInNumber)) continue;
    const path = join(socketFolder, name);
    // Only the owner may remove it, and what others listen on is none of our business.
    const isOwn = (await lstat(path).catch(() => null))?.uid === process.getuid!();
    if (isOwn && (await isAbandoned(path))) await removeSocket(path);
  }
}

/**
 * A program that reaches this socket sees the user's screen, without needing a cookie. So the
 * socket is made in a folder of our own that is closed to other users, and only then gets the name
 * by which clients find it.
 */
async function listenAsDisplay(server: Server, path: string): Promise<void> {
  const folder = await mkdtemp(join(socketFolder, '.stand-in-'));
  try {
    const hidden = join(folder, 'socket');
    server.listen(hidden);
    await once(server, 'listening');
    await chmod(hidden, 0o600);
    await link(hidden, path);
  } catch (error) {
    server.close();
    throw error;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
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

async function relay(from: Socket, to: Socket, change: (data: Buffer) => Promise<Buffer>) {
  for await (const data of from) to.write(await change(data));
}

/** Opens a stand-in display that shows its clients only what they shall capture of the real one. */
export async function startDisplayFilter(
  realDisplay: string,
  standIn: string,
): Promise<DisplayFilter> {
  const path = join(socketFolder, `X${parseDisplay(standIn).number}`);
  const cookie = await findCookie(realDisplay);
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

  const server = createServer((client) => {
    let offered: Offer | null = null;
    let filter: ReturnType<typeof createX11Filter> | null = null;
    /**
     * Some programs connect only to see whether the display exists, and send nothing. The filter
     * starts with the first message.
     */
    function getFilter() {
      if (filter) return filter;
      offered = offer;
      offered?.clients.add(client);
      filter = createX11Filter(offered?.picture ?? null, cookie);
      return filter;
    }
    const display = connectToDisplay(realDisplay);
    for (const socket of [client, display]) {
      sockets.add(socket);
      socket.on('close', () => sockets.delete(socket));
    }
    Promise.race([
      relay(client, display, (data) => getFilter().fromClient(data)),
      relay(display, client, (data) => getFilter().fromServer(data)),
    ])
      // Client and server each close their end when the capture is over, which is no failure.
      .catch(() => {})
      .finally(() => {
        client.destroy();
        display.destroy();
        offered?.clients.delete(client);
        if (offered) closeUnused(offered);
      });
  });
  await removeAbandonedDisplays();
  await listenAsDisplay(server, path);

  return {
    async setView(view) {
      endOffer();
      if (!view) return;
      const picture = await openCapturedPicture(realDisplay, view, () => leftOut);
      offer = { picture, clients: new Set() };
    },
    leaveOut(windows) {
      leftOut = windows;
    },
    async close() {
      server.close();
      for (const socket of sockets) socket.destroy();
      await removeSocket(path);
    },
  };
}
