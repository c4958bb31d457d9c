import { once } from 'node:events';
import { chmod, link, lstat, mkdtemp, readdir, rm } from 'node:fs/promises';
import { createServer, connect as openSocket, type Server, type Socket } from 'node:net';
import { hostname } from 'node:os';
import { join } from 'node:path';
import readCookie from 'x11/lib/auth.js';
import type { CaptureView, DisplayCookie } from './captureView';
import { firstStandInNumber, socketFolder } from './standInDisplay';
import { createX11Filter } from './x11Filter';

export interface DisplayFilter {
  /** What connections made from now on get to see; those that are open keep their view. */
  setView(view: CaptureView | null): void;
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

/** A program that was killed leaves its socket behind. */
async function removeAbandonedDisplays(): Promise<void> {
  for (const name of await readdir(socketFolder)) {
    const number = Number(/^X(\d+)$/.exec(name)?.[1]);
    if (!(number >= firstStandInNumber)) continue;
    const path = join(socketFolder, name);
    // Only the owner may remove it, and what others listen on is none of our business.
    const isOwn = (await lstat(path).catch(() => null))?.uid === process.getuid!();
    if (isOwn && (await isAbandoned(path))) await rm(path, { force: true });
  }
}

/**
 * Whoever reaches the socket reaches the user's screen, without a cookie. So it is made in a folder
 * of our own, closed to other users, and only then gets the name by which clients find it.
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

/** Opens a stand-in display that shows its clients only what they shall capture of the real one. */
export async function startDisplayFilter(
  realDisplay: string,
  standIn: string,
): Promise<DisplayFilter> {
  const path = join(socketFolder, `X${parseDisplay(standIn).number}`);
  const cookie = await findCookie(realDisplay);
  const sockets = new Set<Socket>();
  let view: CaptureView | null = null;

  const server = createServer((client) => {
    const filter = createX11Filter(view, cookie);
    const display = connectToDisplay(realDisplay);
    client.on('data', (data) => display.write(filter.fromClient(data)));
    display.on('data', (data) => client.write(filter.fromServer(data)));
    for (const [socket, other] of [
      [client, display],
      [display, client],
    ] as const) {
      sockets.add(socket);
      socket.on('error', () => {});
      socket.on('close', () => {
        sockets.delete(socket);
        other.destroy();
      });
    }
  });
  await removeAbandonedDisplays();
  await listenAsDisplay(server, path);

  return {
    setView(newView) {
      view = newView;
    },
    async close() {
      server.close();
      for (const socket of sockets) socket.destroy();
      await rm(path, { force: true });
    },
  };
}
