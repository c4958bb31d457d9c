/*
 * Checks the film that is derived from an edit and the conversions between its three clocks:
 * timeline, recording and output. Most tests build a film with `filmOf` and compare places in it;
 * many share `reordered`, whose gap, fast clip and jump back make the three clocks differ. In the
 * expected values, mind which clock a number belongs to.
 */
import { describe, expect, test } from 'vitest';
import type { ClipRegion, SpeedRegion } from '../project/types';
import {
  deriveFilm,
  type Film,
  type FilmStretch,
  findEndOfSound,
  findPlaceBackwards,
  findPlaceOfSource,
  findPlaceOnTimeline,
  fitFilm,
  getFilmDurationMs,
  mapRegionsToFilm,
  mapSpansToTimeline,
  placeToTimelineMs,
  timelineMsToOutputMs,
} from './film';

/**
 * Without `sourceStartMs` a clip shows the source that lies at its own timeline position. The id
 * comes from the start, so clips of one film need different starts, as places are matched by clip
 * id.
 */
function clip(startMs: number, endMs: number, sourceStartMs?: number, speed = 1): ClipRegion {
  return { id: `clip-${startMs}`, startMs, endMs, speed, sourceStartMs };
}

const filmOf = (
  clipRegions: ClipRegion[],
  speeds: [startMs: number, endMs: number, speed: number][] = [],
  recordingMs = 10_000,
): Film => {
  const speedRegions = speeds.map(
    ([startMs, endMs, speed]): SpeedRegion => ({ id: `speed-${startMs}`, startMs, endMs, speed }),
  );
  return deriveFilm({ clipRegions, speedRegions }, recordingMs);
};

/** Each stretch as its place in the recording, its speed and its place in the film. */
const describeFilm = ({ stretches }: Film) =>
  stretches.map(({ startMs, endMs, speed, outputStartMs }) => [
    startMs,
    endMs,
    speed,
    outputStartMs,
  ]);

/** What plays third in the recording comes first, twice as fast; then what plays first and second. */
const reordered = filmOf([clip(0, 1500, 7000, 2), clip(2000, 5000, 0), clip(5000, 9000, 3000)]);

describe('the film', () => {
  // Three rows need a closer look. The clip from 2500 to 4000 is covered until 3000, so it enters
  // the film at source 3000. In the rounding row, 333 ms at triple speed end at 999 while the next
  // clip starts at 998; that counts as continuous, and the start moves to 999. In the last row a
  // speed region touches the first clip, so the clip's own speed of 5 is dropped even outside the
  // region, and where regions overlap the earlier one holds until 7500.
  test.each<[string, ClipRegion[], [number, number, number][], number[][]]>([
    ['is the whole recording at first', [], [], [[0, 10_000, 1, 0]]],
    [
      'has neither the gaps of the timeline nor what was cut',
      [clip(0, 2000, 0), clip(3000, 5000, 4000, 2)],
      [],
      [
        [0, 2000, 1, 0],
        [4000, 8000, 2, 2000],
      ],
    ],
    [
      'ends with the recording',
      [clip(0, 4000, 0), clip(4000, 12_000, 6000)],
      [],
      [
        [0, 4000, 1, 0],
        [6000, 10_000, 1, 4000],
      ],
    ],
    [
      'shows footage twice that lies on the timeline twice',
      [clip(0, 5000, 0), clip(5000, 8000, 4000)],
      [],
      [
        [0, 5000, 1, 0],
        [4000, 7000, 1, 5000],
      ],
    ],
    [
      'shows a clip only where no earlier one covers it',
      [clip(0, 3000, 0), clip(1000, 2000, 8000), clip(2500, 4000, 2500)],
      [],
      [
        [0, 3000, 1, 0],
        [3000, 4000, 1, 3000],
      ],
    ],
    [
      'plays nothing twice for the rounding of a fast clip',
      [clip(0, 333, 0, 3), clip(333, 5333, 998)],
      [],
      [
        [0, 999, 3, 0],
        [999, 5998, 1, 333],
      ],
    ],
    [
      'has the speeds of the recording before those of its clips',
      [clip(0, 1000, 0, 5), clip(1000, 4000, 7000), clip(4000, 4100, 10_000, 2)],
      [
        [1000, 7500, 2],
        [2000, 8500, 0.5],
      ],
      [
        [0, 1000, 1, 0],
        [1000, 5000, 2, 1000],
        [7000, 7500, 2, 3000],
        [7500, 8500, 0.5, 3250],
        [8500, 10_000, 1, 5250],
      ],
    ],
  ])('%s', (_, clips, speeds, expected) => {
    expect(describeFilm(filmOf(clips, speeds))).toEqual(expected);
  });

  test('follows the clips from left to right, whatever their order in the recording', () => {
    expect(describeFilm(reordered)).toEqual([
      [7000, 10_000, 2, 0],
      [0, 3000, 1, 1500],
      [3000, 7000, 1, 4500],
    ]);
    // 3000 ms at double speed give 1500, then 3000 and 4000 follow; the gap adds nothing.
    expect(getFilmDurationMs(reordered)).toBe(8500);
    // The jump from 10,000 back to 0 raises both counters; the third clip goes on at 3000, where
    // the second ends, and raises neither.
    expect(reordered.stretches.map(({ run, passage }) => [run, passage])).toEqual([
      [0, 0],
      [1, 1],
      [1, 1],
    ]);
  });

  test('reaches to the end of a recording that turns out a little longer or shorter', () => {
    // Only the first stretch reached the old end, so it gains 40 ms of source, which is 20 ms of
    // output, and the later ones move back by 20.
    expect(describeFilm(fitFilm(reordered, 10_040))).toEqual([
      [7000, 10_040, 2, 0],
      [0, 3000, 1, 1520],
      [3000, 7000, 1, 4520],
    ]);
    // The stretch from 7000 now lies beyond the end and drops out; 3000 and 3900 ms remain.
    expect(getFilmDurationMs(fitFilm(reordered, 6900))).toBe(6900);
    // With no known length the only stretch ends at infinity, and fitting it puts the measured
    // length there.
    const unknown = deriveFilm({});
    expect(getFilmDurationMs(fitFilm(unknown, 1234))).toBe(1234);
  });
});

