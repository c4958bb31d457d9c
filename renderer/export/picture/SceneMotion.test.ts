/*
 * Drives the camera with made-up recordings and checks that an export and a preview see the same,
 * that clicked places stay inside a zoomed picture, and that a cut moves the cursor at once but
 * the camera gradually. Seeded random numbers steer the pointer, `cut` turns clips into a film,
 * and `createConfig` joins both with zooms into one config. The tests then step `SceneMotion`
 * through the frames in order, or ask a `CameraPath` for single moments, and compare numbers
 * within tolerances.
 */
import { describe, expect, test } from 'vitest';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { deriveFilm, type Film, mapRegionsToFilm } from '../../mediaTiming/film';
import { listFilmFrames } from '../../mediaTiming/filmFrames';
import { normalizeEditorState } from '../../project/normalizeEditorState';
import type { ZoomDepth } from '../../project/types';
import { CameraPath } from '../../scene/camera/CameraPath';
import { computeFrameLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import type { ExportRendererConfig } from '../types';
import { SceneMotion } from './SceneMotion';

/** The same numbers at every run. */
function createRandom(seed: number) {
  let state = seed;
  return () => {
    // The products outgrow the integers that a double holds exactly, but they are rounded alike
    // each time. The remainder stays below the divisor, so results lie from 0 up to but not
    // including 1: seed 1 gives 1103527590 / 2147483648, about 0.514.
    state = (state * 1103515245 + 12345) % 2147483648;
    return state / 2147483648;
  };
}

/** A pointer that goes from place to place and clicks there. */
function recordPointer(random: () => number, clicks: number): CursorTelemetrySample[] {
  const samples: CursorTelemetrySample[] = [];
  let [timeMs, cx, cy] = [0, random(), random()];
  // Shares `timeMs` with the loops below and leaves it at the first step not yet sampled, which
  // can lie past the end: `rest(1500)` samples 0 to 1485 and leaves 1518.
  const rest = (lengthMs: number) => {
    for (const endMs = timeMs + lengthMs; timeMs < endMs; timeMs += 33) {
      samples.push({ timeMs, cx, cy });
    }
  };
  rest(1500);
  for (let click = 0; click < clicks; click++) {
    const [startMs, lengthMs] = [timeMs, 300 + 700 * random()];
    const [fromX, fromY, wayX, wayY] = [cx, cy, random() - cx, random() - cy];
    for (; timeMs < startMs + lengthMs; timeMs += 33) {
      const part = (timeMs - startMs) / lengthMs;
      // Starts and ends slowly: a quarter of the time covers about 0.16 of the way, half of it
      // 0.5. The loop stops before `part` reaches 1, so the pointer rests and clicks just short of
      // its target.
      const eased = part * part * (3 - 2 * part);
      cx = fromX + wayX * eased;
      cy = fromY + wayY * eased;
      samples.push({ timeMs, cx, cy });
    }
    rest(80 + 300 * random());
    samples.push({ timeMs, cx, cy, interactionType: 'click' });
    // Keeps the next sample later than the click, so no two share a time.
    timeMs += 5;
    rest(300 + 3000 * random());
  }
  return samples;
}

interface Zoom {
  startMs: number;
  endMs: number;
  depth?: ZoomDepth;
}

function createConfig(film: Film, zooms: Zoom[], cursorTelemetry: CursorTelemetrySample[]) {
  const zoomRegions = zooms.map((zoom, index) => ({
    id: `${index}`,
    mode: 'auto',
    focus: { cx: 0.5, cy: 0.5 },
    ...zoom,
  }));
  const look = normalizeEditorState({ zoomRegions, padding: 8 });
  // The order matters: `look` comes first, so that the zooms mapped to the film replace its own.
  const config: ExportRendererConfig = {
    ...look,
    ...{ width: 1920, height: 1080, videoWidth: 1920, videoHeight: 1080 },
    film,
    zoomRegions: mapRegionsToFilm(look.zoomRegions, film, 5000),
    annotationRegions: [],
    autoCaptions: [],
    cursorTelemetry,
    showShadow: false,
    webcamUrl: null,
    previewWidth: 1920,
    previewHeight: 1080,
  };
  return config;
}

/**
 * Without a height the picture is 16:9, so a width of 800 gives 450. The config itself keeps its
 * size.
 */
const layoutOf = (
  config: ExportRendererConfig,
  width = config.width,
  height = (width * 9) / 16,
) => {
  const input = { ...config, width, height };
  return toSceneLayout(input, computeFrameLayout(input));
};

/** Clips of the recording in the order in which they play. */
function cut(...clips: [sourceStartMs: number, endMs: number, speed: number][]): Film {
  let timelineMs = 0;
  const clipRegions = clips.map(([sourceStartMs, endMs, speed]) => {
    const startMs = timelineMs;
    // `endMs` of a clip counts in the recording, that of a region on the timeline. The range 6000
    // to 14,000 at speed 4 takes 2000 ms there; after a clip of 4000 it runs from 4000 to 6000.
    timelineMs += (endMs - sourceStartMs) / speed;
    return { id: `${startMs}`, startMs, endMs: timelineMs, sourceStartMs, speed };
  });
  return deriveFilm({ clipRegions }, 60_000);
}

describe.each<ZoomDepth>([3, 5])('a zoom of depth %d that follows the pointer', (depth) => {
  test.each([
    ['a whole recording', cut([0, 20_000, 1]), 60],
    ['a slower frame rate', cut([0, 20_000, 1]), 24],
    ['cuts and speeds', cut([0, 4000, 1], [6000, 14_000, 4], [14_500, 20_000, 0.5]), 30],
    ['clips in another order', cut([9000, 15_000, 1], [2000, 9000, 1.5]), 30],
  ])('shows the same in the preview as in a film of %s', (_name, film, frameRate) => {
    for (let seed = 1; seed <= 3; seed++) {
      const random = createRandom(seed);
      const zooms = [
        { startMs: 1000 * random(), endMs: 4000, depth },
        { startMs: 5000, endMs: 9000, depth },
      ];
      const config = createConfig(film, zooms, recordPointer(random, 10));
      const motion = new SceneMotion(config, layoutOf(config));
      const openPreview = () =>
        new CameraPath({ ...config, layout: layoutOf(config, 800), settings: config });
      // This path is kept for the whole film but asked at about half of the frames, while
      // `expectSame(openPreview())` asks a new one at a random moment. Both must agree with the
      // motion that went through each frame, so the camera can't depend on which moments were
      // asked for before.
      const played = openPreview();
      let zoomed = 0;
      for (const frame of listFilmFrames(film, frameRate)) {
        const { scale, x, y } = motion.advance(frame).camera;
        if (scale > 1.2) zoomed++;
        const expectSame = (camera: typeof played) => {
          const seen = camera.at(frame.passage, frame.sourceMs);
          expect(seen.scale).toBeCloseTo(scale, 2);
          // Pixels of the preview.
          expect(Math.abs(seen.x - (x * 800) / 1920)).toBeLessThan(0.5);
          expect(Math.abs(seen.y - (y * 800) / 1920)).toBeLessThan(0.5);
        };
        if (random() < 0.5) expectSame(played);
        if (random() < 0.05) expectSame(openPreview());
      }
      // More than a second of zoomed frames is required; a camera that never zooms would pass the
      // comparisons for nothing.
      expect(zoomed).toBeGreaterThan(frameRate);
    }
  });

  test.each([
    [1920, 1080],
    [1080, 1920],
  ])('has the clicked place in a picture of %d × %d when it is clicked', (width, height) => {
    for (let seed = 1; seed <= 10; seed++) {
      const samples = recordPointer(createRandom(seed), 12);
      const clicks = samples.filter(({ interactionType }) => interactionType === 'click');
      const film = cut([0, samples.at(-1)!.timeMs, 1]);
      // The film is one clip from 0 at speed 1, so times of clicks serve as timeline times too.
      // Clicks can be less than 1000 ms apart, so neighbouring zooms may overlap.
      const zooms = clicks.map(({ timeMs }) => ({
        startMs: timeMs - 500,
        endMs: timeMs + 500,
        depth,
      }));
      const config = createConfig(film, zooms, samples);
      const layout = layoutOf(config, width, height);
      const { maskRect, stageSize } = layout;
      const path = new CameraPath({ ...config, layout, settings: config });
      for (const { timeMs, cx, cy } of clicks) {
        const { scale, x, y } = path.at(0, timeMs);
        expect(scale).toBeGreaterThan(1.2);
        // From a share of the recording to its place on the stage, then scaled and moved by the
        // camera. Divided by the stage size, 0 and 1 are the edges, which is why the distance from
        // 0.5 may be 0.5 at most.
        const seenX = x + (maskRect.x + cx * maskRect.width) * scale;
        const seenY = y + (maskRect.y + cy * maskRect.height) * scale;
        expect(Math.abs(seenX / stageSize.width - 0.5)).toBeLessThanOrEqual(0.5);
        expect(Math.abs(seenY / stageSize.height - 0.5)).toBeLessThanOrEqual(0.5);
      }
    }
  });
});

test('within a zoom, the camera glides over a cut, and the cursor is at once where it belongs', () => {
  const film = cut([0, 4000, 1], [20_000, 24_000, 1]);
  // The pointer jumps at 10,001 ms, within the part that is cut out: the first clip has it at 0.2,
  // the second at 0.8.
  const samples = [
    { timeMs: 0, cx: 0.2, cy: 0.5 },
    { timeMs: 10_000, cx: 0.2, cy: 0.5 },
    { timeMs: 10_001, cx: 0.8, cy: 0.5 },
  ];
  // The zoom runs from 1000 to 6000 on the timeline, across the joint at 4000.
  const config = createConfig(film, [{ startMs: 1000, endMs: 6000, depth: 4 }], samples);
  const motion = new SceneMotion(config, layoutOf(config));
  let before = { scale: 1, x: 0 };
  let jumps = 0;
  for (const frame of listFilmFrames(film, 60)) {
    const { camera, cursor } = motion.advance(frame);
    expect(Math.abs(camera.scale - before.scale)).toBeLessThan(0.1);
    expect(Math.abs(camera.x - before.x)).toBeLessThan(200);
    before = camera;
    if (frame.index > 0 && frame.isJoint) {
      jumps++;
      expect(camera.scale).toBeGreaterThan(2);
      expect(cursor!.cursor!.x).toBeGreaterThan(1300);
    }
  }
  // Proves that the checks at the joint have run, and just once.
  expect(jumps).toBe(1);
  expect(before.scale).toBe(1);
});
