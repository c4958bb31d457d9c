import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { connect, type Socket } from 'node:net';
import { type DisplayKey, findKey, readKeys } from './displayKeys';

/** X11 counts the ports of displays from here. */
export const firstDisplayPort = 6000;

interface DisplayAddress {
  /** By which its keys are found. */
  number: string;
  /** A socket in the file system, or a port of some computer. */
  target: { path: string } | { host: string; port: number };
}

/** Reads ":1", ":1.0", "unix:1", "host:1" and the path of a socket, as the variable DISPLAY has them. */
export function parseDisplay(display: string): DisplayAddress {
  const path = display.replace(/^unix:(?=\/)/, '');
  if (path.startsWith('/')) {
    // The number of a screen may follow.
    return { number: '0', target: { path: existsSync(path) ? path : path.replace(/\.\d+$/, '') } };
  }
  const parts = /^(?:\w+\/)?(?<host>.*):(?<number>\d+)(?:\.\d+)?$/.exec(display)?.groups;
  if (!parts) throw new Error(`"${display}" is not a display`);
  const number = parts.number!;
  const host = parts.host!.replace(/^\[(.*)\]$/, '$1');
  const isLocal = host === '' || host === 'unix' || display.startsWith('unix/');
  return {
    number,
    target: isLocal
      ? { path: `/tmp/.X11-unix/X${number}` }
      : { host, port: firstDisplayPort + Number(number) },
  };
}

/**
 * Connects to an X server, and finds the user's key for it. Libraries look for a local server that has
 * no socket at a port, too; there anybody could listen, and would be sent the key.
 */
export async function connectToDisplay(
  display: string,
): Promise<{ socket: Socket; key: DisplayKey | null }> {
  const { number, target } = parseDisplay(display);
  const socket = connect({ ...target, noDelay: true });
  await once(socket, 'connect');
  // What happens later shows in the data that don't come.
  socket.on('error', () => {});
  const keys = await readKeys(process.env);
  return { socket, key: findKey(keys, number, socket.remoteAddress) };
}
