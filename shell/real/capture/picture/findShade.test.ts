/*
 * Checks how findShade tells dimming from darkening, or gives up, using one or two pixels each of
 * what was seen, the window itself and what lies below it.
 */
import { expect, test } from 'vitest';
import { findShade } from './findShade';

/**
 * The fourth byte of a pixel is skipped in the comparison, so 0 will do.
 */
const pixels = (...colors: number[][]) => Buffer.from(colors.flatMap((color) => [...color, 0]));
const [white, grey, black] = [255, 128, 0].map((level) => [level, level, level]) as [
  number[],
  number[],
  number[],
];

const clear = (opacity: number) => ({ opacity, isDark: false });
const dark = (opacity: number) => ({ opacity, isDark: true });

// In the second row 250 for white is within the tolerance of 6, and black gives 209 / 255, so
// 0.82. In the last, an opacity of 0.5 over grey would fit too, but darkening is tried first.
test.each([
  ['dimmed', [[176, 81, 208]], [[200, 80, 250]], [[80, 85, 40]], clear(0.8)],
  [
    'dimmed above one that is dimmed, too',
    [
      [250, 250, 250],
      [46, 46, 46],
    ],
    [white, black],
    [white, white],
    clear(0.82),
  ],
  ['as it is', [[200, 80, 250]], [[200, 80, 250]], [[80, 85, 40]], clear(1)],
  ['as what lies below it', [grey], [grey], [grey], null],
  ['changing', [[250, 80, 40]], [[200, 80, 250]], [[80, 85, 40]], null],
  ['not shown yet', [white, white], [white, black], [white, white], null],
  ['farther from what lies below it', [[240, 240, 240]], [[200, 200, 200]], [[80, 80, 80]], null],
  ['darkened', [[191, 191, 191], black], [white, black], [grey, grey], dark(0.75)],
  ['darkened or dimmed', [[191, 191, 191]], [white], [grey], dark(0.75)],
])('a window that is %s tells how it is shown, or nothing', (_, seen, own, below, shade) => {
  expect(findShade(pixels(...seen), pixels(...own), pixels(...below))).toEqual(shade);
});
