import type { Rect } from '../../scene/geometry';
import type { Size } from '../types';
import { MemoryRoom } from './MemoryRoom';
import type { PixelMemory } from './PixelMemory';

/** Brightness, two colours and opacity side by side, so that a pixel can be moved as one. */
export interface Sprite extends Size {
  address: number;
  /** From the start of one row to that of the next. */
  stride: number;
}

export const SPRITE_PIXEL_BYTES = 4;
/** The routines work on whole groups of pixels, also at the end of a row. */
const GROUP = 8;

/** Room for a sprite whose size may change. */
export class SpriteRoom {
  private readonly room: MemoryRoom;

  constructor(private readonly memory: PixelMemory) {
    this.room = new MemoryRoom(memory);
  }

  /** It is empty. */
  take({ width, height }: Size): Sprite {
    const stride = SPRITE_PIXEL_BYTES * GROUP * Math.ceil(width / GROUP);
    const address = this.room.take(stride * height);
    this.memory.view(address, stride * height).fill(0);
    return { address, stride, width, height };
  }
}

/** A part of a sprite, in the same memory. */
export function cutSprite({ address, stride }: Sprite, { x, y, width, height }: Rect): Sprite {
  return { address: address + y * stride + SPRITE_PIXEL_BYTES * x, stride, width, height };
}
