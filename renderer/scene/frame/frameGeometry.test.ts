/*
 * Pins down the geometry of a framed picture with worked numbers: rounded outlines, the sizes of
 * blur and shadows, the place of the video on the stage, and the times of media that follow the
 * recording. The cases pass plain values and compare results, so they need no canvas or video
 * element. The layout cases share one stage and override only what they are about.
 */
import { describe, expect, test } from 'vitest';
import {
  frameEffectMetrics,
  shadowPadding,
  videoShadowLayers,
  webcamShadowLayers,
} from './frameEffects';
import { computeFrameLayout, type FrameLayoutInput } from './frameLayout';
import { clampMediaTime, isMediaFrameReady, webcamSourceTime } from './mediaFrames';
import { cornerRadiusFromPercent, squirclePoints, squircleSvgPath } from './squircle';

describe('squircle', () => {
  test('runs clockwise inside its rectangle, mirrored on both axes', () => {
    const points = squirclePoints({ x: 10, y: 20, width: 100, height: 50, radius: 40 });
    // Sums the signed area by the shoelace formula. With y pointing down, a clockwise outline
    // gives a positive sum, so the bounds below check the direction too.
    const area = points.reduce((sum, point, index) => {
      const next = points[(index + 1) % points.length]!;
      const [dx, dy] = [Math.abs(next.x - point.x), Math.abs(next.y - point.y)];
      if (dx + dy > 20) expect(Math.min(dx, dy), 'a long edge is straight').toBeLessThan(0.001);
      return sum + (point.x * next.y - next.x * point.y) / 2;
    }, 0);
    // Between the plain rectangle and one with circular corners of the same radius.
    expect(area).toBeLessThan(5000);
    // A radius of 40 doesn't fit a height of 50, so the bound reckons with 25. Circular corners
    // would cut off about 536, which leaves 4464 of 5000.
    expect(area).toBeGreaterThan(5000 - (4 - Math.PI) * 25 ** 2);
    for (const { x, y } of points.slice(1)) {
      // The centre is (60, 45), so the point opposite (x, y) lies at (120 - x, 90 - y).
      expect(points.some((p) => Math.hypot(p.x - (120 - x), p.y - (90 - y)) < 0.001)).toBe(true);
    }
  });

  test('turns so little at each point that no edge is seen', () => {
    const points = squirclePoints({ x: 0, y: 0, width: 1920, height: 1080, radius: 500 });
    const directions = points.map(({ x, y }, index) => {
      const next = points[(index + 1) % points.length]!;
      return Math.atan2(next.y - y, next.x - x);
    });
    const turns = directions.slice(1).map((angle, index) => angle - directions[index]!);
    // Sine and cosine fold the difference into half a turn either way: from 179 to -179 degrees is
    // a turn of 2, not of 358.
    const degrees = turns.map(
      (turn) => (180 / Math.PI) * Math.abs(Math.atan2(Math.sin(turn), Math.cos(turn))),
    );
    expect(Math.max(...degrees)).toBeLessThan(5);
  });

  test('a tiny radius gives plain corners, an empty rectangle nothing', () => {
    expect(squircleSvgPath({ x: 0, y: 0, width: 4, height: 2.5, radius: 0.5 })).toBe(
      'M 0 0 L 4 0 L 4 2.5 L 0 2.5 Z',
    );
    expect(squircleSvgPath({ x: 0, y: 0, width: 0, height: 2, radius: 1 })).toBe('');
  });

  test('the corner radius is a percentage of the shorter side, at most half of it', () => {
    expect(cornerRadiusFromPercent(1600, 900, 10)).toBe(90);
    // 80 % of 900 would be 720, so the cap of 450 applies.
    expect(cornerRadiusFromPercent(1600, 900, 80)).toBe(450);
    expect(cornerRadiusFromPercent(0, 900, 10)).toBe(0);
  });
});

describe('blur and shadows', () => {
  test('grow with the surface', () => {
    // 1920 is three times the base width of 640, so a blur of 2 becomes 6, and the overscan is
    // twice that.
    expect(frameEffectMetrics({ viewportWidth: 1920, backgroundBlur: 2 })).toEqual({
      backgroundBlurPx: 6,
      backgroundOverscanPx: 12,
    });
    // Offset and blur grow with size and strength, 3 * 0.5 = 1.5, so 12 becomes 18 and 48 becomes
    // 72. Alpha follows the strength alone: 0.7 becomes 0.35.
    expect(videoShadowLayers(1920, 0.5)).toEqual([
      { offset: 18, blur: 72, alpha: 0.35 },
      { offset: 6, blur: 24, alpha: 0.25 },
      { offset: 3, blur: 12, alpha: 0.15 },
    ]);
    expect(videoShadowLayers(1920, 0)).toEqual([]);
  });

  test('the webcam shadow follows the bubble', () => {
    // A setting of 0.3 is doubled to a strength of 0.6, so the wide offset is 0.06 * 200 * 0.6 =
    // 7.2.
    const [wide, near] = webcamShadowLayers(200, 0.3);
    expect(wide!.offset).toBeCloseTo(7.2, 6);
    expect(wide!.blur).toBeCloseTo(26.4, 6);
    expect(near!.alpha).toBeCloseTo(0.48, 6);
    expect(webcamShadowLayers(200, Number.NaN)).toEqual([]);
    // Twice the blur plus the offset without its sign: 96 + 12.
    expect(shadowPadding(48, -12)).toBe(108);
  });
});

