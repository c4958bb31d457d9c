import type { Rect } from '../../index';

/** What the server itself tells; of what others send, the first bit is set, too. */
export const configureNotify = 22;

/** The event by which window managers tell a window where it is on the screen. */
export function createConfigureNotify(window: number, { x, y, width, height }: Rect): Buffer {
  const event = Buffer.alloc(32);
  event.writeUInt8(configureNotify, 0);
  event.writeUInt32LE(window, 4);
  event.writeUInt32LE(window, 8);
  event.writeInt16LE(x, 16);
  event.writeInt16LE(y, 18);
  event.writeUInt16LE(width, 20);
  event.writeUInt16LE(height, 22);
  return event;
}
