/*
 * Checks that the first letter decides the direction, whatever digits or punctuation precede it.
 */
import { expect, test } from 'vitest';
import { textDirection } from './textDirection';

test.each([
  ['שלום!', 'rtl'],
  ['2. مرحبا Quillary', 'rtl'],
  ['Quillary مرحبا', 'ltr'],
  ['…', 'ltr'],
])('“%s” is written %s', (text, direction) => {
  expect(textDirection(text)).toBe(direction);
});
