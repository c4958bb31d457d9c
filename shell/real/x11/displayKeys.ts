import { readFile } from 'node:fs/promises';
import { homedir, hostname } from 'node:os';
import { join } from 'node:path';
import type { Environment } from '../../index';

/** What proves to an X server that a client may connect. */
export interface DisplayKey {
  name: string;
  data: Buffer;
}

/** A key as X11 keeps it in a file. Where the number is empty, it is for every display of that address. */
export interface KeyEntry extends DisplayKey {
  family: number;
  address: Buffer;
  number: string;
}

export const cookieName = 'MIT-MAGIC-COOKIE-1';

const families = { internet: 0, local: 256, any: 65535 };

/** Of a file that ends in the middle of an entry, those before it count. */
function parseKeys(file: Buffer): KeyEntry[] {
  const entries: KeyEntry[] = [];
  let at = 0;
  while (at + 2 <= file.length) {
    const family = file.readUInt16BE(at);
    at += 2;
    const fields: Buffer[] = [];
    while (fields.length < 4) {
      const end = at + 2 + (at + 2 <= file.length ? file.readUInt16BE(at) : 0);
      if (end > file.length) return entries;
      fields.push(file.subarray(at + 2, end));
      at = end;
    }
    const [address, number, name, data] = fields as [Buffer, Buffer, Buffer, Buffer];
    entries.push({ family, address, number: String(number), name: String(name), data });
  }
  return entries;
}

export function serializeKeys(entries: KeyEntry[]): Buffer {
  const withLength = (text: Buffer | string) => {
    const bytes = Buffer.from(text as string);
    return [Buffer.of(bytes.length >> 8, bytes.length & 255), bytes];
  };
  return Buffer.concat(
    entries.flatMap(({ family, address, number, name, data }) => [
      Buffer.of(family >> 8, family & 255),
      ...[address, number, name, data].flatMap(withLength),
    ]),
  );
}

/** A key for the display of this number at any address; for all displays without one. */
export const createKeyEntry = (data: Buffer, number = ''): KeyEntry => ({
  family: families.any,
  address: Buffer.alloc(0),
  number,
  name: cookieName,
  data,
});

/** The keys of the user; many X servers need none. */
export async function readKeys({ XAUTHORITY, HOME }: Environment): Promise<KeyEntry[]> {
  const path = XAUTHORITY || join(HOME || homedir(), '.Xauthority');
  return parseKeys(await readFile(path).catch(() => Buffer.alloc(0)));
}

/** The entries for one display, wherever it is, that fit no other one. */
export function keysOfDisplay(entries: KeyEntry[], number: string): KeyEntry[] {
  return entries
    .filter((entry) => entry.number === '' || entry.number === number)
    .map((entry) => ({ ...entry, number }));
}

/** `remoteAddress` is where the X server was reached; none stands for a socket of this computer. */
export function findKey(
  entries: KeyEntry[],
  number: string,
  remoteAddress: string | undefined,
): DisplayKey | null {
  const isLocal = !remoteAddress || ['127.0.0.1', '::1'].includes(remoteAddress);
  const fits = ({ family, address }: KeyEntry) =>
    family === families.any ||
    (isLocal
      ? family === families.local && String(address) === hostname()
      : family === families.internet && address.join('.') === remoteAddress);
  const usable = keysOfDisplay(entries, number).filter(({ name }) => name === cookieName);
  return usable.find(fits) ?? null;
}
