/*
 * Draws the rectangles of roundedRows as text, so that the expected shapes can be read as
 * pictures.
 */
import { expect, test } from 'vitest';
import { roundedRows } from './windowHints';

function draw(part: Parameters<typeof roundedRows>[0]): string[] {
  const rows = Array.from({ length: part.height }, () => Array(part.width).fill('.'));
  for (const { x, y, width, height } of roundedRows({ ...part, x: 0, y: 0 })) {
    for (let row = y; row < y + height; row += 1) rows[row]!.fill('#', x, x + width);
  }
  return rows.map((row) => row.join(''));
}

test('corners are cut evenly on every side', () => {
  // With corner 4, the first row is inset by 4 - √(16 - 12.25), rounded to 2, the second by 1 and
  // the third by 0.
  expect(draw({ x: 5, y: 5, width: 12, height: 9, radius: 4 })).toEqual([
    '..########..',
    '.##########.',
    '############',
    '############',
    '############',
    '############',
    '############',
    '.##########.',
    '..########..',
  ]);
});

test('a radius larger than the part makes a pill, not a hole', () => {
  // The corner shrinks to 2, half the height.
  expect(draw({ x: 0, y: 0, width: 8, height: 4, radius: 99 })).toEqual([
    '.######.',
    '########',
    '########',
    '.######.',
  ]);
});
