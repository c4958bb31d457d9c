import type { Rect } from '../../scene/geometry';
import type { Size } from '../types';
import type { ColorPixels } from './ColorPixels';
import { MemoryRoom } from './MemoryRoom';
import { PictureRoom } from './PictureRoom';
import { cutPicture, type PixelMemory, type PlanarPicture, pairPlanes } from './PixelMemory';
import { isInside, uniteRects } from './pixelRects';

/** Rows are compared in groups of this many; halved colours have half of them. */
const GROUP_ROWS = 16;

export function findSize({ visibleRect, codedWidth, codedHeight }: VideoFrame): Size {
  const { width, height } = visibleRect ?? { width: codedWidth, height: codedHeight };
  return { width, height };
}

/** Whether a frame's planes have the form that the routines expect. */
function isPlain({ format, colorSpace }: VideoFrame): boolean {
  return format === 'I420' && colorSpace.matrix === 'bt709' && !colorSpace.fullRange;
}

/** The latest frame of a video, and where it differs from the one before. */
export class DecodedPicture {
  private readonly rooms: PictureRoom[];
  private readonly found: MemoryRoom;
  private latest: { picture: PlanarPicture; frame: VideoFrame; part: Rect } | null = null;

  constructor(
    private readonly memory: PixelMemory,
    private readonly pixels: ColorPixels,
  ) {
    this.rooms = [new PictureRoom(memory, true), new PictureRoom(memory, true)];
    this.found = new MemoryRoom(memory);
  }

  /** The picture and what has changed of it begin where the part does. */
  async read(
    frame: VideoFrame,
    part: Rect,
  ): Promise<{ picture: PlanarPicture; changed: readonly Rect[] }> {
    const before = this.latest;
    const isSamePart =
      before !== null && isInside(part, before.part) && isInside(before.part, part);
    if (isSamePart && before.frame === frame) return { picture: before.picture, changed: [] };
    this.rooms.reverse();
    const picture = await this.fill(this.rooms[0]!, frame, part);
    this.latest = { picture, frame, part };
    const changed = isSamePart
      ? this.findChanges(before.picture, picture)
      : [{ ...part, x: 0, y: 0 }];
    return { picture, changed };
  }

  private async fill(room: PictureRoom, frame: VideoFrame, part: Rect): Promise<PlanarPicture> {
    if (!isPlain(frame)) {
      const whole = room.take(findSize(frame));
      await this.readPixels(frame, whole);
      return cutPicture(whole, part);
    }
    const picture = room.take(part);
    const { y, u, v } = picture;
    const end = v.address + v.stride * v.height;
    const { x = 0, y: top = 0 } = frame.visibleRect ?? {};
    await frame.copyTo(this.memory.view(y.address, end - y.address), {
      rect: { ...part, x: x + part.x, y: top + part.y },
      layout: [y, u, v].map(({ address, stride }) => ({ offset: address - y.address, stride })),
    });
    return picture;
  }

  private async readPixels(frame: VideoFrame, picture: PlanarPicture): Promise<void> {
    const { width, height } = picture.y;
    const pixels = this.pixels.take(picture.y);
    try {
      await frame.copyTo(pixels, { format: 'RGBX' });
    } catch {
      // Some decoders keep frames in memory that only the browser itself can read.
      const context = new OffscreenCanvas(width, height).getContext('2d')!;
      context.drawImage(frame, 0, 0, width, height);
      pixels.set(context.getImageData(0, 0, width, height).data);
    }
    this.pixels.toPicture(picture);
  }

  private findChanges(old: PlanarPicture, picture: PlanarPicture): Rect[] {
    const { width, height } = picture.y;
    const count = Math.ceil(height / GROUP_ROWS);
    const start = this.found.take(3 * 4 * count);
    const { memory, findChanges } = this.memory.routines;
    for (const [index, [a, b]] of pairPlanes(old, picture).entries()) {
      const way = [a.address, a.stride, b.address, b.stride] as const;
      const groupRows = index === 0 ? GROUP_ROWS : GROUP_ROWS / 2;
      findChanges(...way, b.width, b.height, groupRows, start + 4 * count * index);
    }
    const found = new Uint32Array(memory.buffer, start, 3 * count);
    const changed: Rect[] = [];
    for (let group = 0; group < count; group++) {
      let [left, right] = [width, 0];
      for (let plane = 0; plane < 3; plane++) {
        const columns = found[plane * count + group]!;
        if (columns === 0) continue;
        const scale = plane === 0 ? 1 : 2;
        left = Math.min(left, scale * (columns & 0xffff));
        right = Math.max(right, scale * (columns >>> 16));
      }
      if (right === 0) continue;
      const y = GROUP_ROWS * group;
      const change = { x: left, y, width: right - left, height: Math.min(GROUP_ROWS, height - y) };
      const last = changed.at(-1);
      // Neighbouring groups are reported as one change.
      if (last && last.y + last.height === y)
        changed[changed.length - 1] = uniteRects([last, change]);
      else changed.push(change);
    }
    return changed;
  }
}
