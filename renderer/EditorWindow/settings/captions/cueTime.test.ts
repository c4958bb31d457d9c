import { expect, test } from 'vitest';
import { formatCueTime, parseCueTime } from './cueTime';

test.each([
  [-5, '0:00.000'],
  [5250, '0:05.250'],
  [59_999.6, '1:00.000'],
  [61_234.6, '1:01.235'],
  [3_600_000, '60:00.000'],
])('%d ms is shown as %s', (ms, text) => {
  expect(formatCueTime(ms)).toBe(text);
});

test.each([
  ['0:05.25', 5250],
  ['1:75', 135_000],
  ['75', 75_000],
  [' 5.5 ', 5500],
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
