/*
 * Pins the timing arithmetic for drift, sound delay, duration and pauses at its limits. Every
 * function called here is pure, so the cases don't depend on each other.
 */
import { expect, test } from 'vitest';
import {
  computeRecordingElapsedMs,
  getCompanionAudioStartDelaySeconds,
  getDriftCorrectedPlaybackRate,
  resolveMediaDurationSeconds,
} from './mediaTime';

// One second of drift over the 2 s window asks for 0.5, but 0.08 is the limit.
test.each([
  [1, 10.01, 1],
  [1, 11, 1.08],
  [0.25, 9, 0.17],
  [0.1, 5, 0.1],
  [1, Number.NaN, 1],
])(
  'from rate %f at 10 s towards %f s the media runs at %f',
  (basePlaybackRate, targetTime, rate) => {
    const input = { basePlaybackRate, currentTime: 10, targetTime };
    expect(getDriftCorrectedPlaybackRate(input)).toBeCloseTo(rate, 10);
  },
);

// Unrecorded, only a difference above 0.025 s and up to 0.5 s counts; a recorded 0 still overrides
// one of 0.3 s.
test.each([
  [59.8, undefined, 0.2],
  [59.99, undefined, 0],
  [58, undefined, 0],
  [58, 1500, 1.5],
  [59.7, 0, 0],
  // A wrong one.
  [58, 59_995, 0],
])('sound of %f s under a video of 60 s, recorded delay %s', (sidecar, recordedMs, delay) => {
  expect(getCompanionAudioStartDelaySeconds(60, sidecar, recordedMs)).toBeCloseTo(delay, 10);
});

test.each([
  [12.5, 10, 12.5],
  [11, 10, 10],
  [Number.NaN, 8, 8],
  [0, 0, 0],
])('container %f s, stream %f s: the video lasts %f s', (duration, streamDuration, seconds) => {
  expect(resolveMediaDurationSeconds({ duration, streamDuration })).toBe(seconds);
});

test('pauses do not count as recorded time, also while one runs', () => {
  const recording = { startTimeMs: 1000, accumulatedPausedDurationMs: 2000 };
  // From 1000 to 11,000 is 10,000; finished pauses take 2000 of it and the running one 1000.
  expect(
    computeRecordingElapsedMs({ ...recording, endTimeMs: 11_000, pauseStartedAtMs: 10_000 }),
  ).toBe(7000);
  expect(computeRecordingElapsedMs({ ...recording, endTimeMs: 500 })).toBe(0);
});
