import type { ColorPixels } from './ColorPixels';
import { PictureRoom } from './PictureRoom';
import { type PixelMemory, type PlanarPicture, pairPlanes } from './PixelMemory';

/** Rows are compared in groups of this many; halved colours have half of them. */
const GROUP_ROWS = 16;

/** Rows from one to before another. */
export interface Rows {
  start: number;
  end: number;
}

/** Whether the planes of a frame are like ours. */
function isPlain({ format, colorSpace }: VideoFrame): boolean {
  return format === 'I420' && colorSpace.matrix === 'bt709' && !colorSpace.fullRange;
}

/** The latest frame of a video, and where it differs from the one before. */
export class DecodedPicture {
  private readonly rooms: PictureRoom[];
  private picture: PlanarPicture | null = null;
  private shown: VideoFrame | null = null;

  constructor(
    private readonly memory: PixelMemory,
    private readonly pixels: ColorPixels,
  ) {
    this.rooms = [new PictureRoom(memory, true), new PictureRoom(memory, true)];
  }

  async read(frame: VideoFrame): Promise<{ picture: PlanarPicture; changed: readonly Rows[] }> {
    if (this.picture && frame === this.shown) return { picture: this.picture, changed: [] };
    const { width, height } = frame.visibleRect ?? {
      width: frame.codedWidth,
      height: frame.codedHeight,
    };
    this.rooms.reverse();
    const picture = this.rooms[0]!.take({ width, height });
    if (isPlain(frame)) await this.readPlanes(frame, picture);
    else await this.readPixels(frame, picture);
    const changed = this.findChanges(picture);
    this.picture = picture;
    this.shown = frame;
    return { picture, changed };
  }

  private async readPlanes(frame: VideoFrame, { y, u, v }: PlanarPicture): Promise<void> {
    const end = v.address + v.stride * v.height;
    await frame.copyTo(this.memory.view(y.address, end - y.address), {
      layout: [y, u, v].map(({ address, stride }) => ({ offset: address - y.address, stride })),
    });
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

  private findChanges(picture: PlanarPicture): Rows[] {
    const { height } = picture.y;
    const before = this.picture;
    const isAlike = (['width', 'height', 'stride'] as const).every(
      (key) => before?.y[key] === picture.y[key],
    );
    if (!before || !isAlike) {
      return [{ start: 0, end: height }];
    }
    const planes = pairPlanes(before, picture);
    const changed: Rows[] = [];
    for (let start = 0; start < height; start += GROUP_ROWS) {
      const isChanged = planes.some(([a, b]) => {
        const first = (start * b.height) / height;
        const count = Math.min(b.height - first, (GROUP_ROWS * b.height) / height);
        const [from, to] = [a.address + first * a.stride, b.address + first * b.stride];
        return this.memory.routines.isDifferent(from, to, count * b.stride);
      });
      if (!isChanged) continue;
      const end = Math.min(height, start + GROUP_ROWS);
      const last = changed.at(-1);
      if (last?.end === start) last.end = end;
      else changed.push({ start, end });
    }
    return changed;
  }
}
