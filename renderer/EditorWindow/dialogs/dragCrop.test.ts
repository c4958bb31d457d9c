/*
 * Checks that dragged edges respect the frame and the smallest side.
 */
import { expect, test } from 'vitest';
import { type CropEdge, dragCrop } from './dragCrop';

/**
 * Its right and bottom edges both lie at 0.7.
 */
const crop = { x: 0.2, y: 0.2, width: 0.5, height: 0.5 };

test.each<CropEdge>(['top', 'bottom'])(
  'a strip at the upper edge stays as it is when its %s is pushed inwards',
  (edge) => {
    // This height is already below the usual minimum of 0.1, so it becomes its own minimum.
    const strip = { x: 0, y: 0, width: 1, height: 0.05 };
    expect(dragCrop(strip, [edge], 0, edge === 'top' ? 0.02 : -0.02)).toEqual(strip);
  },
);

// Expected values are x, y, width and height. Pushing the top down by 0.9 stops at 0.7 - 0.1 =
// 0.6.
test.each<[CropEdge[], number, number[]]>([
  [['top'], 0.9, [0.2, 0.6, 0.5, 0.1]],
  [['top'], -0.9, [0.2, 0, 0.5, 0.7]],
  [['left'], 0.1, [0.3, 0.2, 0.4, 0.5]],
  [['bottom'], 0.9, [0.2, 0.2, 0.5, 0.8]],
  [['right'], -0.9, [0.2, 0.2, 0.1, 0.5]],
  [['top', 'left'], -0.1, [0.1, 0.1, 0.6, 0.6]],
  [[], 0.9, [0.5, 0.5, 0.5, 0.5]],
])(
  'the edges %j dragged by %d stay inside the frame, and the others stay',
  (edges, by, expected) => {
    const { x, y, width, height } = dragCrop(crop, edges, by, by);
    const actual = [x, y, width, height];
    expected.forEach((value, index) => {
      expect(actual[index]).toBeCloseTo(value, 9);
    });
  },
);
