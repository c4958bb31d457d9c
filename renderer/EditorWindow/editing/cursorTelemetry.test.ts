/*
 * Follows recorded pointer samples from their first cleaning to what the editor draws and
 * suggests. Clicks are classified by the movement after them and samples get cursor shapes. Then
 * clicks that fall in a cut are hidden, zooms are placed, and the path is bent into a loop.
 * Samples are in source time, while suggested zooms are in film time, so many expected numbers
 * come from mapping one to the other through trims or clips. Each test builds its own samples and
 * films, with no stores or bridge.
 */
import { describe, expect, test } from 'vitest';
import type {
  CursorInteractionType,
  CursorTelemetrySample,
} from '../../../bridge/records/recording';
import { deriveFilm } from '../../mediaTiming/film';
import type { ClipRegion } from '../../project/types';
import {
  classifyClickInteraction,
  detectCursorInteractions,
  prepareCursorTelemetry,
} from './cursorInteractions';
import { createClickHider } from './hideCutClicks';
import { loopCursorOfFilm, loopCursorTelemetry } from './loopCursor';
import { suggestZooms } from './suggestZooms';

const sample = (
  timeMs: number,
  cx: number,
  cy: number,
  interactionType?: CursorInteractionType,
): CursorTelemetrySample => ({ timeMs, cx, cy, ...(interactionType ? { interactionType } : {}) });

/** A press and release with steady movement in between and nothing after. */
const drag = (dx: number, dy: number, durationMs: number) => [
  sample(1000, 0.5, 0.5, 'click'),
  ...[0.25, 0.5, 0.75, 1].map((part) =>
    sample(1000 + durationMs * part - 1, 0.5 + dx * part, 0.5 + dy * part),
  ),
  sample(1000 + durationMs, 0.5 + dx, 0.5 + dy, 'mouseup'),
];

describe('what a click was for', () => {
  // Mostly sideways movement (0.1 across, 0.01 down) reads as selecting text, mostly downward
  // movement (0.01 across, 0.05 down) as opening a menu. A click with no sample after it is taken
  // for one into a text field.
  test.each([
    ['selecting text', drag(0.1, 0.01, 400), 'text-selection', 'text'],
    ['opening a menu', drag(0.01, 0.05, 600), 'dropdown-open', 'closed-hand'],
    ['nothing follows', [sample(1000, 0.5, 0.5, 'click')], 'text-field-click', 'text'],
  ])('%s', (_, samples, kind, cursorType) => {
    expect(classifyClickInteraction(samples, samples[0]!)).toBe(kind);
    const prepared = prepareCursorTelemetry(samples, 10_000);
    // The guessed shape has to cover the whole gesture, from the press through the movement to the
    // release, not just the click itself.
    expect(prepared.map((each) => each.cursorType)).toEqual(samples.map(() => cursorType));
  });
});

test('recorded cursor shapes win over guesses, and unusable samples go', () => {
  const samples = [
    { ...sample(1200, 0.5, 0.5), cursorType: 'pointer' as const },
    sample(1000, 1.5, 0.5, 'click'),
    sample(Number.NaN, 0, 0),
  ];
  // The sample at 1200 ms is pulled back to the length of 1100 and sorted behind the one at 1000,
  // whose cx of 1.5 is limited to 1. The one without a valid time is dropped.
  expect(prepareCursorTelemetry(samples, 1100)).toEqual([
    { timeMs: 1000, cx: 1, cy: 0.5, interactionType: 'click', cursorType: 'text' },
    { timeMs: 1100, cx: 0.5, cy: 0.5, cursorType: 'pointer' },
  ]);
});

