import { open } from 'node:fs/promises';
import type { Socket } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';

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

/**
 * Who holds which end; null where the system has no such table, which only Linux has. Line by line, since
 * somebody with thousands of connections could hold up everything else for a second.
 */
async function readUsers(): Promise<Map<string, number> | null> {
  const users = new Map<string, number>();
  let hasTable = false;
  for (const path of ['/proc/net/tcp', '/proc/net/tcp6']) {
    const table = await open(path).catch(() => null);
    if (!table) continue;
    hasTable = true;
    for await (const line of table.readLines()) {
      const [, from, to, state, , , , user] = line.replace(mapped, '').trim().split(/\s+/);
      if (state === established) users.set(`${from} ${to}`, Number(user));
    }
  }
  return hasTable ? users : null;
}

/** Every user can make us look as often as he likes, and with thousands of connections it takes 80 ms. */
const restMs = 500;

let rested: Promise<unknown> = Promise.resolve();
let next: ReturnType<typeof readUsers> | null = null;

/** Everyone who comes before the next reading shares it. */
function readUsersTogether() {
  next ??= rested.then(() => {
    next = null;
    const users = readUsers();
    const rest = () => sleep(restMs, null, { ref: false });
    rested = users.then(rest, rest);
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
