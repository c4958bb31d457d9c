import type { Rect } from '../../scene/geometry';
import type { Size } from '../types';
import { PictureRoom } from './PictureRoom';
import { cutPicture, type PixelMemory, type PlanarPicture } from './PixelMemory';

/**
 * A frame of which most may stay for the next one. What is laid over it is taken off again, since that
 * takes less time than keeping a second picture without it.
 */
export class PaintedFrame {
  /** Ground and video; until the next frame with everything that lies over them. */
  readonly picture: PlanarPicture;
  private readonly rooms: PictureRoom[] = [];
  private covered: { area: Rect; before: PlanarPicture }[] = [];

  constructor(
    private readonly memory: PixelMemory,
    size: Size,
    private readonly isHalf: boolean,
  ) {
    this.picture = isHalf ? memory.allocatePacked(size) : memory.allocatePicture(size, false);
  }

  /** The part of the picture over which something is laid. */
  cover(area: Rect): PlanarPicture {
    const { memory, rooms, covered } = this;
    const part = cutPicture(this.picture, area);
    rooms[covered.length] ??= new PictureRoom(memory, this.isHalf);
    const before = rooms[covered.length]!.take(area);
    memory.copy(part, before);
    covered.push({ area, before });
    return part;
  }

  uncover(): void {
    for (const { area, before } of this.covered.reverse()) {
      this.memory.copy(before, cutPicture(this.picture, area));
    }
    this.covered = [];
  }
}
