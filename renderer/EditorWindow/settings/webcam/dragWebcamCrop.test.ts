import { expect, test } from 'vitest';
import type { CropRegion } from '../../../project/types';
import { dragWebcamCrop, mirrorWebcamCrop, type WebcamCropPart } from './dragWebcamCrop';

const crop = { x: 0.2, y: 0.2, width: 0.5, height: 0.5 };

test.each<[string, WebcamCropPart, number, number, CropRegion]>([
  ['moved beyond the edge keeps its size', 'move', 0.6, -0.4, { ...crop, x: 0.5, y: 0 }],
  [
    'drawn in past its opposite corner keeps a least size',
    'nw',
    0.9,
    0.9,
    { x: 0.62, y: 0.62, width: 0.08, height: 0.08 },
  ],
  ['drawn out ends at the frame', 'se', 0.9, 0.1, { ...crop, width: 0.8, height: 0.6 }],
  [
    'changed at one corner keeps the other edges',
    'ne',
    -0.1,
    0.1,
    { x: 0.2, y: 0.3, width: 0.4, height: 0.4 },
  ],
])('a crop %s', (_, part, dx, dy, expected) => {
  const dragged = dragWebcamCrop(crop, part, dx, dy);
  for (const key of ['x', 'y', 'width', 'height'] as const) {
    expect(dragged[key]).toBeCloseTo(expected[key], 9);
  }
});

test('a mirror turns a crop round, and back again', () => {
  const mirrored = mirrorWebcamCrop({ ...crop, x: 0.1, width: 0.3 });
  expect(mirrored.x).toBeCloseTo(0.6, 9);
  expect(mirrorWebcamCrop(mirrored).x).toBeCloseTo(0.1, 9);
});
