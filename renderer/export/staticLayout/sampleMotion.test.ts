/*
 * Runs `sampleMotion` on one second of film that shows the recording from 1000 to 3000 ms, and
 * checks that positions, click and zoom land on the film's frames and not on the recording's
 * clock.
 */
import { expect, test } from 'vitest';
import { deriveFilm, mapRegionsToFilm } from '../../mediaTiming/film';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import { computeFrameLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import type { ExportRendererConfig } from '../types';
import { sampleMotion } from './sampleMotion';

test('cursor and camera are sampled where the film is in the recording', () => {
  const look = normalizeEditorState({
    ...{ padding: 20, cursorSway: 0 },
    zoomRegions: [
      { id: 'z', startMs: 0, endMs: 1000, depth: 3, mode: 'manual', focus: { cx: 0.5, cy: 0.5 } },
    ],
  });
  // The first second is cut out, and the rest plays at double speed.
  const film = deriveFilm(
    { clipRegions: [{ id: 'c', startMs: 0, endMs: 1000, sourceStartMs: 1000, speed: 2 }] },
    3000,
  );
  const config: ExportRendererConfig = {
    ...look,
    ...{ width: 1920, height: 1080, videoWidth: 1920, videoHeight: 1080 },
    ...{ previewWidth: 1920, previewHeight: 1080, showShadow: false, webcamUrl: null },
    film,
    zoomRegions: mapRegionsToFilm(look.zoomRegions, film),
    annotationRegions: [],
    autoCaptions: [],
    cursorTelemetry: [
      { timeMs: 1000, cx: 0.2, cy: 0.5 },
      { timeMs: 2000, cx: 0.4, cy: 0.5, interactionType: 'click' },
      { timeMs: 3000, cx: 0.6, cy: 0.5 },
    ],
  };
  const layout = toSceneLayout(config, computeFrameLayout(config));
  const { samples, zoom } = sampleMotion(config, layout, film, 30);
  // The clip lasts 1000 ms, which makes 30 frames at 30 per second, with one cursor and one camera
  // sample each.
  expect([samples.length, zoom.length]).toEqual([30, 30]);
  expect(samples[0]).toMatchObject({ timeMs: 0, bounceScale: 1, visible: true });
  expect(samples[0]!.cx).toBeCloseTo(0.2);
  // Frame 15 is at 500 ms of film, which at double speed is 1000 + 2 × 500 = 2000 ms of the
  // recording, where `cx` is 0.4.
  expect(samples[15]!.cx).toBeCloseTo(0.4, 1);
  // Two frames later, about 133 ms of recording after the click, the cursor is still shrunk.
  expect(samples[17]!.bounceScale).toBeLessThan(1);
  expect(Math.max(...zoom.map(({ scale }) => scale))).toBeGreaterThan(1.2);
});
