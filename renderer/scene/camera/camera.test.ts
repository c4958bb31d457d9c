/*
 * Checks where a zoom places the picture on the stage, and when and how a moving camera blurs it.
 * The placement tests call computeZoomTransform directly. The blur tests go through
 * applyCameraTransform with plain objects in place of the container and the filters, and read what
 * was written into them. Blur depends on the frame before, so each of these tests builds its own
 * camera and moves it step by step.
 */
import { describe, expect, test } from 'vitest';
import {
  type ApplyCameraInput,
  applyCameraTransform,
  createCameraMotionBlurState,
} from './applyCameraTransform';
import { type CameraTransform, computeZoomTransform } from './cameraTransform';

const stageSize = { width: 1920, height: 1080 };
/**
 * The margins are equal on opposite sides, so the picture's middle is the stage's, at (960, 540).
 */
const baseMask = { x: 160, y: 90, width: 1600, height: 900 };

test('a zoom brings its focus to the middle of the stage', () => {
  const zoom = { stageSize, baseMask, zoomScale: 2, focusX: 0.5, focusY: 0.5 };
  // The focus lies at 160 + 0.5 × 1600 = 960, and 1920 / 2 − 960 × 2 = −960.
  expect(computeZoomTransform(zoom)).toEqual({ scale: 2, x: -960, y: -540 });
  expect(computeZoomTransform({ ...zoom, zoomProgress: 0.5 })).toEqual({
    scale: 1.5,
    x: -480,
    y: -270,
  });
  const empty = { ...baseMask, width: 0 };
  expect(computeZoomTransform({ ...zoom, baseMask: empty })).toEqual({ scale: 1, x: 0, y: 0 });
});

test('a zoom leaves no thin strip of background at an edge, but a margin that was meant', () => {
  // Where the zoomed picture's left edge lands on the stage.
  const leftEdge = (focusX: number, scaleOfStage = 1) => {
    const sized = (box: typeof baseMask) => ({
      x: box.x * scaleOfStage,
      y: box.y * scaleOfStage,
      width: box.width * scaleOfStage,
      height: box.height * scaleOfStage,
    });
    const stage = sized({ x: 0, y: 0, ...stageSize });
    const zoom = { stageSize: stage, baseMask: sized(baseMask), zoomScale: 2, focusX, focusY: 0.5 };
    return computeZoomTransform(zoom).x + 2 * zoom.baseMask.x;
  };
  // 160 px of background belong to the picture; 4 px would look like a mistake.
  expect(leftEdge(0.25)).toBe(160);
  // The focus is at 160 + 478 = 638, so the edge would land at 960 − 1276 + 320 = 4; the offset is
  // moved by those 4 px.
  expect(leftEdge(0.29875)).toBe(0);
  // As in the smaller preview.
  expect(leftEdge(0.29875, 0.25)).toBe(0);
});

describe('camera blur', () => {
  function createCamera(change: Partial<ApplyCameraInput> = {}) {
    // No test expects a 9, so a value that was never written shows up.
    const motionBlurFilter = { velocity: { x: 9, y: 9 }, kernelSize: 0, offset: 9, enabled: true };
    const zoomBlurFilter = {
      center: { x: 0, y: 0 },
      strength: 9,
      innerRadius: 9,
      radius: 9,
      enabled: true,
    };
    const motionBlurState = createCameraMotionBlurState();
    const place = { scale: 0, x: 0, y: 0 };
    const cameraContainer = {
      scale: { set: (scale: number) => void Object.assign(place, { scale }) },
      position: { set: (x: number, y: number) => void Object.assign(place, { x, y }) },
    };
    let frameTimeMs = 0;
    // Each call is one frame, 1/60 s after the last. The change is spread last, so it wins over
    // the input given here.
    function move(camera: CameraTransform) {
      frameTimeMs += 1000 / 60;
      applyCameraTransform({
        cameraContainer,
        motionBlurFilter,
        zoomBlurFilter,
        motionBlurState,
        stageSize,
        baseMask,
        zoomScale: 2,
        focusX: 0.5,
        focusY: 0.5,
        isPlaying: true,
        motionBlurAmount: 0.35,
        frameTimeMs,
        transformOverride: camera,
        ...change,
      });
    }
    return { move, motionBlurFilter, zoomBlurFilter, place };
  }

  test('a pan blurs along its way, from its second frame on', () => {
    const { move, motionBlurFilter, zoomBlurFilter, place } = createCamera();
    move({ scale: 1.5, x: -100, y: 0 });
    expect(motionBlurFilter).toMatchObject({ velocity: { x: 0, y: 0 }, enabled: false });
    move({ scale: 1.5, x: -90, y: 0 });
    expect(place).toEqual({ scale: 1.5, x: -90, y: 0 });
    // 10 px of way × 0.35 × a gain of 4 = 14.
    expect(motionBlurFilter.velocity.x).toBeCloseTo(14);
    expect(motionBlurFilter.offset).toBeCloseTo(-0.4375);
    expect(motionBlurFilter.enabled).toBe(true);
    expect(zoomBlurFilter).toMatchObject({ strength: 0, enabled: false });
    move({ scale: 1.5, x: -90, y: 0 });
    expect(motionBlurFilter.enabled).toBe(false);
  });

  test('a zoom blurs away from the point that stands still', () => {
    const { move, motionBlurFilter, zoomBlurFilter } = createCamera();
    const still = { x: 500, y: 400 };
    // Chosen so that 500 × scale + x is 500 at every scale.
    const zoomAround = (scale: number) => ({
      scale,
      x: still.x * (1 - scale),
      y: still.y * (1 - scale),
    });
    move(zoomAround(1.5));
    move(zoomAround(1.52));
    // (1.52 / 1.5 − 1) × 0.35 × 4 = 0.0187. The picture's middle shifts by 9.2 px as well, but a
    // zoom gets no directional blur.
    expect(zoomBlurFilter.strength).toBeCloseTo(0.0187, 4);
    expect(zoomBlurFilter.center.x).toBeCloseTo(still.x);
    expect(zoomBlurFilter.center.y).toBeCloseTo(still.y);
    expect(motionBlurFilter.velocity).toEqual({ x: 0, y: 0 });
  });

  test.each<[string, Partial<ApplyCameraInput>]>([
    ['while paused', { isPlaying: false }],
    ['switched off', { motionBlurAmount: 0 }],
    ['on an empty stage', { stageSize: { width: 0, height: 0 } }],
  ])('there is none %s', (_name, change) => {
    const { move, motionBlurFilter, zoomBlurFilter } = createCamera(change);
    move({ scale: 1.5, x: -100, y: 0 });
    // With the default input, a jump this large would blur.
    move({ scale: 1.8, x: -400, y: 0 });
    expect(motionBlurFilter).toMatchObject({ velocity: { x: 0, y: 0 }, kernelSize: 5, offset: 0 });
    expect(zoomBlurFilter).toMatchObject({ strength: 0, innerRadius: 0, radius: -1 });
  });
});
