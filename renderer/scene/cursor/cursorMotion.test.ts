/*
 * Plays short recordings through CursorMotion and checks the place, height, lean, blur and click
 * rings of the frames it returns; the end covers the lookup of the cursor's shape. A motion
 * remembers its earlier frames, so the order of the calls within a test is part of what is tested.
 * Without a crop, a sample at cx is drawn at 100 + 960 * cx, and cy 0.5 at 320.
 */
import { describe, expect, test } from 'vitest';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { cropCursorTelemetry } from './cropCursorTelemetry';
import { CursorMotion } from './cursorMotion';
import { type CursorOverlayConfig, defaultCursorOverlayConfig } from './cursorOverlayConfig';
import { interpolateCursorPosition } from './interpolateCursorPosition';
import { cursorTypeAt } from './telemetryIndex';

const maskRect = { x: 100, y: 50, width: 960, height: 540 };
const at = (timeMs: number, cx: number, change: Partial<CursorTelemetrySample> = {}) => ({
  timeMs,
  cx,
  cy: 0.5,
  ...change,
});

function createMotion(change: Partial<CursorOverlayConfig> = {}) {
  return new CursorMotion({ ...defaultCursorOverlayConfig, ...change });
}

describe('the drawn cursor', () => {
  // Crosses the picture at an even speed, 0.96 pixels per millisecond, so the exact place at any
  // time is easy to work out.
  const crossing = [at(0, 0), at(1000, 1)];

  test('glides behind the recorded one, and follows it exactly without smoothing', () => {
    const smooth = createMotion({ smoothingFactor: 1 });
    const exact = createMotion({ smoothingFactor: 0 });
    for (const timeMs of [0, 20, 40, 60]) {
      const lag = smooth.advance(crossing, timeMs, maskRect, true)!.cursor!;
      const direct = exact.advance(crossing, timeMs, maskRect, true)!.cursor!;
      expect(direct.x).toBeCloseTo(100 + (960 * timeMs) / 1000);
      if (timeMs > 0) expect(lag.x).toBeLessThan(direct.x - 1);
    }
  });

  test('after a jump it is where playing up to there shows it', () => {
    const xAt = (motion: CursorMotion, timeMs: number, shownSinceMs: number | null) =>
      motion.moveTo(crossing, timeMs, maskRect, true, shownSinceMs)!.cursor!.x;
    const played = createMotion({ smoothingFactor: 1 });
    // Frames 40 ms apart are split into three steps each by moveTo, so the springs take nearly the
    // same way as after a jump.
    for (let timeMs = 0; timeMs < 480; timeMs += 40) xAt(played, timeMs, null);
    const gliding = xAt(played, 480, null);
    // The recorded cursor is already at 560.8 here.
    expect(gliding).toBeLessThan(550);
    // Drawn again.
    expect(Math.abs(xAt(played, 480, null) - gliding)).toBeLessThan(2);
    const sought = createMotion({ smoothingFactor: 1 });
    xAt(sought, 900, 0);
    // Being shown since 0, the motion snaps to the start of the recording and glides from there to
    // 480 in steps of at most a sixtieth of a second. What it drew at 900 must leave no trace.
    expect(Math.abs(xAt(sought, 480, 0) - gliding)).toBeLessThan(2);
    // The film has only just jumped there.
    expect(xAt(sought, 480, 480)).toBeCloseTo(100 + 960 * 0.48);
  });

  test('moves on a paused frame with a new crop and with another path', () => {
    const motion = createMotion();
    // The last argument makes the cursor snap. The time stays at 500, so gliding could not bring
    // it to the new place.
    const xAt = (samples: CursorTelemetrySample[], change = {}) =>
      motion.advance(samples, 500, { ...maskRect, ...change }, true, true)!.cursor!.x;
    expect(xAt(crossing)).toBeCloseTo(580);
    const sourceCrop = { x: 0.4, y: 0, width: 0.5, height: 1 };
    // The pointer is at 0.5 of the recording, which is (0.5 - 0.4) / 0.5 = 0.2 of the crop: 100 +
    // 192.
    expect(xAt(crossing, { sourceCrop })).toBeCloseTo(292);
    expect(xAt([at(0, 0.1)])).toBeCloseTo(196);
  });

  test('is as high as its size on this surface says', () => {
    const motion = createMotion({ dotRadius: 84, style: 'macos' });
    // The mask is half as wide as the reference, which makes 42 of the 84; the rest comes from the
    // scale of the style itself.
    expect(motion.advance(crossing, 0, maskRect, true)!.cursor!.height).toBeCloseTo(72.1, 1);
    const nowhere = { ...maskRect, width: 0 };
    expect(motion.advance(crossing, 0, nowhere, true)).toBeNull();
    expect(motion.advance([], 0, maskRect, true)).toBeNull();
  });

  test('leans into quick movements, blurs along them and stands upright at rest', () => {
    const motion = createMotion({ smoothingFactor: 0, sway: 0.4, motionBlur: 0.5 });
    // Covers 43.2 pixels in every 20 ms up to 400, then stands still.
    const dash = [at(0, 0), at(400, 0.9), at(5000, 0.9)];
    let rotation = 0;
    for (let timeMs = 0; timeMs <= 380; timeMs += 20) {
      const frame = motion.advance(dash, timeMs, maskRect, true)!;
      rotation = frame.cursor!.rotation;
      // The first frame has no earlier place to compare with, so it has no blur.
      expect(frame.motionBlur?.magnitude ?? 0).toBeCloseTo(timeMs === 0 ? 0 : 43.2 * (5 / 6), 1);
    }
    // 12 degrees is the most that this sway allows.
    expect((rotation * 180) / Math.PI).toBeGreaterThan(10);
    expect((rotation * 180) / Math.PI).toBeLessThanOrEqual(12.001);
    for (let timeMs = 400; timeMs <= 3000; timeMs += 20) {
      rotation = motion.advance(dash, timeMs, maskRect, true)!.cursor!.rotation;
    }
    // Exactly 0, not just close: once the target is 0, a lean below 0.0001 is cut off, as a spring
    // alone would only come ever nearer.
    expect(rotation).toBe(0);
  });

  test('outside the crop there is none, and it returns where it is', () => {
    const cropped = { ...maskRect, sourceCrop: { x: 0, y: 0, width: 0.5, height: 1 } };
    const motion = createMotion({ smoothingFactor: 1 });
    // The crop keeps the left half, so 0.4 is drawn at 0.8 of the mask, 0.8 falls outside at 1.6,
    // and 0.1 is back in at 0.2.
    const leaving = [at(0, 0.4), at(100, 0.4), at(120, 0.8), at(900, 0.8), at(920, 0.1)];
    const cursorAt = (timeMs: number) => motion.advance(leaving, timeMs, cropped, true)?.cursor;
    expect(cursorAt(80)!.x).toBeCloseTo(868);
    // No click is recorded here, so the whole frame is null and the cursor undefined.
    for (let timeMs = 120; timeMs <= 900; timeMs += 20) expect(cursorAt(timeMs)).toBeUndefined();
    // The cursor was last drawn at 80. That is more than 100 ms ago, so it appears in place in
    // spite of full smoothing.
    expect(cursorAt(920)!.x).toBeCloseTo(292);
  });
});

