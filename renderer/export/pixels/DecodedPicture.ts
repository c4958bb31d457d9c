/*
 * Copies a part of each video frame into planes that the routines can read, and reports which
 * rectangles differ from the call before. Frames whose planes already fit are copied as they are,
 * others are converted from RGBX pixels. While the part stays the same, a fitting frame renews the
 * kept picture band by band; otherwise a room is filled anew. Calls share the rooms and wait for
 * copies while using them, so one read must end before the next begins.
 */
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

/** A frame is compared while its rows are still in the processor's own memory. */
const BAND_ROWS = 8 * GROUP_ROWS;

/** Whether a frame's planes have the form that the routines expect. */
function isPlain({ format, colorSpace }: VideoFrame): boolean {
  // A fullRange of null counts as limited, while a matrix of null sends the frame the way over
  // RGBX.
  return format === 'I420' && colorSpace.matrix === 'bt709' && !colorSpace.fullRange;
}

/** The latest frame of a video, and where it differs from the one before. */
export class DecodedPicture {
  private readonly rooms: PictureRoom[];
  private readonly band: PictureRoom;
  private readonly found: MemoryRoom;
  private latest: { picture: PlanarPicture; frame: VideoFrame; part: Rect } | null = null;

  constructor(
    private readonly memory: PixelMemory,
    private readonly pixels: ColorPixels,
  ) {
    this.rooms = [new PictureRoom(memory, true), new PictureRoom(memory, true)];
    this.band = new PictureRoom(memory, true);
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
    if (isSamePart && isPlain(frame)) {
      // The planes are overwritten in place, so a picture handed out by an earlier call shows the
      // new frame too.
      const { picture } = before;
      this.latest = { picture, frame, part };
      return { picture, changed: await this.renew(picture, frame, part) };
    }
    // The first room holds the latest picture; without the swap the new frame would overwrite what
    // it is compared with.
    if (isSamePart) this.rooms.reverse();
    const picture = await this.fill(this.rooms[0]!, frame, part);
    this.latest = { picture, frame, part };
    const changed = isSamePart
      ? this.findChanges(before.picture, picture)
      : [{ ...part, x: 0, y: 0 }];
    return { picture, changed };
  }

  /** Answers what has changed. A second picture to compare with would need as much memory again. */
  private async renew(picture: PlanarPicture, frame: VideoFrame, part: Rect): Promise<Rect[]> {
    const changed: Rect[] = [];
    for (let y = 0; y < part.height; y += BAND_ROWS) {
      const place = { x: 0, y, width: part.width, height: Math.min(BAND_ROWS, part.height - y) };
      const band = this.band.take(place);
      await this.copyPlanes(frame, { ...place, x: part.x, y: part.y + y }, band);
      for (const change of this.findChanges(cutPicture(picture, place), band)) {
        const rows = { ...place, y: change.y, height: change.height };
        // Comes after the comparison, since it wipes out the old rows. Row 32 of the band that
        // begins at 128 goes to row 160 of the picture.
        this.memory.copy(cutPicture(band, rows), cutPicture(picture, { ...rows, y: y + rows.y }));
        addChange(changed, { ...change, y: y + change.y });
      }
    }
    return changed;
  }

  private async fill(room: PictureRoom, frame: VideoFrame, part: Rect): Promise<PlanarPicture> {
    if (!isPlain(frame)) {
      const whole = room.take(findSize(frame));
      await this.readPixels(frame, whole);
      return cutPicture(whole, part);
    }
    // Room is taken for the whole frame, so that a part that grows later fits without new memory.
    const picture = cutPicture(room.take(findSize(frame)), { ...part, x: 0, y: 0 });
    await this.copyPlanes(frame, part, picture);
    return picture;
  }

  private async copyPlanes(frame: VideoFrame, part: Rect, { y, u, v }: PlanarPicture) {
    // One view spans all three planes, so they must lie in the order y, u, v; the offsets count
    // from the first byte of y.
    const end = v.address + v.stride * v.height;
    // The part counts from the corner of the visible pixels, but copyTo counts from that of the
    // coded ones.
    const { x = 0, y: top = 0 } = frame.visibleRect ?? {};
    await frame.copyTo(this.memory.view(y.address, end - y.address), {
      rect: { ...part, x: x + part.x, y: top + part.y },
      layout: [y, u, v].map(({ address, stride }) => ({ offset: address - y.address, stride })),
    });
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
    // Four bytes for each group of each plane: 1080 rows make 68 groups and 816 bytes, and the
    // second plane's results begin at byte 272.
    const start = this.found.take(3 * 4 * count);
    const { memory, findChanges } = this.memory.routines;
    for (const [index, [a, b]] of pairPlanes(old, picture).entries()) {
      const way = [a.address, a.stride, b.address, b.stride] as const;
      const groupRows = index === 0 ? GROUP_ROWS : GROUP_ROWS / 2;
      findChanges(...way, b.width, b.height, groupRows, start + 4 * count * index);
    }
    // Viewed only now, because a view made before the memory grows would be cut off from it.
    const found = new Uint32Array(memory.buffer, start, 3 * count);
    const changed: Rect[] = [];
    for (let group = 0; group < count; group++) {
      let [left, right] = [width, 0];
      for (let plane = 0; plane < 3; plane++) {
        // The lower half holds the first changed column, the upper half the one after the last. In
        // a halved plane, 0x00300010 means 16 to 48, so 32 to 96 in the picture.
        const columns = found[plane * count + group]!;
        if (columns === 0) continue;
        const scale = plane === 0 ? 1 : 2;
        left = Math.min(left, scale * (columns & 0xffff));
        right = Math.max(right, scale * (columns >>> 16));
      }
      if (right === 0) continue;
      const y = GROUP_ROWS * group;
      const change = { x: left, y, width: right - left, height: Math.min(GROUP_ROWS, height - y) };
      addChange(changed, change);
    }
    return changed;
  }
}

/** Neighbouring groups are reported as one change. */
function addChange(changed: Rect[], change: Rect): void {
  // Only the last change is looked at, so changes must come from top to bottom. The union spans
  // both: columns 10 to 20 and 50 to 60 become 10 to 60.
  const last = changed.at(-1);
  if (last && last.y + last.height === change.y)
    changed[changed.length - 1] = uniteRects([last, change]);
  else changed.push(change);
}
