/*
 * Pins rounding and padding: 59,999.6 ms with three decimals carries over to 1:00.000 instead of
 * showing 60 seconds.
 */
import { expect, test } from 'vitest';
import { formatClock } from './formatClock';

test.each([
  [75_900, 0, '1:15'],
  [59_999.6, 3, '1:00.000'],
  [6_541_000, 0, '1:49:01'],
  [3_600_050, 2, '1:00:00.05'],
  [-5, 3, '0:00.000'],
  [Number.NaN, 0, '0:00'],
])('%d ms with %d decimals read %s', (ms, decimals, text) => {
  expect(formatClock(ms, decimals)).toBe(text);
});
