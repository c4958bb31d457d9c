import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** What the system's table calls a connection whose other end is still held by a program. */
const established = '01';

const toHex = (port = 0) => port.toString(16).toUpperCase().padStart(4, '0');

function readConnections(): string[] {
  return ['/proc/net/tcp', '/proc/net/tcp6'].flatMap((table) => {
    try {
      return readFileSync(table, 'utf8').split('\n');
    } catch {
      return [];
    }
  });
}

/**
 * Whether a program of the same user is at the other end of a connection within this computer. Any user
 * can see the address that a browser was started with, and all secrets in it.
 */
export function isOwnConnection({ remotePort, localPort }: Socket): boolean {
  const connections = readConnections();
  // Only Linux has such a table.
  if (connections.length === 0) return true;
  return connections.some((line) => {
    const [, from = '', to = '', state, , , , user] = line.trim().split(/\s+/);
    const isOtherEnd =
      from.endsWith(`:${toHex(remotePort)}`) && to.endsWith(`:${toHex(localPort)}`);
    return isOtherEnd && state === established && Number(user) === process.getuid?.();
  });
}
