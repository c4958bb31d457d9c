/*
 * Checks conversion between timeline and recording time with worked examples, then compares the
 * prepared mapping with a plain search over every clip. The shared clips cover a late start,
 * double speed, a gap and a cut; they are only read, so the tests can run in any order.
 */
import { expect, test } from 'vitest';
import type { ClipRegion } from '../project/types';
import {
  createTimeMapping,
  getTimelineDurationMs,
  sourceMsToTimelineMs,
  timelineMsToSourceMs,
  timelineSpanToSource,
} from './timeMapping';

function clip(startMs: number, endMs: number, sourceStartMs?: number, speed = 1): ClipRegion {
  return { id: `clip-${startMs}`, startMs, endMs, speed, sourceStartMs };
}

const lateStart = [clip(0, 5000, 2000)];
const fast = [clip(0, 5000, 0, 2)];
/**
 * Listed out of timeline order, so the mapping has to sort the clips before it looks for
 * neighbours.
 */
const withGap = [clip(3000, 5000, 2000), clip(0, 2000, 0)];
const withTrim = [clip(0, 5000, 0), clip(5000, 8000, 7000)];

test.each([
  ['an unedited recording', [], 1234.6, 1235],
  ['inside a clip', lateStart, 1000, 3000],
  ['after the last clip', lateStart, 6000, 7000],
  ['at double speed', fast, 5000, 10_000],
  ['in a gap, nearer the clip before', withGap, 2400, 2000],
  ['in the middle of a gap', withGap, 2500, 2000],
  ['in the gap that a moved clip leaves', [clip(0, 5000, 0), clip(7000, 12_000, 5000)], 6000, 5000],
  ['where two clips meet, the earlier one answers', withTrim, 5000, 5000],
])('timeline to source: %s', (_, clips, timelineMs, sourceMs) => {
  expect(timelineMsToSourceMs(timelineMs, clips)).toBe(sourceMs);
});

// Over the swapped clips, 3000 to 4500 would run from 9000 back to 500, so the clip with 1000 of
// those 1500 ms answers alone. Right behind the cut, the first clip covers no time and drops out.
test.each([
  ['an unedited recording', [], 1000, 2000, [1000, 2000]],
  ['over a cut', withTrim, 4000, 6000, [4000, 8000]],
  ['right behind a cut', withTrim, 5000, 6000, [7000, 8000]],
  ['reaching into a gap', withGap, 1500, 2500, [1500, 2000]],
  ['in a gap', withGap, 2100, 2900, null],
  [
    'over clips that changed places',
    [clip(0, 4000, 6000), clip(4000, 9000, 0)],
    3000,
    4500,
    [9000, 10_000],
  ],
])('a span of the timeline in source time: %s', (_, clips, startMs, endMs, expected) => {
  const span = timelineSpanToSource({ startMs, endMs }, clips);
  expect(span && [span.startMs, span.endMs]).toEqual(expected);
});

test.each([
  ['inside a clip', lateStart, 2500, 500],
  ['removed before the clip', lateStart, 500, 0],
  ['at double speed', fast, 10_000, 5000],
  ['beyond the clips', fast, 12_000, 5000],
  ['removed between two clips', withTrim, 6000, 5000],
])('source to timeline: %s', (_, clips, sourceMs, timelineMs) => {
  expect(sourceMsToTimelineMs(sourceMs, clips)).toBe(timelineMs);
});

// At timeline 10, the clip that began last ended at 8 but the one around it reaches 9, so the
// search must remember the latest end to answer 10. The source starts are out of order, which
// makes that direction look at every clip.
test('looking only around a time gives what looking at every clip gives', () => {
  // Overlaps, gaps, shared edges and a source order of its own.
  const clips = [
    clip(0, 4, 20),
    clip(4, 9, 0, 2),
    clip(6, 8, 40),
    clip(12, 13, 10),
    clip(13, 20, 25, 0.5),
  ];
  const edges = clips.flatMap((c) => [
    { timeline: c.startMs, source: c.sourceStartMs! },
    {
      timeline: c.endMs,
      source: Math.round(c.sourceStartMs! + (c.endMs - c.startMs) * c.speed),
    },
  ]);
  // Only a strictly nearer edge replaces the earlier one, so ties go to the first, as in the
  // mapping.
  const nearestEdge = (clock: 'timeline' | 'source', ms: number) =>
    edges.reduce((nearest, edge) =>
      Math.abs(edge[clock] - ms) < Math.abs(nearest[clock] - ms) ? edge : nearest,
    );
  const { timelineMsToSourceMs: toSource, sourceMsToTimelineMs: toTimeline } =
    createTimeMapping(clips);
  // Runs past the last edges, 20 on the timeline and 42 in the recording, to cover snapping there
  // too.
  for (let ms = 0; ms < 50; ms++) {
    // The clips are listed by start, so the first match is also the mapping's choice in an
    // overlap: 7 gives 6, from the clip that starts at 4.
    const onTimeline = clips.find((c) => c.startMs <= ms && ms <= c.endMs);
    expect(toSource(ms)).toBe(
      onTimeline
        ? Math.round(onTimeline.sourceStartMs! + (ms - onTimeline.startMs) * onTimeline.speed)
        : nearestEdge('timeline', ms).source,
    );
    const inSource = clips.find((c) => {
      const end = Math.round(c.sourceStartMs! + (c.endMs - c.startMs) * c.speed);
      return c.sourceStartMs! <= ms && ms <= end;
    });
    expect(toTimeline(ms)).toBe(
      inSource
        ? Math.round(inSource.startMs + (ms - inSource.sourceStartMs!) / inSource.speed)
        : nearestEdge('source', ms).timeline,
    );
  }
});

test('the timeline reaches to the end of the recording and of the last clip', () => {
  expect(getTimelineDurationMs([], 1234.6)).toBe(1235);
  // The longer clip comes first: going by the last one's end would give 5000.
  expect(getTimelineDurationMs([clip(0, 9000), clip(0, 100)], 5000)).toBe(9000);
  expect(getTimelineDurationMs([clip(0, 900)], 5000)).toBe(5000);
});