test('while the pointer is outside of a recorded window there is no cursor, but its last click fades', () => {
  const outside = { cursorType: 'not-allowed' } as const;
  const left = [at(0, 0.5), at(90, 0.9, { interactionType: 'click' }), at(100, 1, outside)];
  const samples = [...left, at(900, 1, outside), at(933, 0.2, { cursorType: 'arrow' })];
  const motion = createMotion({ clickEffect: 'ripple', smoothingFactor: 0 });
  const frameAt = (timeMs: number) => motion.advance(samples, timeMs, maskRect, true);
  expect(frameAt(99)?.cursor?.x).toBeGreaterThan(100 + 0.9 * 960);
  expect(frameAt(400)).toMatchObject({ cursor: null, click: { y: 320 } });
  // Either the frame or its cursor may be null, depending on whether the click effect is still
  // running.
  expect(frameAt(930)?.cursor).toBeFalsy();
  expect(frameAt(933)?.cursor?.x).toBeCloseTo(292);
  // Also for a camera that follows the cursor through a cropped picture.
  const crop = { x: 0.5, y: 0, width: 0.5, height: 1 };
  // Cropping passes samples from outside the window on unchanged, so they are still recognised as
  // such.
  expect(interpolateCursorPosition(cropCursorTelemetry(samples, crop), 500)).toBeNull();
});

describe('a click', () => {
  const clicked = [at(0, 0.5), at(1000, 0.25, { interactionType: 'click' }), at(1010, 0.5)];

  test('lets the cursor shrink for a moment, never too much', () => {
    // Each height comes from a new motion: the shrinking depends on the time since the click, not
    // on earlier frames.
    const heightAt = (timeMs: number, clickBounce: number) =>
      createMotion({ clickBounce, dotRadius: 2 }).advance(clicked, timeMs, maskRect, true)!.cursor!
        .height;
    expect(heightAt(999, 2)).toBe(1);
    // These times go with a default bounce of 350 ms. Halfway, at 175, the cursor is smallest: 1 -
    // 0.08 * 2 = 0.84. A bounce of 5 would give 0.6 and is held at 0.72.
    expect(heightAt(1175, 2)).toBeCloseTo(0.84);
    expect(heightAt(1175, 5)).toBeCloseTo(0.72);
    expect(heightAt(1351, 2)).toBe(1);
  });

  test('draws its effect where it happened, also without a cursor', () => {
    const motion = createMotion({ clickEffect: 'echo', clickEffectDurationMs: 600 });
    const clickAt = (timeMs: number) => motion.advance(clicked, timeMs, maskRect, false)?.click;
    // The rings wait for half the bounce, so they run from 1175 to 1775.
    expect(clickAt(1174)).toBeUndefined();
    expect(clickAt(1176)).toMatchObject({ x: 340, y: 320 });
    const early = clickAt(1200)!.rings[0]!;
    const late = clickAt(1700)!.rings[0]!;
    expect(late.radius).toBeGreaterThan(early.radius);
    expect(late.alpha).toBeLessThan(early.alpha);
    expect(clickAt(1776)).toBeUndefined();
    const cropped = { ...maskRect, sourceCrop: { x: 0.4, y: 0, width: 0.5, height: 1 } };
    // The click at 0.25 lies left of the crop, and the cursor is switched off, so nothing remains
    // to draw.
    expect(motion.advance(clicked, 1200, cropped, false)).toBeNull();
  });
});

test('the cursor has the shape that was last seen before the click', () => {
  const samples = [
    at(0, 0, { cursorType: 'text' }),
    at(100, 0),
    at(200, 0, { cursorType: 'pointer', interactionType: 'click' }),
    at(300, 0, { cursorType: 'open-hand' }),
  ];
  // At 250 the click's own shape is passed over, as is the sample at 100 that has none, which
  // leads back to the text cursor.
  expect([-1, 0, 250, 300].map((timeMs) => cursorTypeAt(samples, timeMs))).toEqual([
    'arrow',
    'text',
    'text',
    'open-hand',
  ]);
  // With no earlier shape to go by, the click's own is used.
  expect(cursorTypeAt(samples.slice(2, 3), 250)).toBe('pointer');
  expect(cursorTypeAt([], 0)).toBe('arrow');
});
