/*
 * Paints the rectangles findRim returns into a grid of numbers and checks their sum, their highest
 * value and their symmetry.
 */
import { expect, test } from 'vitest';
import { findRim, type RoundedRect } from './softEdges';

/**
 * Adds coverage up instead of setting it, so that a wholly covered pixel painted again rises above
 * 1.
 */
const draw = (shape: RoundedRect) => {
  const { inside, edge } = findRim(shape);
  const rows = Array.from({ length: shape.height }, () => Array<number>(shape.width).fill(0));
  for (const [covered, places] of [[1, inside] as const, ...edge]) {
    for (const { x, y, width, height } of places) {
      for (let row = y; row < y + height; row++) {
        for (let column = x; column < x + width; column++) rows[row]![column]! += covered;
      }
    }
  }
  return rows;
};

test.each([
  { width: 60, height: 44, radius: 20 },
  { width: 9, height: 7, radius: 99 },
  { width: 5, height: 4, radius: 0 },
])(
  'the pixels of a rounded rectangle cover its area, each painted once: $width × $height, radius $radius',
  ({ width, height, radius }) => {
    const rows = draw({ x: 0, y: 0, width, height, radius });
    expect(Math.max(...rows.flat())).toBe(1);
    const corner = Math.min(radius, Math.floor(width / 2), Math.floor(height / 2));
    // Four corner squares lose what their quarter circles leave free. For 9 × 7 with radius 99 the
    // corner is 3, and the area is 63 - 0.858 × 9, about 55.3.
    const area = width * height - (4 - Math.PI) * corner ** 2;
    const painted = rows.flat().reduce((sum, covered) => sum + covered, 0);
    expect(Math.abs(painted - area)).toBeLessThan(0.15 * (corner + 1));
    expect(rows).toEqual(rows.toReversed());
    expect(rows).toEqual(rows.map((row) => row.toReversed()));
  },
);
