/*
 * Checks how a video's exact place becomes even output pixels, and which part of the recording is
 * cropped. Source and output are both `hd`, so the crop depends on the picture's scale alone.
 */
import { expect, test } from 'vitest';
import { describeLayout } from './describeLayout';

const hd = { width: 1920, height: 1080 };

/**
 * Both edges round up, 225 to 226 and 1367 to 1368, so the width stays 1142; rounding position and
 * width separately wouldn't ensure that.
 */
const window = { x: 225, y: 0, width: 1142, height: 896 };

test.each([
  [
    'fills the output',
    { x: 0, y: 0, ...hd },
    { x: 0, y: 0, ...hd },
    { shape: { x: 0, y: 0, ...hd, radius: 0 }, fillsOutput: true },
  ],
  [
    'lies at odd pixels keeps its size',
    window,
    window,
    { shape: { ...window, x: 226, radius: 0 }, fillsOutput: false },
  ],
  [
    'lies between pixels ends at the next even ones',
    { x: 181.3, y: 100.7, width: 1557.4, height: 876 },
    { x: 181.3, y: 100.7, width: 1557.4, height: 876 },
    { shape: { x: 182, y: 100, width: 1556, height: 876, radius: 0 }, fillsOutput: false },
  ],
  [
    'shows a part of the recording',
    { x: 0, y: 0, ...hd },
    { x: -960, y: 0, width: 3840, height: 2160 },
    {
      ...{ shape: { x: 0, y: 0, ...hd, radius: 0 }, fillsOutput: true },
      sourceCrop: { x: 480, y: 0, width: 960, height: 540 },
    },
  ],
])('a video that %s', (_, shape, picture, expected) => {
  const placed = { shape: { ...shape, radius: 0 }, picture };
  expect(describeLayout(placed, hd, hd)).toEqual(expected);
});