test('a click that was cut out is not drawn behind the cut', () => {
  const samples = [500, 1900, 2500].map((timeMs) => sample(timeMs, 0.5, 0.5, 'click'));
  const filmWithout = (startMs: number, endMs: number) =>
    deriveFilm({ trimRegions: [{ id: 'trim', startMs, endMs }] }, 5000);
  // One hider serves all three calls, because a later call is compared by identity with what an
  // earlier one returned.
  const hideCutClicks = createClickHider();
  // The cut from 1000 to 2000 ms covers the click at 1900. Its sample stays in the list and loses
  // just its interactionType, so the pointer's path has no hole.
  const drawn = hideCutClicks(samples, filmWithout(1000, 2000));
  expect(drawn.map(({ interactionType }) => interactionType)).toEqual([
    'click',
    undefined,
    'click',
  ]);
  // While an edge of the cut is dragged.
  expect(hideCutClicks(samples, filmWithout(1100, 2000))).toBe(drawn);
  // No click lies between 3000 and 4000 ms, so the very array that was passed in comes back, not a
  // copy.
  expect(hideCutClicks(samples, filmWithout(3000, 4000))).toBe(samples);
});

test('a resting pointer is an interaction, but suggests no zoom', () => {
  // The pointer drifts by just 0.012 in 1200 ms, which counts as resting. The strength expected
  // below equals that duration, and the centre is its middle.
  const samples = [0, 400, 800, 1200].map((timeMs) => sample(timeMs, 0.3 + timeMs / 1e5, 0.3));
  expect(detectCursorInteractions(samples)).toMatchObject([
    { kind: 'text-focus-like', strength: 1200, centerTimeMs: 600, source: 'heuristic' },
  ]);
  const film = deriveFilm({}, 5000);
  expect(suggestZooms({ cursorTelemetry: samples, film }).status).toBe('no-interactions');
});

describe('suggested zooms', () => {
  const clicksAt = (...times: number[]) => times.map((timeMs) => sample(timeMs, 0.2, 0.2, 'click'));
  const clicks = clicksAt(1000, 3000, 8000);
  const film = deriveFilm({}, 20_000);
  const slots = (options: Parameters<typeof suggestZooms>[0]) =>
    suggestZooms(options).suggestions.map(({ start, end }) => [start, end]);

  test('gather clicks that follow each other and keep off other zooms', () => {
    // The clicks at 1000 and 3000 share one zoom, from 500 ms before the first to 500 ms after the
    // last. The one at 8000 is too far off and gets its own.
    expect(slots({ cursorTelemetry: clicks, film })).toEqual([
      [500, 3500],
      [7500, 8500],
    ]);
    const zoomRegions = [{ startMs: 3000, endMs: 4000 }];
    // The zoom at 3000 to 4000 overlaps the slot from 500 to 3500. That slot is dropped as a
    // whole, not shortened to fit.
    expect(slots({ cursorTelemetry: clicks, film, zoomRegions })).toEqual([[7500, 8500]]);
    // 500 ms before a click at 200 would be -300, so the zoom starts at 0 and still ends at 700.
    expect(slots({ cursorTelemetry: clicksAt(200), film })).toEqual([[0, 700]]);
  });

  test('say why there are none', () => {
    const statusOf = (cursorTelemetry: CursorTelemetrySample[], totalMs: number) =>
      suggestZooms({ cursorTelemetry, film: deriveFilm({}, totalMs) }).status;
    // There are clicks here, but a film without length has no room for a zoom. That is told apart
    // from having no telemetry, as which a lone sample counts too.
    expect(statusOf(clicks, 0)).toBe('no-slots');
    expect(statusOf([], 100)).toBe('no-telemetry');
    expect(statusOf([sample(0, 0, 0, 'move')], 100)).toBe('no-telemetry');
  });

  // Without a sourceStartMs, a clip shows the footage of its own place on the timeline.
  const clip = (startMs: number, endMs: number, sourceStartMs = startMs, speed = 1) => ({
    id: `${startMs}`,
    startMs,
    endMs,
    sourceStartMs,
    speed,
  });
  // Clicks are given in source time, zooms in film time. In the reordered clips, source 4800 plays
  // at 9800, 5100 at 100 and 10,100 stays, so the first and last share a zoom although their
  // source order differs. At the gap, the end of 5300 is held back to the clip's end at 5000. At
  // speed 16, the clicks play at 250, 500 and 750, which gives 0 to 1250.
  test.each<[string, number[], ClipRegion[], number[][]]>([
    ['a cut', [1000, 8000], [clip(1000, 11_000, 5000)], [[3500, 4500]]],
    [
      'clips in another order',
      [4800, 5100, 10_100],
      [clip(0, 5000, 5000), clip(5000, 10_000, 0), clip(10_000, 20_000)],
      [
        [0, 600],
        [9300, 10_600],
      ],
    ],
    ['a gap', [4800], [clip(0, 5000), clip(8000, 20_000)], [[4300, 5000]]],
    ['a fast clip', [4000, 8000, 12_000], [clip(0, 1250, 0, 16)], [[0, 1250]]],
  ])('lie where the film shows the clicks: %s', (_, times, clipRegions, expected) => {
    const edited = deriveFilm({ clipRegions }, 20_000);
    expect(slots({ cursorTelemetry: clicksAt(...times), film: edited })).toEqual(expected);
  });
});

