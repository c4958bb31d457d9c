import { timingSafeEqual } from 'node:crypto';
import { cookieName, type DisplayKey } from '../../x11/displayKeys';

/** The first message of an X11 client, with which it asks to be let in. */
export const headLength = 12;

/** Says that the client's numbers begin with their lowest byte, as all of them do on this computer. */
const littleEndian = 'l'.charCodeAt(0);

const padded = (length: number) => (length + 3) & ~3;

export function setupLength(head: Buffer): number {
  return headLength + padded(head.readUInt16LE(6)) + padded(head.readUInt16LE(8));
}

/** With a key it has 48 bytes. */
const longestSetup = 1000;

/** Waits for the whole message; null when the client leaves before, or never comes to its end. */
export async function readSetup(
  arriving: AsyncIterator<Buffer>,
): Promise<{ setup: Buffer; rest: Buffer } | null> {
  let data: Buffer = Buffer.alloc(0);
  for (;;) {
    const length = data.length < headLength ? headLength : setupLength(data);
    if (length > longestSetup) return null;
    if (data.length >= length && data.length >= headLength) {
      // Requests may follow at once.
      return { setup: data.subarray(0, length), rest: data.subarray(length) };
    }
    const { value, done } = await arriving.next();
    if (done) return null;
    data = Buffer.concat([data, value]);
  }
}

export function bringsKey(setup: Buffer, expected: Buffer): boolean {
  const nameLength = setup.readUInt16LE(6);
  const name = setup.toString('latin1', headLength, headLength + nameLength);
  const dataStart = headLength + padded(nameLength);
  const data = setup.subarray(dataStart, dataStart + setup.readUInt16LE(8));
  return (
    setup[0] === littleEndian &&
    name === cookieName &&
    data.length === expected.length &&
    timingSafeEqual(data, expected)
  );
}

/** The same message with another key, or with none. */
export function withKey(setup: Buffer, key: DisplayKey | null): Buffer {
  const name = Buffer.from(key?.name ?? '', 'latin1');
  const data = key?.data ?? Buffer.alloc(0);
  const changed = Buffer.alloc(headLength + padded(name.length) + padded(data.length));
  setup.copy(changed, 0, 0, 6);
  changed.writeUInt16LE(name.length, 6);
  changed.writeUInt16LE(data.length, 8);
  name.copy(changed, headLength);
  data.copy(changed, headLength + padded(name.length));
  return changed;
}

/** What an X server says to a client without the right key. */
export function createRefusal(): Buffer {
  const reason = 'Authorization required\n';
  const refusal = Buffer.alloc(8 + padded(reason.length));
  refusal.writeUInt8(reason.length, 1);
  refusal.writeUInt16LE(11, 2);
  refusal.writeUInt16LE(padded(reason.length) / 4, 6);
  refusal.write(reason, 8);
  return refusal;
}