test.each([
  ['at its start', 0, 7000, 0],
  ['in a fast clip', 1000, 9000, 1000],
  ['in a gap', 1700, 0, 1500],
  ['where two clips meet', 5000, 3000, 4500],
  ['at its end', 9000, 7000, 8500],
  ['beyond it', 9900, 7000, 8500],
])('a place of the timeline in the recording and in the film: %s', (_, ms, sourceMs, outputMs) => {
  const place = findPlaceOnTimeline(reordered, ms)!;
  expect(place.sourceMs).toBe(sourceMs);
  expect(timelineMsToOutputMs(reordered, ms)).toBe(outputMs);
  // Only times on a clip survive the way there and back: 1700 in the gap returns as 2000, and 9900
  // as 9000.
  const isOnClip = ms <= 1500 || (ms >= 2000 && ms <= 9000);
  if (isOnClip) expect(placeToTimelineMs(place)).toBe(ms);
});

test('a step back over a gap leads to the last picture before it', () => {
  const film = filmOf([clip(1000, 3000, 0, 2), clip(5000, 7000)]);
  const stepTo = (ms: number) => findPlaceBackwards(film, ms)?.sourceMs;
  // From 4967 in the gap the step lands on 3999, one millisecond before the first clip's source
  // end. At 500 there is no clip in front, so the first picture stays.
  expect([stepTo(6000), stepTo(4967), stepTo(2000), stepTo(500)]).toEqual([6000, 3999, 2000, 0]);
});

// The sound starts at output 1000. With 500 ms it ends at output 1500, exactly where the gap
// begins, and stays in front of it; with 1000 ms it ends 500 ms into the second clip, at 2500.
// Sound longer than the film is measured on from the last clip.
test.each([
  [400, 1400],
  [500, 1500],
  [1000, 2500],
  [9000, 10_500],
])('music of %i ms that begins at 1000 ms plays on over a gap until %i ms', (lengthMs, endMs) => {
  expect(findEndOfSound(reordered, 1000, lengthMs)).toBe(endMs);
});

