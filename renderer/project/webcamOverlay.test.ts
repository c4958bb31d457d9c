/*
 * Pins down where the webcam bubble stands, how large and how round it is, which part of a frame a
 * crop takes, and when the webcam has a picture. Most cases lay the bubble out in a container of
 * 1920 by 1080 with a margin of 24, so the expected pixels can be worked out by hand. The last
 * test goes through normalizeEditorState first, so it covers what becomes of stored gaps as well
 * as the lookup in them.
 */
import { expect, test } from 'vitest';
import { getCropSourceRect, normalizeCropRegion } from './cropRegion';
import { normalizeEditorState } from './normalizeEditorState';
import {
  computeWebcamDimension,
  computeWebcamOverlayPosition,
  getWebcamCornerRadius,
  getWebcamHeightPercentForCrop,
  hasWebcamPicture,
  legacyCornerRadiusToRoundness,
} from './webcamOverlay';

const fullHd = { containerWidth: 1920, containerHeight: 1080, margin: 24 };

// The side comes from the shorter side of the container: 40 percent of 1080 is 432, and a zoom of
// 2 halves it to 216. In the last case 100 percent of 300 would touch the edges, so 2 margins of
// 24 are taken off and 252 is left.
test.each([
  ['as set', { ...fullHd, sizePercent: 40, zoomScale: 1, reactToZoom: true }, 432],
  ['zoomed in', { ...fullHd, sizePercent: 40, zoomScale: 2, reactToZoom: true }, 216],
  ['not reacting', { ...fullHd, sizePercent: 40, zoomScale: 2, reactToZoom: false }, 432],
  ['no usable zoom', { ...fullHd, sizePercent: 40, zoomScale: Number.NaN, reactToZoom: true }, 432],
  [
    'never too small to see',
    {
      containerWidth: 400,
      containerHeight: 300,
      margin: 0,
      sizePercent: 10,
      zoomScale: 1,
      reactToZoom: true,
    },
    56,
  ],
  [
    'inside its margin',
    {
      containerWidth: 400,
      containerHeight: 300,
      margin: 24,
      sizePercent: 100,
      zoomScale: 1,
      reactToZoom: true,
    },
    252,
  ],
])('the side of the bubble: %s', (_, input, side) => {
  expect(computeWebcamDimension(input)).toBe(side);
});

test('the bubble stands at its anchor inside the margin', () => {
  // The free space is 1920 - 432 - 48 = 1440 across and 600 down. A positionY of 2 is out of range
  // and counts as 1.
  const bubble = { ...fullHd, width: 432, height: 432, positionX: 0.25, positionY: 2 };
  const at = (positionPreset: 'bottom-right' | 'center' | 'custom') =>
    computeWebcamOverlayPosition({ ...bubble, positionPreset });
  expect(at('bottom-right')).toEqual({ x: 1464, y: 624 });
  expect(at('center')).toEqual({ x: 744, y: 324 });
  expect(at('custom')).toEqual({ x: 24 + 0.25 * 1440, y: 624 });
  expect(computeWebcamOverlayPosition({ ...bubble, legacyCorner: 'top-left' })).toEqual({
    x: 24,
    y: 24,
  });
});

test('a square bubble takes the shape of its crop, another one keeps its own', () => {
  const half = { x: 0, y: 0, width: 0.5, height: 1 };
  // Half the width of a 1280 by 720 picture has an aspect of 0.889, and 40 / 0.889 is 45.
  expect(getWebcamHeightPercentForCrop(40, 40, 1280, 720, half)).toBeCloseTo(45, 10);
  expect(getWebcamHeightPercentForCrop(40, 30, 1280, 720, half)).toBe(30);
  expect(getWebcamHeightPercentForCrop(40, 40, 1280, 720, null)).toBe(40);
  // Without the webcam's dimensions its picture counts as square, so the crop's aspect is 0.5.
  expect(getWebcamHeightPercentForCrop(40, 40, undefined, undefined, half)).toBe(80);
});

test('roundness follows the area, and old pixel radii come back as roundness', () => {
  expect(getWebcamCornerRadius(100, 300, 200)).toBe(100);
  expect(getWebcamCornerRadius(25, 300, 200)).toBe(50);
  expect(legacyCornerRadiusToRoundness(108, 40, 40)).toBeCloseTo(25, 10);
});

test('a crop always leaves something of the frame', () => {
  expect(normalizeCropRegion(null)).toEqual({ x: 0, y: 0, width: 1, height: 1 });
  // The start stops at 0.99, so that the smallest width of 0.01 still fits in the frame.
  expect(normalizeCropRegion({ x: 1.5, width: -1 })).toMatchObject({ x: 0.99, width: 0.01 });
  expect(normalizeCropRegion({ x: 0.2, width: 0.9 }).width).toBeCloseTo(0.8, 10);
  expect(getCropSourceRect(null, 0, 0)).toEqual({ sx: 0, sy: 0, sw: 1, sh: 1 });
  const quarter = { x: 0.5, y: 0.5, width: 0.5, height: 0.5 };
  expect(getCropSourceRect(quarter, 200, 100)).toEqual({ sx: 100, sy: 50, sw: 100, sh: 50 });
});

test('the webcam is left out where its recording has no pictures', () => {
  const { webcam } = normalizeEditorState({
    webcam: {
      gaps: [
        { startMs: 0, endMs: 500 },
        { startMs: 'soon', endMs: 900 },
        { startMs: 2000, endMs: null },
      ],
    },
  });
  // A gap includes its start but not its end, so 500 is shown again. The gap with an unreadable
  // start hides nothing at 800, and the one without an end lasts for good.
  const isShownAt = [0, 499, 500, 800, 1999, 2000, 90_000].map((ms) =>
    hasWebcamPicture(webcam, ms),
  );
  expect(isShownAt).toEqual([false, false, true, true, true, false, false]);
});
