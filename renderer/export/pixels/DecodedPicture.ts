import type { Rect } from '../../scene/geometry';
import type { Size } from '../types';
import type { ColorPixels } from './ColorPixels';
import { PictureRoom } from './PictureRoom';
import { cutPicture, type PixelMemory, type PlanarPicture, pairPlanes } from './PixelMemory';
import { isInside, uniteRects } from './pixelRects';

/** Rows are compared in groups of this many; halved colours have half of them. */
const GROUP_ROWS = 16;

export function findSize({ visibleRect, codedWidth, codedHeight }: VideoFrame): Size {
  const { width, height } = visibleRect ?? { width: codedWidth, height: codedHeight };
  return { width, height };
}

/** Whether the planes of a frame are like ours. */
function isPlain({ format, colorSpace }: VideoFrame): boolean {
  return format === 'I420' && colorSpace.matrix === 'bt709' && !colorSpace.fullRange;
}

/** The latest frame of a video, and where it differs from the one before. */
export class DecodedPicture {
  private readonly rooms: PictureRoom[];
  private latest: { picture: PlanarPicture; frame: VideoFrame; part: Rect } | null = null;

  constructor(
    private readonly memory: PixelMemory,
    private readonly pixels: ColorPixels,
  ) {
    this.rooms = [new PictureRoom(memory, true), new PictureRoom(memory, true)];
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
      // Some decoders keep their frames where only the browser can read them.
      const context = new OffscreenCanvas(width, height).getContext('2d')!;
      context.drawImage(frame, 0, 0, width, height);
      pixels.set(context.getImageData(0, 0, width, height).data);
    }
    this.pixels.toPicture(picture);
  }

  private findChanges(old: PlanarPicture, picture: PlanarPicture): Rect[] {
    const { width, height } = picture.y;
    const changed: Rect[] = [];
    for (let y = 0; y < height; y += GROUP_ROWS) {
      const group = { x: 0, y, width, height: Math.min(GROUP_ROWS, height - y) };
      const planes = pairPlanes(cutPicture(old, group), cutPicture(picture, group));
      const spans = planes.flatMap(([a, b]) => {
        const { findChangedColumns } = this.memory.routines;
        const columns = findChangedColumns(
          a.address,
          a.stride,
          b.address,
          b.stride,
          b.width,
          b.height,
        );
        if (!columns) return [];
        const scale = b === planes[0]![1] ? 1 : 2;
        const [start, end] = [scale * (columns & 0xffff), scale * (columns >>> 16)];
        return [{ ...group, x: start, width: end - start }];
      });
      if (spans.length === 0) continue;
      // What follows each other is one change.
      const last = changed.at(-1);
      const before = last && last.y + last.height === y ? changed.splice(-1) : [];
      changed.push(uniteRects([...before, ...spans]));
    }
    return changed;
  }
}
