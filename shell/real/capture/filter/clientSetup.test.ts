/*
 * Checks that a greeting split across chunks is joined and that its surplus bytes are kept.
 */
import { expect, test } from 'vitest';
import { readSetup } from './clientSetup';

async function* arrive(...pieces: Buffer[]) {
  yield* pieces;
  throw new Error('No more was to be read');
}

test('a greeting is read in pieces, and given up where it would never end', async () => {
  const greeting = Buffer.from('l\0\x0b\0\0\0\x02\0\x04\0\0\0ab\0\0keys', 'latin1');
  const pieces = [greeting.subarray(0, 5), greeting.subarray(5, 14), greeting.subarray(14)];
  const last = Buffer.concat([pieces.pop()!, Buffer.from('more')]);
  expect(await readSetup(arrive(...pieces, last))).toEqual({
    setup: greeting,
    rest: Buffer.from('more'),
  });
  // Both length fields become 65535, so 12 + 65536 + 65536 bytes exceed the limit of 1000 before
  // another read.
  const endless = Buffer.from(greeting).fill(0xff, 6, 10);
  expect(await readSetup(arrive(endless))).toBeNull();
});
