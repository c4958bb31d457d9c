import { expect, test } from 'vitest';
import { DEFAULT_WEBCAM_OVERLAY } from '../../../project/webcamOverlay';
import { changeWebcamCrop } from './changeWebcamCrop';

const footage = { width: 1280, height: 720 };
const wide = { x: 0, y: 0.25, width: 1, height: 0.5 };

test('the bubble keeps the shape of its crop through every step of a drag', () => {
  let webcam = { ...DEFAULT_WEBCAM_OVERLAY, width: 40, height: 40 };
  for (const height of [0.99, 0.8, 0.5]) {
    webcam = changeWebcamCrop(webcam, { ...wide, height }, footage);
  }
  // 1280 × 360 pixels.
  expect(webcam.height).toBeCloseTo(40 / (1280 / 360), 6);
  const whole = { x: 0, y: 0, width: 1, height: 1 };
  expect(changeWebcamCrop(webcam, whole, footage).height).toBe(40);
});

test('a bubble of a shape of its own keeps it', () => {
  const webcam = { ...DEFAULT_WEBCAM_OVERLAY, width: 40, height: 70 };
  expect(changeWebcamCrop(webcam, wide, footage)).toMatchObject({ height: 70, cropRegion: wide });
});
