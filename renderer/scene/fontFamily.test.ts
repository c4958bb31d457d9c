/*
 * Checks which family names get quotes, which stay bare, and that an offered stack gives way to
 * its drawn font.
 */
import { expect, test } from 'vitest';
import { toFontStack } from './fontFamily';

test.each([
  ['Exo 2', '"Exo 2"'],
  ['Ubuntu, serif', '"Ubuntu", serif'],
  ['Georgia, serif', '"Gelasio Variable", serif'],
  [`"SF Pro Display", 'Arial', -apple-system`, `"SF Pro Display", 'Arial', -apple-system`],
  ['', ''],
])('the font families %j are written as %j', (families, quoted) => {
  expect(toFontStack(families)).toBe(quoted);
});
