import type { CameraTransform } from '../../scene/camera/cameraTransform';
import type { Point, Rect } from '../../scene/geometry';
import type { CameraBlur, CameraSample } from '../picture/frameContent';
import type { PictureRoom } from './PictureRoom';
import { type PixelMemory, type PlanarPicture, pairPlanes } from './PixelMemory';

/** Shorter blurs aren't seen as movement; they only make letters less sharp. */
const SHORTEST_PX = 2;
/**
 * The samples of a zoom count most in the middle of their way. An even blur over this part of the
 * way looks the same.
 */
const ZOOM_SHARE = 0.77;

/** Beyond it, the pixels at the edge are repeated. */
export const LARGEST_MARGIN = 64;

/** How far the pixels of a frame move while it is taken: by `move`, and by `growth` from a centre on. */
export interface Smear {
  move: Point;
  growth: number;
  center: Point;
}

/** Null when it wouldn't be seen in this area. */
export function findSmear({ motion, zoom }: CameraBlur, area: Rect): Smear | null {
  const isMove = motion.velocity.x !== 0 || motion.velocity.y !== 0;
  const smear = isMove
    ? { move: motion.velocity, growth: 0, center: { x: 0, y: 0 } }
    : { move: { x: 0, y: 0 }, growth: ZOOM_SHARE * zoom.strength, center: zoom.center };
  return measureSmear(smear, area) < SHORTEST_PX ? null : smear;
}

/** How much of the picture has to lie around what is seen of it: at its edges, sixteen pixels move as one. */
export function findMargin(smear: Smear, area: Rect): number {
  return Math.min(LARGEST_MARGIN, 16 + 2 * Math.ceil(measureSmear(smear, area) / 4 + 1));
}

/** The longest way of a pixel in this area: from half of it before its place to half of it behind. */
export function findLongestWay({ move, growth, center }: Smear, area: Rect): Point {
  const reach = (from: number, length: number, middle: number) =>
    growth * Math.max(Math.abs(from - middle), Math.abs(from + length - middle));
  return {
    x: Math.abs(move.x) + reach(area.x, area.width, center.x),
    y: Math.abs(move.y) + reach(area.y, area.height, center.y),
  };
}

function measureSmear(smear: Smear, area: Rect): number {
  const { x, y } = findLongestWay(smear, area);
  return Math.hypot(x, y);
}

/** Blurs pictures along the way that the camera takes. */
export class CameraSmear {
  constructor(
    private readonly memory: PixelMemory,
    private readonly room: PictureRoom,
  ) {}

  /**
   * The mean of a picture with itself, moved apart by half of the way, then that with itself by a quarter
   * of it, and so on: each step doubles the number of copies, so that no single one is seen. Every second
   * step is written over the given picture.
   */
  blur(picture: PlanarPicture, area: Rect, smear: Smear): PlanarPicture {
    const longest = measureSmear(smear, area);
    let blurred = picture;
    let next = this.room.take(area);
    for (let part = 0.5; part * longest >= 1; part /= 4) {
      const isTwice = (part / 2) * longest >= 1;
      for (const [from, to] of pairPlanes(blurred, next)) {
        const size = to.width / area.width;
        this.memory.routines.averageMoved(
          from.address,
          from.stride,
          to.address,
          to.stride,
          to.width,
          to.height,
          part * size * smear.move.x,
          part * size * smear.move.y,
          part * smear.growth,
          size * (smear.center.x - area.x),
          size * (smear.center.y - area.y),
          isTwice,
        );
      }
      [blurred, next] = [next, blurred];
    }
    return blurred;
  }

  /** What an open shutter sees: the pictures of several cameras, laid over each other. */
  async mix(
    samples: readonly CameraSample[],
    area: Rect,
    see: (camera: CameraTransform) => Promise<{ picture: PlanarPicture }>,
  ): Promise<PlanarPicture> {
    const mixed = this.room.take(area);
    let total = 0;
    for (const { camera, weight } of samples) {
      const { picture } = await see(camera);
      total += weight;
      if (total === weight) this.memory.copy(picture, mixed);
      else this.memory.mix(picture, mixed, weight / total);
    }
    return mixed;
  }
}
