import { expect, test } from 'vitest';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { deriveFilm, mapRegionsToFilm } from '../../mediaTiming/film';
import { type FilmMoment, listFilmFrames } from '../../mediaTiming/filmFrames';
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

function createMotion(): SceneMotion {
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
  const [zoomRegions = []] = mapRegionsToFilm(look.zoomRegions, deriveFilm({}));
  const config: ExportRendererConfig = {
    ...look,
    width: 1920,
    height: 1080,
    videoWidth: 1920,
    videoHeight: 1080,
    // The same footage in both passages.
    zoomRegions: [zoomRegions, zoomRegions],
    annotationRegions: [],
    cursorTelemetry,
    showShadow: false,
    webcamUrl: null,
    previewWidth: 1920,
    previewHeight: 1080,
  };
  return new SceneMotion(config, toSceneLayout(config, computeFrameLayout(config)));
}

/** The frames of a film of these stretches of the recording. */
function listMoments(frameRate: number, stretches: [startMs: number, endMs: number][], speed = 1) {
  let timelineMs = 0;
  const clipRegions = stretches.map(([sourceStartMs, endMs]) => {
    const startMs = timelineMs;
    timelineMs += (endMs - sourceStartMs) / speed;
    return { id: `${startMs}`, startMs, endMs: timelineMs, sourceStartMs, speed };
  });
  return [...listFilmFrames(deriveFilm({ clipRegions }), frameRate)];
}

/** The scene after the last of them. */
function play(moments: FilmMoment[]) {
  const motion = createMotion();
  return moments.map((moment) => structuredClone(motion.advance(moment))).at(-1)!;
}

test('camera and cursor take the same way at every frame rate and speed', () => {
  /** Up to the frame at 1.2 s. */
  const playTo = (frameRate: number, speed = 1) =>
    play(listMoments(frameRate, [[0, 1200 + (500 * speed) / frameRate]], speed));
  const expected = playTo(60);
  expect(expected.camera.scale).toBeGreaterThan(1.05);
  expect(expected.camera.scale).toBeLessThan(1.79);
  for (const { camera, cursor } of [playTo(30), playTo(15), playTo(30, 4)]) {
    expect(camera.scale).toBeCloseTo(expected.camera.scale, 6);
    expect(camera.x).toBeCloseTo(expected.camera.x, 4);
    expect(cursor!.cursor!.x).toBeCloseTo(expected.cursor!.cursor!.x, 4);
  }
});

test.each([
  ['forward', 0, 2000],
  ['back', 5500, 6000],
])('where the film jumps %s the scene is at once where it belongs', (_, startMs, endMs) => {
  const moments = listMoments(30, [
    [startMs, endMs],
    [5000, 5030],
  ]);
  const behind = play(moments);
  const fresh = play(moments.slice(-1));
  expect(behind.camera).toEqual(fresh.camera);
  expect(behind.camera.scale).toBeCloseTo(3.5);
  expect(behind.cursor!.cursor).toEqual(fresh.cursor!.cursor);
  expect(behind.cameraBlur.zoom.strength).toBe(0);
  expect(behind.cameraBlur.motion.velocity).toEqual({ x: 0, y: 0 });
});
