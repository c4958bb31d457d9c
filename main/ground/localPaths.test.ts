/*
 * Checks how paths are read and compared as text; no file has to exist.
 */
import { expect, test } from 'vitest';
import { isPathInside, normalizeLocalPath } from './localPaths';

// `%zz` makes the URL invalid, so the text comes back unchanged, not null.
test.each([
  [undefined, null],
  ['  ', null],
  [' /tmp/a b.mp4 ', '/tmp/a b.mp4'],
  ['file:///tmp/a%20b.mp4', '/tmp/a b.mp4'],
  ['FILE:///tmp/a.mp4', '/tmp/a.mp4'],
  ['file://%zz', 'file://%zz'],
])('the local path of %j is %j', (value, path) => {
  expect(normalizeLocalPath(value)).toBe(path);
});

test('a folder that only begins with the same letters is not inside', () => {
  expect(isPathInside('/data/recordings-old/a', '/data/recordings')).toBe(false);
  // Resolving `..` first leaves `/data/secret`, which lacks the prefix `/data/recordings/`.
  expect(isPathInside('/data/recordings/../secret', '/data/recordings')).toBe(false);
  expect(isPathInside('/data/recordings/a', '/data/recordings/')).toBe(true);
});
