/*
 * Checks the two pure placement functions against a window of 1000 by 700, without a DOM.
 */
import { expect, test } from 'vitest';
import { clampOffsetIntoViewport, dragOffset } from './elementDrag';

const viewport = { width: 1000, height: 700 };

test('an element follows the pointer until it meets the edge of the window', () => {
  const start = {
    pointerId: 1,
    pointer: { x: 500, y: 600 },
    origin: { x: 10, y: -20 },
    box: { left: 300, top: 580, width: 400, height: 64 },
    isDragging: true,
  };
  expect(dragOffset(start, { x: 550, y: 500 }, viewport)).toEqual({ x: 60, y: -120 });
  // The left edge would be 300 - 1400 = -1100 and is held at 0, so x is 10 + 0 - 300 = -290. The
  // top stops at 700 - 64 = 636, so y is -20 + 636 - 580 = 36.
  expect(dragOffset(start, { x: -900, y: 9000 }, viewport)).toEqual({ x: -290, y: 36 });
});

test.each([
  { box: { left: 700, top: 100, width: 400, height: 64 }, corrected: { x: -100, y: 0 } },
  { box: { left: -30, top: 690, width: 400, height: 64 }, corrected: { x: 30, y: -54 } },
  { box: { left: 0, top: 0, width: 400, height: 64 }, corrected: { x: 0, y: 0 } },
])('what lies outside the window comes back by its overshoot: $corrected', ({ box, corrected }) => {
  expect(clampOffsetIntoViewport({ x: 0, y: 0 }, box, viewport)).toEqual(corrected);
});
