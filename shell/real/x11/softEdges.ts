import type { Rect } from '../../index';

export interface RoundedRect extends Rect {
  radius: number;
}

export interface Rim {
  /** What the shape covers wholly, row by row. */
  inside: Rect[];
  /** Single pixels that it covers in part, by how much of them. */
  edge: Map<number, Rect[]>;
}

/** As many steps as the eye needs to take them for a smooth line. */
const coverageSteps = 16;

/** Tells the pixels of a rounded rectangle that are covered wholly from those of its rim. */
export function findRim({ x, y, width, height, radius }: RoundedRect): Rim {
  const corner = Math.min(Math.round(radius), Math.floor(width / 2), Math.floor(height / 2));
  const inside: Rect[] = [];
  const edge: Rim['edge'] = new Map();
  for (let row = 0; row < corner; row += 1) {
    const top = y + row;
    const bottom = y + height - 1 - row;
    let column = 0;
    for (; column < corner; column += 1) {
      const distance = Math.hypot(corner - column - 0.5, corner - row - 0.5);
      const covered = Math.round((corner + 0.5 - distance) * coverageSteps) / coverageSteps;
      if (covered >= 1) break;
      if (covered <= 0) continue;
      const right = x + width - 1 - column;
      const pixels = [x + column, right].flatMap((left) =>
        [top, bottom].map((line) => ({ x: left, y: line, width: 1, height: 1 })),
      );
      edge.set(covered, [...(edge.get(covered) ?? []), ...pixels]);
    }
    const wide = { x: x + column, width: width - 2 * column, height: 1 };
    inside.push({ ...wide, y: top }, { ...wide, y: bottom });
  }
  inside.push({ x, y: y + corner, width, height: height - 2 * corner });
  return { inside: inside.filter((rect) => rect.width > 0 && rect.height > 0), edge };
}

/**
 * How much of a shadow's darkness is left at a distance inside the edge of its shape, or outside of it, which
 * is less than 0.
 */
export const shadeAt = (distance: number, blur: number) =>
  1 / (1 + Math.exp((-1.7 * distance) / blur));
