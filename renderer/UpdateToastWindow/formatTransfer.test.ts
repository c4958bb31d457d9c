/*
 * Checks the exact texts for sizes and transfers, including figures that are missing, zero or not
 * a number.
 */
import { expect, test } from 'vitest';
import { formatTransfer, formatTransferSize } from './formatTransfer';

const MIB = 2 ** 20;

// The sizes lie on both sides of the limits where the decimal goes and where gigabytes begin.
test.each([
  [undefined, null],
  [0, null],
  [Number.NaN, null],
  [1.5 * MIB, '1.5 MB'],
  [150 * MIB, '150 MB'],
  [2048 * MIB, '2.0 GB'],
])('%d bytes are shown as %s', (bytes, expected) => {
  expect(formatTransferSize(bytes)).toBe(expected);
});

test.each([
  [{}, ''],
  [{ transferredBytes: MIB }, '1.0 MB'],
  [
    { transferredBytes: 1.5 * MIB, totalBytes: 20 * MIB, bytesPerSecond: 5 * MIB },
    '1.5 MB of 20.0 MB · 5.0 MB/s',
  ],
])('a transfer of %j reads "%s"', (figures, expected) => {
  expect(formatTransfer(figures)).toBe(expected);
});
