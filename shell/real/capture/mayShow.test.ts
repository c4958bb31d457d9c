import { expect, test } from 'vitest';
import { mayShow } from './mayShow';
import type { PortalChoice } from './portalAnswers';

const left = { x: 0, y: 0, width: 1280, height: 800 };
const right = { ...left, x: 1280 };
const monitors = [left, right].map((bounds, id) => ({
  display: { id, bounds, workArea: bounds, scaleFactor: 1 },
}));

test.each<[string, PortalChoice, boolean]>([
  ['a window', 'window', false],
  ['its own screen', left, true],
  ['another screen', right, false],
  ['a screen in unknown units', { ...right, x: 2560 }, true],
  ['what nobody tells', null, true],
])('a countdown on the left screen and %s', (_, chosen, isSeen) => {
  expect(mayShow(chosen, { x: 540, y: 300, width: 200, height: 200 }, monitors)).toBe(isSeen);
});
