/*
 * Checks the time limits of export stages and the merging of their progress. Fake timers let
 * minutes pass at once, and work that never settles leaves the limits alone to end the waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  awaitWithExportTimeout,
  INITIAL_FINALIZATION_PROGRESS,
  mergeFinalizationProgress,
  type ProgressWatchdog,
} from './finalizationLimits';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const MINUTE_MS = 60_000;
const never = new Promise<never>(() => {});

/** The message it gives up with, and after how long. */
async function outwait(waiting: Promise<unknown>) {
  const startedAt = Date.now();
  let failure: string | null = null;
  // Attached before the clock moves, so that the rejection is handled when it comes.
  waiting.catch((error: Error) => {
    failure = error.message;
  });
  // The faked clock moves Date.now along, so the time is measured in steps of a second.
  while (failure === null) await vi.advanceTimersByTimeAsync(1000);
  return { failure, afterMs: Date.now() - startedAt };
}

test('a stage has 10 minutes, and more for a long video', async () => {
  const stage = { promise: never, stage: 'encoder flush', effectiveDurationSec: 0 };
  expect(await outwait(awaitWithExportTimeout(stage))).toEqual({
    failure: 'Export timed out during encoder flush after 10 minutes',
    afterMs: 10 * MINUTE_MS,
  });
  // Half of 10,800 seconds is 90 minutes, on top of the fixed 10.
  const long = { ...stage, effectiveDurationSec: 3 * 3600 };
  expect((await outwait(awaitWithExportTimeout(long))).afterMs).toBe(100 * MINUTE_MS);
});

test('work that reports progress may go on, and is given up when it reports none', async () => {
  let watchdog: ProgressWatchdog | null = null;
  const waiting = awaitWithExportTimeout({
    promise: never,
    stage: 'audio processing',
    effectiveDurationSec: 1800,
    progressAware: true,
    onWatchdogChanged: (changed) => {
      watchdog = changed;
    },
  });
  // 1800 seconds allow 25 minutes; a quarter of that is capped at 5. Refreshed after 4 minutes,
  // the watchdog waits 5 more, which ends at 9, well before the stage's own limit.
  await vi.advanceTimersByTimeAsync(4 * MINUTE_MS);
  watchdog!.refreshProgress();
  expect(await outwait(waiting)).toEqual({
    failure:
      'Export timed out during audio processing after 300 seconds without observable progress',
    afterMs: 5 * MINUTE_MS,
  });
  expect(watchdog).toBeNull();
});

test('a stage that ends in time leaves no timer behind', async () => {
  const promise = Promise.resolve('done');
  expect(
    await awaitWithExportTimeout({
      promise,
      stage: 'x',
      effectiveDurationSec: 1,
      progressAware: true,
    }),
  ).toBe('done');
  // Both the stage's timer and the watchdog's must be cleared.
  expect(vi.getTimerCount()).toBe(0);
});

test('progress never goes back, and repeating it is none', () => {
  // 150 is clamped to 100, and NaN leaves the sound at its initial -1.
  const first = mergeFinalizationProgress({
    renderProgress: 150,
    audioProgress: Number.NaN,
    state: INITIAL_FINALIZATION_PROGRESS,
  });
  expect(first).toEqual({ progressed: true, lastRenderProgress: 100, lastAudioProgress: -1 });
  // 99 can't lower the 100, but a sound at 0 is progress, as it was at -1.
  const second = mergeFinalizationProgress({ renderProgress: 99, audioProgress: 0, state: first });
  expect(second).toEqual({ progressed: true, lastRenderProgress: 100, lastAudioProgress: 0 });
  expect(
    mergeFinalizationProgress({ renderProgress: 100, audioProgress: 0, state: second }).progressed,
  ).toBe(false);
});
