import type { Size } from '../types';
import { MemoryRoom } from './MemoryRoom';
import type { PixelMemory, PlanarPicture } from './PixelMemory';
import type { Sprite } from './SpriteRoom';

const PIXEL_BYTES = 4;

/** Pixels of red, green, blue and opacity on their way between a canvas and planes. */
export class ColorPixels {
  private readonly room: MemoryRoom;
  private address = 0;

  constructor(private readonly memory: PixelMemory) {
    this.room = new MemoryRoom(memory);
  }

  /** Room for a picture's pixels. It must be filled and read before the next call. */
  take({ width, height }: Size): Uint8Array<ArrayBuffer> {
    const length = PIXEL_BYTES * width * height;
    this.address = this.room.take(length);
    return this.memory.view(this.address, length);
  }

  /** What has been put in becomes a picture of this size. */
  toPicture({ y, u, v, mask, isHalf }: PlanarPicture): void {
    const size = [y.width, y.height] as const;
    const planes = [y.address, u.address, v.address, mask.address] as const;
    this.memory.routines.readColors(this.address, ...size, ...planes, y.stride, u.stride, isHalf);
  }

  toSprite({ address, stride, width, height }: Sprite): void {
    const { readSprite } = this.memory.routines;
    readSprite(this.address, width, height, address, stride);
  }

  fromPicture({ y, u, v, isHalf }: PlanarPicture): Uint8Array<ArrayBuffer> {
    const pixels = this.take(y);
    const colors = [u.address, v.address, u.stride, isHalf] as const;
    const { writeColors } = this.memory.routines;
    writeColors(y.address, y.stride, ...colors, y.width, y.height, this.address);
    return pixels;
  }
}