describe('frame layout', () => {
  const stage: FrameLayoutInput = {
    width: 1920,
    height: 1080,
    padding: 0,
    videoWidth: 1920,
    videoHeight: 1080,
  };

  test('the default padding keeps the shape and leaves 4 % at every side', () => {
    const layout = computeFrameLayout({ ...stage, padding: 20 });
    // A padding of 20 takes 20 / 100 * 0.2 = 0.04 of each axis: 76.8 of 1920 and 43.2 of 1080.
    expect(layout.centerOffsetX).toBeCloseTo(76.8);
    expect(layout.centerOffsetY).toBeCloseTo(43.2);
    expect(layout.croppedDisplayWidth).toBeCloseTo(1766.4);
    expect(layout.scale).toBeCloseTo(0.92);
  });

  test.each<[string, Partial<FrameLayoutInput>]>([
    ['a crop', { cropRegion: { x: 0.25, y: 0.1, width: 0.5, height: 0.6 } }],
    ['a tall stage', { width: 400, height: 900, padding: 35 }],
    ['uneven padding', { padding: { top: 0, bottom: 250, left: 100, right: 0, linked: false } }],
    [
      'padding beyond all room',
      { padding: { top: 250, bottom: 250, left: 100, right: 100, linked: false } },
    ],
  ])('%s shows exactly the crop, inside the stage and undistorted', (_name, change) => {
    const input = { ...stage, ...change };
    const crop = input.cropRegion ?? { x: 0, y: 0, width: 1, height: 1 };
    const layout = computeFrameLayout(input);
    const { centerOffsetX: x, centerOffsetY: y, scale } = layout;
    // Both axes must match the same scale, or the picture would be stretched.
    expect(layout.croppedDisplayWidth).toBeCloseTo(input.videoWidth * crop.width * scale);
    expect(layout.croppedDisplayHeight).toBeCloseTo(input.videoHeight * crop.height * scale);
    // The sprite holds the whole source, so its origin plus the scaled start of the crop has to
    // meet the visible edge.
    expect(layout.spriteX + layout.cropStartX * scale).toBeCloseTo(x);
    expect(layout.spriteY + layout.cropStartY * scale).toBeCloseTo(y);
    // Paddings of 250 at top and bottom ask for the whole height. They are squeezed to 95 %, which
    // leaves 54 of 1080 pixels.
    expect(layout.croppedDisplayHeight).toBeGreaterThan(10);
    expect(x).toBeGreaterThanOrEqual(0);
    expect(y).toBeGreaterThanOrEqual(0);
    expect(x + layout.croppedDisplayWidth).toBeLessThanOrEqual(input.width + 0.001);
    expect(y + layout.croppedDisplayHeight).toBeLessThanOrEqual(input.height + 0.001);
  });

  test('one-sided padding moves the picture away from that side', () => {
    const padding = { top: 0, bottom: 100, left: 0, right: 0, linked: false };
    const layout = computeFrameLayout({ ...stage, padding });
    expect(layout.centerOffsetY).toBeCloseTo(0);
    // The bottom padding takes 216 of 1080 pixels. The scale drops to 0.8 and the width to 1536,
    // and the 384 pixels left over are split evenly between left and right.
    expect(layout.croppedDisplayHeight).toBeCloseTo(864);
    expect(layout.centerOffsetX).toBeCloseTo(192);
  });
});

describe('media that follow the recording', () => {
  test('the webcam follows the recording with its offset, inside its own file', () => {
    // A positive offset means that the webcam's file starts later than the recording: 10 - 1.5 =
    // 8.5.
    expect(webcamSourceTime({ currentTime: 10, timeOffsetMs: 1500 })).toBe(8.5);
    expect(webcamSourceTime({ currentTime: 10, timeOffsetMs: Number.NaN })).toBe(10);
    expect(webcamSourceTime({ currentTime: 1, timeOffsetMs: 1500 })).toBe(0);
    expect(webcamSourceTime({ currentTime: 10, webcamDuration: 4 })).toBe(4);
    expect(clampMediaTime(3, Number.POSITIVE_INFINITY)).toBe(3);
  });

  test('a frame is ready when the element stands still near the target', () => {
    // A readyState of 2 means that the frame at the current position is there. Being 0.1 seconds
    // off still passes, 0.2 doesn't.
    const element = { currentTime: 5, targetTime: 5.1, readyState: 2, isSeeking: false };
    expect(isMediaFrameReady(element)).toBe(true);
    expect(isMediaFrameReady({ ...element, targetTime: 5.2 })).toBe(false);
    expect(isMediaFrameReady({ ...element, isSeeking: true })).toBe(false);
    expect(isMediaFrameReady({ ...element, readyState: 1 })).toBe(false);
  });
});
