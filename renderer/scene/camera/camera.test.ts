import { describe, expect, test } from 'vitest';
import { DEFAULT_CROP_REGION } from '../../project/frameDefaults';
import type { ZoomRegion } from '../../project/types';
import {
  type ApplyCameraInput,
  applyCameraTransform,
  createCameraMotionBlurState,
} from './applyCameraTransform';
import { advanceCamera, type CameraFrame, type CameraRig, createCameraRig } from './cameraRig';
import { type CameraTransform, computeZoomTransform } from './cameraTransform';

const stageSize = { width: 1920, height: 1080 };
const baseMask = { x: 160, y: 90, width: 1600, height: 900 };

test('a zoom brings its focus to the middle of the stage', () => {
  const zoom = { stageSize, baseMask, zoomScale: 2, focusX: 0.5, focusY: 0.5 };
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
  expect(leftEdge(0.29875)).toBe(0);
  // As in the smaller preview.
  expect(leftEdge(0.29875, 0.25)).toBe(0);
});

describe('camera blur', () => {
  function createCamera(change: Partial<ApplyCameraInput> = {}) {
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
    const zoomAround = (scale: number) => ({
      scale,
      x: still.x * (1 - scale),
      y: still.y * (1 - scale),
    });
    move(zoomAround(1.5));
    move(zoomAround(1.52));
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
    move({ scale: 1.8, x: -400, y: 0 });
    expect(motionBlurFilter).toMatchObject({ velocity: { x: 0, y: 0 }, kernelSize: 5, offset: 0 });
    expect(zoomBlurFilter).toMatchObject({ strength: 0, innerRadius: 0, radius: -1 });
  });
});

describe('camera rig', () => {
  const region: ZoomRegion = {
    id: 'zoom-1',
    startMs: 1000,
    endMs: 5000,
    depth: 3,
    focus: { cx: 0.3, cy: 0.3 },
    placedIn: DEFAULT_CROP_REGION,
  };

  function advance(rig: CameraRig, timeMs: number, change: Partial<CameraFrame> = {}) {
    return advanceCamera(rig, {
      timeMs,
      elapsedMs: 1000 / 30,
      motion: 'glide',
      layout: { stageSize, maskRect: baseMask },
      zoomRegions: [region],
      cursorTelemetry: [],
      settings: { zoomInDurationMs: 200, zoomOutDurationMs: 200 },
      ...change,
    });
  }

  test('glides into a zoom, and leaves from the picture that a seek has shown', () => {
    const rig = createCameraRig();
    expect(advance(rig, 0)).toEqual({ scale: 1, x: 0, y: 0 });
    const gliding = advance(rig, 1500).scale;
    expect(gliding).toBeGreaterThan(1);
    expect(gliding).toBeLessThan(1.3);
    expect(advance(rig, 1500, { motion: 'hold' }).scale).toBe(gliding);
    expect(advance(rig, 3000, { motion: 'snap' }).scale).toBe(1.8);
    const leaving = advance(rig, 9000).scale;
    expect(leaving).toBeGreaterThan(1.5);
    expect(leaving).toBeLessThan(1.8);
  });

  test('shows after a seek the part of the video that playing up to it shows', () => {
    const cursorTelemetry = [
      { timeMs: 0, cx: 0.3, cy: 0.3 },
      { timeMs: 2500, cx: 0.3, cy: 0.3 },
      { timeMs: 3000, cx: 0.7, cy: 0.6 },
      { timeMs: 3500, cx: 0.6, cy: 0.6 },
    ];
    const played = createCameraRig();
    for (let timeMs = 0; timeMs <= 4000; timeMs += 1000 / 60) {
      advance(played, timeMs, { cursorTelemetry });
    }
    const sought = createCameraRig();
    for (const timeMs of [6000, 4000]) advance(sought, timeMs, { cursorTelemetry, motion: 'snap' });
    expect(played.animation.focusX).toBeGreaterThan(0.5);
    expect(sought.animation.focusX).toBeCloseTo(played.animation.focusX, 1);
    expect(sought.animation.focusY).toBeCloseTo(played.animation.focusY, 1);
  });

  test('follows the cursor as the crop shows it', () => {
    const rig = createCameraRig();
    const sourceCrop = { x: 0.5, y: 0, width: 0.5, height: 1 };
    const cropped = {
      layout: { stageSize, maskRect: { ...baseMask, sourceCrop } },
      cursorTelemetry: [{ timeMs: 0, cx: 0.8, cy: 0.5 }],
    };
    advance(rig, 2000, cropped);
    advance(rig, 2040, cropped);
    expect(rig.animation.focusX).toBeCloseTo(0.6);
  });
});
