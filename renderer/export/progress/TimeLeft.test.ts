/*
 * Plays simulated exports to the estimator, one report a second, and compares its answers with the
 * seconds left.
 */
import { expect, test } from 'vitest';
import { TimeLeft } from './TimeLeft';

test.each([
  ['of half a minute', 30, 900],
  ['that takes minutes', 8, 2400],
])('an export %s tells the time left once it knows it, and then nearly right', (_, fps, total) => {
  const timeLeft = new TimeLeft(total);
  // As measured: each of the first seconds brings a little more than the one before.
  const speedAt = (second: number) => fps * Math.min(1, ((second + 1) / 5) ** 2);
  // At 30 frames a second, the first second brings 1.2 frames and the fifth the full 30.
  const counts = [1];
  while (counts.at(-1)! < total) counts.push(counts.at(-1)! + speedAt(counts.length - 1));
  const told = counts.map((frame, second) => ({
    said: timeLeft.estimate({ atMs: 1000 * second, frame: Math.min(total, Math.floor(frame)) }),
    left: counts.length - second,
  }));
  const first = told.findIndex(({ said }) => said > 0);
  expect(first).toBeLessThan(13);
  for (const { said, left } of told.slice(first)) {
    // With 30 seconds left it may be wrong by 10, near the end by one.
    expect(Math.abs(said - left)).toBeLessThanOrEqual(Math.max(1, left / 3));
  }
});
