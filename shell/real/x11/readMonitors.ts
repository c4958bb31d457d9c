import type { Rect } from '../../index';
import type { X11Connection } from './connection';

export interface PhysicalMonitor {
  /** The server's number of its first output, which stays the same while the display is plugged in. */
  id: number;
  isPrimary: boolean;
  /** In pixels of the X screen. */
  place: Rect;
}

/** The reply of RandR's GetMonitors, from its ninth byte on. */
export function parseMonitors(reply: Buffer): PhysicalMonitor[] {
  const monitors: PhysicalMonitor[] = [];
  let offset = 24;
  for (let left = reply.readUInt32LE(4); left > 0; left -= 1) {
    const outputCount = reply.readUInt16LE(offset + 6);
    monitors.push({
      id: outputCount > 0 ? reply.readUInt32LE(offset + 24) : reply.readUInt32LE(offset),
      isPrimary: reply.readUInt8(offset + 4) === 1,
      place: {
        x: reply.readInt16LE(offset + 8),
        y: reply.readInt16LE(offset + 10),
        width: reply.readUInt16LE(offset + 12),
        height: reply.readUInt16LE(offset + 14),
      },
    });
    offset += 24 + outputCount * 4;
  }
  return monitors;
}

const getMonitors = 42;

/** Every monitor, the primary one first; without RandR the whole screen counts as one. */
export async function readMonitors(
  x11: X11Connection,
  randr: { majorOpcode: number } | null,
): Promise<PhysicalMonitor[]> {
  const wholeScreen = { id: 0, isPrimary: true, place: { x: 0, y: 0, ...x11.rootSize } };
  if (!randr) return [wholeScreen];
  const request = Buffer.alloc(12);
  request.writeUInt8(randr.majorOpcode, 0);
  request.writeUInt8(getMonitors, 1);
  request.writeUInt16LE(3, 2);
  request.writeUInt32LE(x11.root, 4);
  request.writeUInt8(1, 8);
  const monitors = parseMonitors(await x11.askRaw(request).catch(() => Buffer.alloc(24)));
  monitors.sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary));
  return monitors.length > 0 ? monitors : [wholeScreen];
}

/**
 * How much larger than usual the desktop draws. Programs take it from the size of texts among the
 * resources; some desktops instead double everything, and leave the texts as they were.
 */
export function parseScale(resources: string, windowScale = 1): number {
  const dpi = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources)?.[1] ?? 96);
  const textScale = Math.max(1, dpi / 96);
  const scale = textScale < windowScale ? textScale * windowScale : textScale;
  return Math.round(scale * 4) / 4;
}
