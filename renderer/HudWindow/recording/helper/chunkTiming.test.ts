/*
 * Sets the clock by hand and takes a timing through one pause, with a piece arriving inside it.
 */
import { expect, test } from 'vitest';
import { createChunkTiming } from './chunkTiming';

test('pauses explain gaps between the pieces of a recording', () => {
  let now = 100;
  const timing = createChunkTiming(() => now);
  const at = (time: number, work: () => void) => {
    now = time;
    work();
  };
  timing.resume();
  at(350.4, () => timing.addChunk(10));
  at(400, () => timing.pause());
  // While paused, elapsed time runs on to 310 but recorded time stays at 300, because the 10 ms of
  // the open pause are subtracted.
  at(410, () => timing.addChunk(5));
  at(1400, () => timing.resume());
  // 1500 ms have elapsed; without the 1000 ms pause, 500 are recorded.
  at(1600, () => timing.addChunk(10));
  expect(timing.pauseIntervals).toEqual([
    { startElapsedMs: 300, endElapsedMs: 1300, durationMs: 1000 },
  ]);
  expect(timing.chunkEvents).toEqual([
    {
      index: 0,
      size: 10,
      elapsedMs: 250,
      deltaMs: null,
      recordedElapsedMs: 250,
      recordedDeltaMs: null,
    },
    { index: 1, size: 5, elapsedMs: 310, deltaMs: 60, recordedElapsedMs: 300, recordedDeltaMs: 50 },
    {
      index: 2,
      size: 10,
      elapsedMs: 1500,
      deltaMs: 1190,
      recordedElapsedMs: 500,
      recordedDeltaMs: 200,
    },
  ]);
});