test('a moment of the recording has its place where the film was, or the next one there', () => {
  const film = filmOf([clip(0, 5000, 0), clip(5000, 7000, 3000), clip(8000, 9000, 8000)]);
  const placeOf = (sourceMs: number, played?: FilmStretch) =>
    placeToTimelineMs(findPlaceOfSource(film, sourceMs, played)!);
  const [first, second] = film.stretches;
  // Source 4000 is shown at 4000 and at 6000: the clip that played decides, and without one the
  // place nearest to the recorded time.
  expect([placeOf(4000), placeOf(4000, second), placeOf(1000, second)]).toEqual([4000, 6000, 1000]);
  // The clip was split meanwhile.
  const split = { ...second!, clip: { ...second!.clip, id: 'gone' } };
  // With the clip's id gone, the nearest place to where the old stretch showed the moment wins.
  expect([placeOf(4000, split), placeOf(4000, first)]).toEqual([6000, 4000]);
  expect([placeOf(7900), placeOf(9000), placeOf(9500)]).toEqual([8000, 9000, 9000]);
  // Its clip was deleted, and the recording goes on much later.
  const deleted = filmOf([clip(0, 2000, 5000), clip(2000, 4000)]).stretches[0]!;
  const rest = filmOf([clip(2000, 4000), clip(4000, 9000, 7000)]);
  // The deleted clip showed 6900 at 1900 on the timeline. The film stays there and takes the next
  // clip, instead of looking at 6900 on the timeline.
  expect(findPlaceOfSource(rest, 6900, deleted)).toMatchObject({ sourceMs: 2000 });
});

test('the timeline shows a caption where most of it is seen, and first', () => {
  const twice = filmOf([clip(0, 5000, 0), clip(5000, 8000, 4000)]);
  const captions = [
    { startMs: 3500, endMs: 4500, text: 'both' },
    { startMs: 4900, endMs: 6000, text: 'mostly the second' },
    { startMs: 8000, endMs: 9000, text: 'neither' },
  ];
  // The first clip shows only 100 ms of this caption, the second all 1100, so it moves by 1000.
  const moved = { startMs: 5900, endMs: 7000, text: 'mostly the second' };
  expect(mapSpansToTimeline(twice, captions)).toEqual([captions[0], moved]);
});

// Touching isn't showing: a caption that starts at a clip's source end, or ends at its source
// start, gets no place from that clip.
test.each([
  ['that begins where a clip ends', 10_000, 10_500, []],
  ['in a clip that was moved', 7000, 8000, [[0, 500]]],
  ['over all of a clip', 0, 7000, [[2000, 9000]]],
])('the timeline shows a caption %s', (_, startMs, endMs, expected) => {
  const shown = mapSpansToTimeline(reordered, [{ startMs, endMs }]);
  expect(shown.map((span) => [span.startMs, span.endMs])).toEqual(expected);
});

describe('regions of the timeline as the renderers see them', () => {
  const mapSpan = (startMs: number, endMs: number, film: Film, heldMs?: number) =>
    mapRegionsToFilm([{ id: 'zoom-1', startMs, endMs }], film, heldMs).map((passage) =>
      passage.map((region) => [region.startMs, region.endMs]),
    );
  const cut = filmOf([clip(0, 5000, 0), clip(5000, 8000, 7000)]);

  // Both clips belong to one passage, so the pieces merge into one region that also spans the cut
  // source from 5000 to 7000.
  test.each([
    ['over a cut', 4000, 6000, [[4000, 8000]]],
    ['behind a cut', 5000, 6000, [[7000, 8000]]],
    ['where no clip lies', 8100, 9000, []],
  ])('in the order of the recording they stay whole: %s', (_, startMs, endMs, expected) => {
    expect(mapSpan(startMs, endMs, cut)).toEqual([expected]);
  });

  test('over a joint that goes back they have a piece on each side', () => {
    expect(mapSpan(1000, 2500, reordered)).toEqual([[[9000, 10_000]], [[0, 500]]]);
    // Only the ends at the joint are held, 10,000 to 15,000 and 0 to -5000. The region below lies
    // within one passage and isn't stretched.
    expect(mapSpan(1000, 2500, reordered, 5000)).toEqual([[[9000, 15_000]], [[-5000, 500]]]);
    expect(mapSpan(3000, 4000, reordered, 5000)).toEqual([[], [[1000, 2000]]]);
  });
});