describe('a cursor that plays in a loop', () => {
  test('is pressed together to glide back and rest at its start', () => {
    const samples = [0, 2000, 4000, 6000].map((timeMs) => sample(timeMs, timeMs / 10_000, 0.5));
    const looped = loopCursorTelemetry([...samples, sample(9000, 0.6, 0.5)], 10_000);
    expect(looped[0]).toMatchObject({ timeMs: 0, cx: 0 });
    // The far end of the path, 0.6, is reached at 9330 ms. That leaves 550 ms to glide back until
    // 9880 and 120 ms to rest at the start.
    expect(looped.find((each) => each.cx === 0.6)?.timeMs).toBe(9330);
    // The opening sample is at 0 as well, so it is skipped to leave just the return.
    const atStart = looped.slice(1).filter((each) => each.cx === 0);
    expect(atStart.map((each) => each.timeMs)).toEqual([9880, 9910, 9940, 9970, 10_000]);
    const times = looped.map((each) => each.timeMs);
    expect(times).toEqual(times.toSorted((a, b) => a - b));
  });

  test('still shows a last click without movement after it', () => {
    const samples = [
      sample(0, 0, 0.5),
      sample(6000, 0.6, 0.5),
      sample(7000, 0.6, 0.5, 'click'),
      sample(8000, 0.6, 0.5),
    ];
    const looped = loopCursorTelemetry(samples, 10_000);
    // The click lies in the still stretch at the end of the path. It must neither be lost with
    // that stretch nor appear twice.
    expect(looped.filter((each) => each.interactionType === 'click')).toHaveLength(1);
  });

  test('runs over what the film shows, and ends where that starts', () => {
    const samples = Array.from({ length: 11 }, (_, i) => sample(1000 * i, i / 10, 0.5));
    const clip = (startMs: number, endMs: number, sourceStartMs: number) => ({
      id: `${startMs}`,
      startMs,
      endMs,
      sourceStartMs,
      speed: 1,
    });
    const loopOver = (...clipRegions: ClipRegion[]) =>
      loopCursorOfFilm(samples, deriveFilm({ clipRegions }, 10_000));
    // The film shows source 1000 to 3000, then 4000 to 9000. At source 9000 the pointer is
    // therefore back at 0.1, where the film begins, instead of at the recorded 0.9.
    const cut = loopOver(clip(0, 2000, 1000), clip(2000, 7000, 4000));
    expect([cut[0], cut.at(-1)]).toMatchObject([
      { timeMs: 1000, cx: 0.1 },
      { timeMs: 9000, cx: 0.1 },
    ]);
    const swapped = loopOver(clip(0, 4000, 6000), clip(4000, 9000, 0));
    // Here the film begins at source 6000 and ends at source 5000. The return to 0.6 thus sits in
    // the middle of the samples, which stay in source order, and the recorded end at 10,000 is
    // left as it was.
    expect(swapped.findLast(({ timeMs }) => timeMs <= 5000)).toMatchObject({ cx: 0.6 });
    expect(swapped.at(-1)).toMatchObject({ timeMs: 10_000, cx: 1 });
  });
});
