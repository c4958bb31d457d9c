import { expect, test } from 'vitest';
import { quoteFontFamilies } from './fontFamily';

test.each([
  ['Exo 2', '"Exo 2"'],
  ['Georgia, serif', '"Georgia", serif'],
  [`"SF Pro Display", 'Arial', -apple-system`, `"SF Pro Display", 'Arial', -apple-system`],
  ['', ''],
])('the font families %j are written as %j', (families, quoted) => {
  expect(quoteFontFamilies(families)).toBe(quoted);
});
