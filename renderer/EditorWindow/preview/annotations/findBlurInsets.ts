import type { Point, Rect } from '../../../scene/geometry';
import type { AnnotationBox } from './moveAnnotation';

/** How far a blurred area ends inside its box, in parts of the box; outside of it when below 0. */
interface BlurInset {
  part: number;
  /** There is no more of the preview. */
  isCut: boolean;
}

/**
 * Where a blurred area ends at the top, the right, the bottom and the left. The camera's movement makes what
 * it hides longer, by half of `smeared` on both sides. All in percent of the video.
 */
export function findBlurInsets(
  { position, size }: AnnotationBox,
  seen: Rect,
  smeared: Point,
): BlurInset[] {
  const findInset = (hidden: number, length: number, smear: number) => ({
    part: Math.max(hidden, -smear / 2) / length,
    isCut: hidden > -smear / 2,
  });
  const [right, bottom] = [position.x + size.width, position.y + size.height];
  return [
    findInset(seen.y - position.y, size.height, smeared.y),
    findInset(right - seen.x - seen.width, size.width, smeared.x),
    findInset(bottom - seen.y - seen.height, size.height, smeared.y),
    findInset(seen.x - position.x, size.width, smeared.x),
  ];
}
