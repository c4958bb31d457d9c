import type { Size } from '../types';
import { cutPicture, type PixelMemory, type PlanarPicture } from './PixelMemory';

/** A quarter more than is needed, so that slow growth doesn't ask for new room at each step. */
const SPARE = 1.25;

/**
 * Room for one picture whose size may change. When it is known how large it can become, the room is never
 * outgrown: that would leave memory behind, and what isn't used takes none.
 */
export class PictureRoom {
  private room: PlanarPicture | null = null;

  constructor(
    private readonly memory: PixelMemory,
    private readonly isHalf: boolean,
    private readonly largest: Size = { width: 0, height: 0 },
  ) {}

  /** What was in it stays, as long as there is enough room. */
  take({ width, height }: Size): PlanarPicture {
    const { largest } = this;
    const { y } = this.room ?? {};
    if (!this.room || !y || y.width < width || y.height < height) {
      const spare = y ? SPARE : 1;
      this.room = this.memory.allocatePicture(
        {
          width: Math.max(largest.width, Math.ceil(spare * Math.max(width, y?.width ?? 0))),
          height: Math.max(largest.height, Math.ceil(spare * Math.max(height, y?.height ?? 0))),
        },
        this.isHalf,
      );
    }
    return cutPicture(this.room, { x: 0, y: 0, width, height });
  }
}
