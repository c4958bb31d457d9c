/*
 * Checks the camera's zoom over time: the easing curve, which zoom is active and how strongly,
 * where the cursor is between samples, and where the focus goes. The first tests call these
 * functions directly with hand-made zooms and samples. The last group runs them together through a
 * `ZoomPath`, with a cursor that crosses the frame while zooms begin, hand over and end. Times are
 * in milliseconds, positions are fractions of the frame.
 */
import { describe, expect, test } from 'vitest';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { deriveFilm } from '../../mediaTiming/film';
import { PlayedTime } from '../../mediaTiming/playedTime';
import type { ZoomRegion } from '../../project/types';
import { interpolateCursorPosition } from '../cursor/interpolateCursorPosition';
import { easeZoom } from './easeZoom';
import { findActiveZoomRegion, referenceZoomInMs } from './findActiveZoomRegion';
import { followCursorFocus } from './followCursor';
import { STEP_MS, ZoomPath } from './ZoomPath';
import { clampFocusForDepth } from './zoomFocus';

/**
 * The cast lets a test leave out fields of a zoom that it doesn't need. `change` is spread last,
 * so it replaces the defaults.
 */
function zoom(id: string, startMs: number, endMs: number, change: Partial<ZoomRegion> = {}) {
  return { id, startMs, endMs, depth: 3, focus: { cx: 0.5, cy: 0.5 }, ...change } as ZoomRegion;
}

test('the zoom curve starts quickly and lands softly', () => {
  // The 3 lies beyond the end of the curve, where the value has to stay at 1.
  const values = [0, 0.1, 0.25, 0.5, 0.75, 1, 3].map(easeZoom);
  for (const [index, value] of [0, 0.4944, 0.8256, 0.9718, 0.9977, 1, 1].entries()) {
    expect(values[index]).toBeCloseTo(value, 4);
  }
});

describe('the active zoom', () => {
  const slow = { zoomInDurationMs: referenceZoomInMs, zoomOutDurationMs: 1000 };

  // Zooming out begins 300 ms before the end, at 5700, and takes 1000 ms. At 6200 half of that has
  // passed, which leaves 1 - 0.9718 = 0.0282.
  test.each([
    [3200 - referenceZoomInMs - 1, 0],
    [3200, 1],
    [5700, 1],
    [6200, 0.0282],
    [6701, 0],
  ])('at %d ms a zoom from 2000 to 6000 ms has the strength %d', (timeMs, strength) => {
    const active = findActiveZoomRegion([zoom('a', 2000, 6000)], timeMs, slow);
    expect(active.strength).toBeCloseTo(strength, 4);
  });

  test('a zoom shorter than its ramps is cut in the middle and still zooms out', () => {
    const strengthAt = (timeMs: number) =>
      findActiveZoomRegion([zoom('a', 2000, 2600)], timeMs, slow).strength;
    // Both ramps would meet at 2750.
    expect(strengthAt(1750)).toBeGreaterThan(0);
    expect(strengthAt(2749)).toBeLessThan(1);
    expect(strengthAt(2750)).toBe(1);
    // Zooming out starts at the cut, not at 2300: 100 of its 1000 ms have passed here, and it is
    // over at 3750.
    expect(strengthAt(2850)).toBeCloseTo(1 - 0.4944, 4);
    expect(strengthAt(3751)).toBe(0);
  });

  test('of several zooms the strongest wins, of equal ones the latest', () => {
    const both = [zoom('late', 3000, 9000), zoom('early', 1000, 9000)];
    expect(findActiveZoomRegion(both, 6000, slow).region?.id).toBe('late');
    expect(findActiveZoomRegion(both.toReversed(), 6000, slow).region?.id).toBe('late');
    // The early zoom has been at full strength since 2200, the late one gets there only at 4200.
    expect(findActiveZoomRegion(both, 2900, slow).region?.id).toBe('early');
  });

  test.each<[string, number, [number, string | undefined, number][]]>([
    [
      'near zooms hand over at full strength',
      4000,
      [
        [2800, 'a', 1],
        [3199, 'a', 1],
        [3200, 'b', 1],
        [7699, 'b', 1],
      ],
    ],
    [
      'a zoom reached early holds until it begins',
      4300,
      [
        [3300, 'b', 1],
        [4250, 'b', 1],
      ],
    ],
    [
      'distant zooms are left alone',
      4400,
      [
        [2699, 'a', 1],
        [2800, 'a', 0.5056],
        [3701, undefined, 0],
      ],
    ],
  ])('%s', (_name, startMs, expected) => {
    // The later zoom comes first, so the result can't depend on a list sorted by time.
    const regions = [zoom('b', startMs, 8000), zoom('a', 0, 3000)];
    const options = { zoomInDurationMs: 200, zoomOutDurationMs: 1000, connectZooms: true };
    for (const [timeMs, id, strength] of expected) {
      const active = findActiveZoomRegion(regions, timeMs, options);
      // The time is compared too, so that a failure shows at which moment it happened.
      expect([timeMs, active.region?.id]).toEqual([timeMs, id]);
      expect(active.strength).toBeCloseTo(strength, 3);
    }
  });
});

