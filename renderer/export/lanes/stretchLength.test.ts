import { expect, test } from 'vitest';
import { chooseStretchLength, isStretchOver } from './stretchLength';

/** The lengths of all stretches of a film whose recording has a key picture every so often. */
function divide(total: number, keyInterval: number): number[] {
  const lengths: number[] = [];
  let length = 0;
  let wanted = 0;
  for (let index = 0; index < total; index++) {
    const left = total - index;
    const isKeyPicture = index % keyInterval === 0;
    if (length > 0 && isStretchOver({ length, wanted, left, isKeyPicture })) {
      lengths.push(length);
      length = 0;
    }
    if (length === 0 && lengths.length % 4 === 0) wanted = chooseStretchLength(left, 4, 30, 10);
    length++;
  }
  return [...lengths, length];
}

test('stretches begin with key pictures where they can, and are short at the end', () => {
  for (const keyInterval of [100, 250]) {
    const lengths = divide(18_000, keyInterval);
    const isAligned = lengths.slice(0, 20).every((length) => length % keyInterval === 0);
    expect([isAligned, Math.max(...lengths) <= 375]).toEqual([true, true]);
    expect(Math.max(...lengths.slice(-2))).toBeLessThanOrEqual(250);
    expect(Math.min(...lengths)).toBeGreaterThanOrEqual(24);
  }
  expect(divide(20, 100)).toEqual([20]);
  // All lanes are done at the same time.
  expect(divide(800, 100)).toEqual([200, 200, 200, 200]);
});
