import { expect, test } from 'vitest';
import { findSpaceBeside, placeHandle } from './placeHandle';

test.each([
  ['a wide block', { widthPx: 200, visiblePx: 200 }, { widthPx: 14, isBeside: false }],
  ['a small one keeps its middle', { widthPx: 24, visiblePx: 24 }, { widthPx: 6, isBeside: false }],
  ['so does what is seen of it', { widthPx: 52, visiblePx: 20 }, { widthPx: 5, isBeside: false }],
  ['a narrow one is left free', { widthPx: 6, visiblePx: 6 }, { widthPx: 9, isBeside: true }],
])('handles: %s', (_, room, expected) => {
  expect(placeHandle(room, () => 50)).toEqual(expected);
});

test('a handle beside a block takes nothing from its neighbours', () => {
  const view = { start: 0, end: 600_000, totalMs: 600_000, widthPx: 1000 };
  const row = [300_000, 306_000, 320_000].map((start) => ({ span: { start, end: start + 1000 } }));
  const place = (index: number, edge: 'start' | 'end') =>
    placeHandle({ widthPx: 6, visiblePx: 6 }, () => findSpaceBeside(view, row, row[index]!, edge))
      ?.widthPx;
  expect([place(0, 'start'), place(0, 'end')]).toEqual([9, 4]);
  expect([place(1, 'start'), place(1, 'end')]).toEqual([4, 9]);
  row[1]!.span = { start: 303_000, end: 304_000 };
  expect([place(0, 'end'), place(1, 'start')]).toEqual([undefined, undefined]);
  // What was added at the same moment lies under it.
  row[1]!.span = row[0]!.span;
  expect([place(1, 'start'), place(1, 'end')]).toEqual([9, 9]);
});
