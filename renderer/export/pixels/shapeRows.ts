import { squirclePoints } from '../../scene/frame/squircle';
import type { Point, RoundedRect } from '../../scene/geometry';

/** How many lines through a row of pixels tell how much of them is covered, as the routines have it. */
const LINES = 4;
/** Where each line enters the shape and leaves it, and how much of the row's height is covered. */
export const ROW_LENGTH = 2 * LINES + 1;

/** One side of a shape, for heights that only grow. */
class Side {
  private index = 0;

  /** From the top downwards, and perhaps up again on the other side. */
  constructor(private readonly points: readonly Point[]) {}

  at(y: number): number {
    const { points } = this;
    while (this.index < points.length - 2 && points[this.index + 1]!.y <= y) this.index++;
    const [from, to] = [points[this.index]!, points[this.index + 1]!];
    return from.x + ((to.x - from.x) * (y - from.y)) / (to.y - from.y);
  }
}

/** Describes rows of pixels, from `top` on, by how a shape lies in them. */
export function writeShapeRows(rows: Float32Array, shape: RoundedRect, top: number): void {
  const [first, ...others] = squirclePoints(shape);
  if (!first) return;
  const right = new Side([first, ...others]);
  const left = new Side([first, ...others.reverse()]);
  const bottom = shape.y + shape.height;
  rows.fill(0);
  for (let at = 0, y = top; at < rows.length; at += ROW_LENGTH, y++) {
    const start = Math.max(y, shape.y);
    const height = Math.min(y + 1, bottom) - start;
    if (height <= 0) continue;
    for (let line = 0; line < LINES; line++) {
      const middle = start + ((line + 0.5) / LINES) * height;
      rows[at + 2 * line] = left.at(middle);
      rows[at + 2 * line + 1] = right.at(middle);
    }
    rows[at + 2 * LINES] = height;
  }
}
