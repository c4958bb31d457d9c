import { expect, test } from 'vitest';
import { describeLayout } from './describeLayout';

const hd = { width: 1920, height: 1080 };

test.each([
  [
    'fills the output',
    { x: 0, y: 0, ...hd, radius: 0 },
    { x: 0, y: 0, ...hd },
    { offsetX: 0, offsetY: 0, contentWidth: 1920, contentHeight: 1080, fillsOutput: true },
  ],
  [
    'lies at odd and broken pixels, which are all covered',
    { x: 181.3, y: 100.7, width: 1557.4, height: 876, radius: 20 },
    { x: 181.3, y: 100.7, width: 1557.4, height: 876 },
    { offsetX: 180, offsetY: 100, contentWidth: 1560, contentHeight: 878, fillsOutput: false },
  ],
  [
    'shows a part of the recording',
    { x: 0, y: 0, ...hd, radius: 0 },
    { x: -960, y: 0, width: 3840, height: 2160 },
    {
      ...{ offsetX: 0, offsetY: 0, contentWidth: 1920, contentHeight: 1080, fillsOutput: true },
      sourceCrop: { x: 480, y: 0, width: 960, height: 540 },
    },
  ],
])('a video that %s', (_, shape, picture, expected) => {
  expect(describeLayout({ shape, picture }, hd, hd)).toEqual(expected);
});
