/*
 * Pins down which typed texts count as a time, how many milliseconds they give, and which are
 * refused with null.
 */
import { expect, test } from 'vitest';
import { parseCueTime } from './cueTime';

test.each([
  ['0:05.25', 5250],
  ['00:00:05,250', 5250],
  ['1:75', 135_000],
  ['75', 75_000],
  [' 5.5 ', 5500],
  ['1:02:03', 3_723_000],
  ['1:2:03', null],
  ['5.', null],
  ['.5', null],
  ['123', null],
  ['1:05.1234', null],
  ['-1', null],
  ['', null],
])('the text "%s" means %s ms', (text, ms) => {
  expect(parseCueTime(text)).toBe(ms);
});
