/*
 * Feeds `FramePicker` made-up timestamps, without any video, and counts how far the shown frame
 * moves between output frames: 0 is a repeat, 1 the next frame, 2 a skip.
 */
import { expect, test } from 'vitest';
import { FramePicker } from './FramePicker';

/** Which of the frames at these times an output of 30 frames a second shows. */
async function pickAll(times: readonly number[], speed = 1): Promise<number[]> {
  const frames = times.map((ms) => ({ timestamp: 1000 * ms, close() {} }));
  let taken = 0;
  const reader = { next: async () => frames[taken++] ?? null, isOver: false };
  const picker = new FramePicker(reader);
  const stepMs = (speed * 1000) / 30;
  const span = { startMs: 0, endMs: Number.POSITIVE_INFINITY, stepMs };
  const shown: number[] = [];
  // Ends 100 ms before the last recorded frame, so that the picker still has a later frame to
  // compare with.
  for (let time = 0; time < times.at(-1)! - 100; time += stepMs) {
    shown.push(frames.indexOf((await picker.pick(time, span))!));
  }
  return shown;
}

const recordAt = (frameRate: number, count = 900) =>
  Array.from({ length: count }, (_, i) => (i * 1000) / frameRate);
const countSteps = (shown: number[], step: number) =>
  shown.filter((frame, i) => i > 0 && frame - shown[i - 1]! === step).length;

test('at the same rate each frame is shown once, however unevenly they were recorded', async () => {
  // Half a frame away from the output's times, and up to 5 ms too early or late.
  const uneven = recordAt(30).map((ms, i) => ms + 16 + 5 * Math.sin(7 * i));
  const shown = await pickAll([0, ...uneven]);
  expect(shown.length).toBeGreaterThan(800);
  // n output frames have n - 1 steps, so one step at most may be a repeat or a skip.
  expect(countSteps(shown, 1)).toBeGreaterThanOrEqual(shown.length - 2);
});

test('a slightly different rate is made up for by single frames, now and then', async () => {
  const slow = await pickAll(recordAt(29.5));
  // About 30.37 s are shown: 911 steps of output pass 896 recorded frames, which leaves 15
  // repeats.
  expect([countSteps(slow, 0), countSteps(slow, 2)]).toEqual([15, 0]);
  const fast = await pickAll(recordAt(30.5));
  expect([countSteps(fast, 0), countSteps(fast, 2)]).toEqual([0, 14]);
});

test('at other rates the nearest frame is shown', async () => {
  const half = await pickAll(recordAt(60));
  expect(countSteps(half, 2)).toBe(half.length - 1);
  const double = await pickAll(recordAt(15));
  // With -1 digits the two counts may differ by less than 5.
  expect(countSteps(double, 0)).toBeCloseTo(countSteps(double, 1), -1);
  // At double speed a step lasts 66.7 ms, twice the recorded interval, so every second frame is
  // shown.
  expect(countSteps(await pickAll(recordAt(30), 2), 2)).toBeGreaterThan(400);
});
