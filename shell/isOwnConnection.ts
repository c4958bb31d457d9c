import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/** What the system's table calls a connection whose end is still held by a program. */
const established = '01';

/** Stands before IPv4 addresses in the table of IPv6: programs may write to this computer in either way. */
const mapped = /\b0{16}FFFF0{4}/g;

/** One end of a connection as the table writes it, lowest byte first. */
function toEntry(address = '', port = 0): string {
  const bytes = address.split('.').map(Number).reverse();
  const toHex = (number: number, length: number) =>
    number.toString(16).toUpperCase().padStart(length, '0');
  return `${bytes.map((byte) => toHex(byte, 2)).join('')}:${toHex(port, 4)}`;
}

/** Who holds which end; null where the system has no such table, which only Linux has. */
async function readUsers(): Promise<Map<string, number> | null> {
  const tables = await Promise.all(
    ['/proc/net/tcp', '/proc/net/tcp6'].map((path) => readFile(path, 'utf8').catch(() => '')),
  );
  const lines = tables.join('').replace(mapped, '').split('\n');
  if (lines.length === 1) return null;
  const fields = lines.map((line) => line.trim().split(/\s+/));
  return new Map(
    fields
      .filter(([, , , state]) => state === established)
      .map(([, from, to, , , , , user]) => [`${from} ${to}`, Number(user)]),
  );
}

let reading: Promise<unknown> = Promise.resolve();
let next: Promise<Map<string, number> | null> | null = null;

/** Reading takes milliseconds, so everyone who comes meanwhile shares the next time. */
function readUsersTogether() {
  next ??= reading.then(() => {
    next = null;
    const users = readUsers();
    reading = users;
    return users;
  });
  return next;
}

/** The user at the other end of a connection within this computer; undefined when nobody is there any more. */
async function findUser(socket: Socket): Promise<number | undefined> {
  const { remoteAddress, remotePort, localAddress, localPort } = socket;
  const users = await readUsersTogether();
  if (!users) return process.getuid?.();
  return users.get(`${toEntry(remoteAddress, remotePort)} ${toEntry(localAddress, localPort)}`);
}

/**
 * Whether a program of the same user is at the other end. Any user can see the address that a browser was
 * started with, and all secrets in it.
 */
export async function isOwnConnection(socket: Socket): Promise<boolean> {
  return (await findUser(socket)) === process.getuid?.();
}

/** Whether it is certain that somebody else is there. */
export async function isForeignConnection(socket: Socket): Promise<boolean> {
  const user = await findUser(socket);
  return user !== undefined && user !== process.getuid?.();
}
