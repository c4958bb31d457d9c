import { expect, test } from 'vitest';
import { gatherCrowds } from './gatherCrowds';

const blocks = Array.from({ length: 1000 }, (_, id) => ({
  id,
  span: { start: 1000 * id, end: 1000 * id + 900 },
}));
const view = (widthPx: number) => ({ start: 0, end: 1_000_000, totalMs: 1_000_000, widthPx });
const gather = (widthPx: number, selected?: number) =>
  gatherCrowds(view(widthPx), blocks, ({ id }) => id === selected);

test('blocks that can’t be told apart become one, but for the selected one', () => {
  expect(gather(1000)).toEqual([{ first: blocks[0], last: blocks[999] }]);
  expect(gather(1000, 500)).toEqual([
    { first: blocks[0], last: blocks[499] },
    blocks[500],
    { first: blocks[501], last: blocks[999] },
  ]);
  expect(gather(100_000)).toEqual(blocks);
});

test('blocks that lie apart stay apart, in whatever order they were made', () => {
  const apart = blocks.filter(({ id }) => id % 100 === 0);
  expect(gatherCrowds(view(1000), apart.toReversed(), () => false)).toEqual(apart);
});
