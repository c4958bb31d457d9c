import type { Point } from '../../scene/geometry';
import type { Size } from '../types';
import { MemoryRoom } from './MemoryRoom';
import type { Draw, PatchBrush } from './PatchBrush';
import type { PixelMemory, PlanarPicture } from './PixelMemory';
import { cutSprite, SPRITE_PIXEL_BYTES, type Sprite, type SpriteRoom } from './SpriteRoom';

/** The routines count places in a sprite in such parts of a pixel. */
const PLACE_PARTS = 65_536;

/** Where a copy is moved to, and how much of it is seen. */
export interface SpriteCopy extends Point {
  part: number;
}

/**
 * Draws small pictures wherever they move, in any size. A canvas does the same, but it takes several times
 * as long, most of it for getting the pixels out of it again.
 */
export class SpriteBrush {
  private readonly table: MemoryRoom;

  constructor(
    private readonly memory: PixelMemory,
    private readonly brush: PatchBrush,
  ) {
    this.table = new MemoryRoom(memory);
  }

  /** Makes a sprite of what a canvas shows. Around it is a border of one empty pixel. */
  read(room: SpriteRoom, { width, height }: Size, draw: Draw): Sprite {
    const sprite = room.take({ width: width + 2, height: height + 2 });
    const inner = cutSprite(sprite, { x: 1, y: 1, width, height });
    this.brush.paintSprite(inner, { x: 0, y: 0, width, height }, draw);
    return sprite;
  }

  /** `matrix` says where in the frame the pixels of the sprite lie; the target begins at `origin`. */
  draw(sprite: Sprite, matrix: DOMMatrix, target: Sprite, origin: Point): void {
    const { a, b, c, d, e, f } = matrix.translate(-1, -1).inverse();
    // Places are measured at the middle of each pixel.
    const [x, y] = [origin.x + 0.5, origin.y + 0.5];
    const start = [a * x + c * y + e - 0.5, b * x + d * y + f - 0.5];
    const places = [...start, a, b, c, d].map((value) => Math.round(PLACE_PARTS * value));
    this.memory.routines.drawSprite(
      ...([sprite, target].flatMap(({ address, stride, width, height }) => [
        ...[address, stride, width, height],
      ]) as [number, number, number, number, number, number, number, number]),
      ...(places as [number, number, number, number, number, number]),
    );
  }

  /** Adds up copies of a part of a sprite, whose surroundings are seen too when they are moved. */
  mix(from: Sprite, to: Sprite, copies: readonly SpriteCopy[]): void {
    const numbers = copies.flatMap(({ x, y, part }) => [
      y * from.stride + SPRITE_PIXEL_BYTES * x,
      Math.min(32_767, Math.round(32_768 * part)),
    ]);
    const table = this.table.take(4 * numbers.length);
    const { memory, mixMoved } = this.memory.routines;
    new Int32Array(memory.buffer, table, numbers.length).set(numbers);
    const way = [from.address, from.stride, to.address, to.stride] as const;
    mixMoved(...way, to.width, to.height, table, copies.length);
  }

  /** Both have the same size. */
  lay({ address, stride }: Sprite, { y, u, v, isHalf }: PlanarPicture): void {
    const planes = [y.address, y.stride, u.address, v.address, u.stride] as const;
    this.memory.routines.laySprite(address, stride, y.width, y.height, ...planes, isHalf);
  }
}