test('the cursor position is interpolated and stays at both ends', () => {
  const samples = [
    { timeMs: 100, cx: 0, cy: 0 },
    { timeMs: 200, cx: 1, cy: 0.5 },
    { timeMs: 200, cx: 0.2, cy: 0.2 },
    { timeMs: 300, cx: 0.4, cy: 0.4 },
  ];
  const at = (timeMs: number) => interpolateCursorPosition(samples, timeMs);
  expect(at(0)).toEqual({ cx: 0, cy: 0 });
  // Two samples share the time 200: up to it the first one counts, here halfway to 1, and after it
  // the second, so 250 lies between 0.2 and 0.4.
  expect(at(150)).toEqual({ cx: 0.5, cy: 0.25 });
  expect(at(250)?.cx).toBeCloseTo(0.3);
  expect(at(900)).toEqual({ cx: 0.4, cy: 0.4 });
  expect(interpolateCursorPosition([], 5)).toBeNull();
});

test('the focus stays while the cursor is in the middle of the window', () => {
  const middle = { cx: 0.5, cy: 0.5 };
  const follow = (cx: number) => followCursorFocus(middle, { cx, cy: 0.5 }, 2, 0.25).cx;
  // At scale 2 the focus can't go beyond 1 - 1 / (2 * 2) = 0.75, or the window would leave the
  // video.
  expect([0.6, 0.7, 0.9].map(follow)).toEqual([0.5, 0.7, 0.75]);
  // `Math.min` and `Math.max` would pass NaN on, so it has to be replaced before the bounds of the
  // scale apply.
  expect(clampFocusForDepth({ cx: Number.NaN, cy: 2 }, 6)).toEqual({ cx: 0.5, cy: 0.9 });
});

describe('following the cursor', () => {
  /** The cursor crosses the frame once, from 1 s to 9 s. */
  const crossing: CursorTelemetrySample[] = [
    { timeMs: 1000, cx: 0.1, cy: 0.5 },
    { timeMs: 9000, cx: 0.9, cy: 0.5 },
  ];

  function createPath(regions: ZoomRegion[], connectZooms = false) {
    const options = { connectZooms, zoomInDurationMs: 200, zoomOutDurationMs: 1000 };
    const path = new ZoomPath(new PlayedTime(deriveFilm({})), [regions], crossing, options);
    // The path is asked by step, not by time, so a time is rounded to the nearest step.
    return (timeMs: number) => path.at(Math.round(timeMs / STEP_MS));
  }

  test('starts at the own focus, follows, and stands still while zooming out', () => {
    const at = createPath([zoom('a', 1000, 6000, { focus: { cx: 0.4, cy: 0.5 } })]);
    expect(at(685).focus.cx).toBeCloseTo(0.4);
    const followed = at(5700).focus.cx;
    expect(followed).toBeGreaterThan(0.5);
    // The cursor has moved on from 0.57 to 0.62 by now, but zooming out began at 5700.
    expect(at(6200).focus.cx).toBeCloseTo(followed);
    expect(at(3000).focus.cx).toBeLessThan(0.4);
  });

  test('a later zoom starts at its own focus', () => {
    const late = zoom('b', 12000, 15000, { focus: { cx: 0.7, cy: 0.5 } });
    const at = createPath([zoom('a', 1000, 4000), late]);
    expect(at(9000)).toMatchObject({ scale: 1, progress: 0 });
    // The cursor rests at 0.9 since 9000, so 0.7 can only come from the zoom itself.
    expect(at(11685).focus.cx).toBeCloseTo(0.7);
  });

  test('a connected zoom carries on from where the one before has led', () => {
    const next = zoom('b', 5000, 8000, { focus: { cx: 0.3, cy: 0.5 } });
    const at = createPath([zoom('a', 1000, 4500), next], true);
    // The two times lie on either side of the handover at 4700, 200 ms after the first zoom's end.
    // A jump to the own focus of 0.3 would show here.
    expect(at(4710).focus.cx).toBeCloseTo(at(4690).focus.cx, 1);
  });

  test('one that isn’t connected starts at its own focus, also while the one before zooms out', () => {
    const next = zoom('b', 5000, 8000, { focus: { cx: 0.6, cy: 0.5 } });
    const at = createPath([zoom('a', 1000, 4500), next]);
    // The first zoom is zooming out from 4200 to 5200, and the cursor is at 0.5.
    expect(at(5000)).toMatchObject({ progress: 1, focus: { cx: 0.6 } });
  });

  test('a manual zoom keeps the focus that was set', () => {
    const at = createPath([
      zoom('a', 1000, 6000, { mode: 'manual', focus: { cx: 0.35, cy: 0.5 } }),
    ]);
    expect(at(5000).focus.cx).toBeCloseTo(0.35);
  });
});
