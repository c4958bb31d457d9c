import { expect, test } from 'vitest';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { mapRegionsToSource } from '../../mediaTiming/timeMapping';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import { computeFrameLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import type { ExportRendererConfig } from '../types';
import { SceneMotion } from './SceneMotion';

const cursorTelemetry = Array.from(
  { length: 600 },
  (_, index): CursorTelemetrySample => ({
    timeMs: 10 * index,
    cx: 0.5 + Math.sin(index / 30) / 3,
    cy: 0.4,
  }),
);

function createMotion(speed = 1): SceneMotion {
  const look = normalizeEditorState({
    zoomRegions: [
      {
        id: 'a',
        startMs: 1000,
        endMs: 2500,
        depth: 3,
        mode: 'manual',
        focus: { cx: 0.2, cy: 0.5 },
      },
      {
        id: 'b',
        startMs: 4000,
        endMs: 6000,
        depth: 5,
        mode: 'manual',
        focus: { cx: 0.8, cy: 0.5 },
      },
    ],
    connectZooms: false,
  });
  const config: ExportRendererConfig = {
    ...look,
    width: 1920,
    height: 1080,
    videoWidth: 1920,
    videoHeight: 1080,
    zoomRegions: mapRegionsToSource(look.zoomRegions, []),
    annotationRegions: [],
    speedRegions: speed === 1 ? [] : [{ id: 'speed', startMs: 0, endMs: 6000, speed }],
    cursorTelemetry,
    showShadow: false,
    webcamUrl: null,
    previewWidth: 1920,
    previewHeight: 1080,
  };
  return new SceneMotion(config, toSceneLayout(config, computeFrameLayout(config)));
}

/** The scene at `endMs`, after all the frames before it. */
function play(
  frameRate: number,
  endMs: number,
  { speed = 1, startMs = 0, motion = createMotion(speed) } = {},
) {
  const frameDurationMs = 1000 / frameRate;
  const stepMs = speed * frameDurationMs;
  let moved = motion.advance({ timeMs: startMs, cursorTimeMs: startMs, frameDurationMs });
  for (let timeMs = startMs + stepMs; timeMs < endMs + 0.01; timeMs += stepMs) {
    moved = motion.advance({ timeMs, cursorTimeMs: timeMs, frameDurationMs });
  }
  return moved;
}

test('camera and cursor take the same way at every frame rate and speed', () => {
  const endMs = 1200;
  const expected = play(60, endMs);
  expect(expected.camera.scale).toBeGreaterThan(1.05);
  expect(expected.camera.scale).toBeLessThan(1.79);
  for (const { camera, cursor } of [
    play(30, endMs),
    play(15, endMs),
    play(30, endMs, { speed: 4 }),
  ]) {
    expect(camera.scale).toBeCloseTo(expected.camera.scale, 6);
    expect(camera.x).toBeCloseTo(expected.camera.x, 4);
    expect(cursor!.cursor!.x).toBeCloseTo(expected.cursor!.cursor!.x, 4);
  }
});

test('behind a cut the scene is where it belongs, without a glide or a blur', () => {
  const motion = createMotion();
  play(30, 2000, { motion });
  const behind = play(30, 5000, { startMs: 5000, motion });
  const fresh = play(30, 5000, { startMs: 5000 });
  expect(behind.camera).toEqual(fresh.camera);
  expect(behind.camera.scale).toBeCloseTo(3.5);
  expect(behind.cursor!.cursor).toEqual(fresh.cursor!.cursor);
  expect(behind.cameraBlur.zoom.strength).toBe(0);
  expect(behind.cameraBlur.motion.velocity).toEqual({ x: 0, y: 0 });
});
