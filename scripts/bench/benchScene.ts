/**
 * How long the preview takes to compute what a frame holds (camera, cursor, captions), without
 * drawing it: on a recording of 2 hours with 108,000 cursor samples and 200 zooms, and on one twelve
 * times as short with the same density.
 */

import type { CursorTelemetrySample } from '../../bridge/records/recording';
import { deriveFilm } from '../../renderer/mediaTiming/film';
import { DEFAULT_CROP_REGION } from '../../renderer/project/frameDefaults';
import { normalizeEditorState } from '../../renderer/project/normalizeEditorState';
import type { CaptionCue, ZoomRegion } from '../../renderer/project/types';
import { CameraPath } from '../../renderer/scene/camera/CameraPath';
import { layoutCaptions } from '../../renderer/scene/captions/layoutCaptions';
import { CursorMotion } from '../../renderer/scene/cursor/cursorMotion';
import { cursorOverlayConfigFrom } from '../../renderer/scene/cursor/cursorOverlayConfig';
import { computeFrameLayout, toSceneLayout } from '../../renderer/scene/frame/frameLayout';

/**
 * The most that a frame of the long recording may take on average. At 60 fps the whole frame has
 * 16.7 ms, drawing included.
 */
const LIMIT_MS = 1;
const FRAMES = 20_000;
const FRAME_MS = 1000 / 60;

/**
 * Array.from drops the fraction of a length: 10 minutes hold 600,000 / 36,000 = 16.7 zooms, which
 * makes 16.
 */
const list = <Item>(length: number, create: (index: number) => Item): Item[] =>
  Array.from({ length }, (_, index) => create(index));

function createRecording(minutes: number) {
  const durationMs = minutes * 60_000;
  // Fifteen samples a second, so that 120 minutes hold 7,200,000 / 66.7 = 108,000.
  const sampleMs = 200 / 3;
  const zoomMs = 36_000;
  const cueMs = 5760;
  // The pointer wanders between about 0.17 and 0.83 of the picture on both axes. It clicks at
  // every hundredth sample, about every 6.7 seconds, and changes its shape for 50 samples out of
  // 500.
  const cursorTelemetry = list(
    durationMs / sampleMs,
    (index): CursorTelemetrySample => ({
      timeMs: index * sampleMs,
      cx: 0.5 + Math.sin(index / 40) / 3,
      cy: 0.5 + Math.cos(index / 60) / 3,
      cursorType: index % 500 < 50 ? 'pointer' : 'arrow',
      interactionType: index % 100 === 0 ? 'click' : 'move',
    }),
  );
  // Each zoom lasts from second 2 to second 20 of its 36 seconds, so half of the time is zoomed
  // and the camera has to move in and out again and again.
  const zoomRegions = list(
    durationMs / zoomMs,
    (index): ZoomRegion => ({
      id: `zoom-${index + 1}`,
      startMs: index * zoomMs + 2000,
      endMs: index * zoomMs + 20_000,
      depth: 3,
      focus: { cx: 0.4, cy: 0.6 },
      placedIn: DEFAULT_CROP_REGION,
    }),
  );
  // Each caption ends where the next begins, so there is no gap between them in which the layout
  // would have nothing to do.
  const cues = list(
    durationMs / cueMs,
    (index): CaptionCue => ({
      id: `caption-${index}`,
      startMs: index * cueMs,
      endMs: (index + 1) * cueMs,
      text: 'Eight words are spoken in every single line',
    }),
  );
  return { durationMs, cursorTelemetry, zoomRegions, cues };
}

/** Milliseconds a frame, and what the first frame takes, which prepares the rest. */
function measure(minutes: number) {
  const { durationMs, cursorTelemetry, zoomRegions, cues } = createRecording(minutes);
  const look = normalizeEditorState({ cursorClickEffect: 'echo', padding: 20 });
  const cropRegion = { x: 0.1, y: 0, width: 0.9, height: 1 };
  const room = { width: 1280, height: 720, videoWidth: 1920, videoHeight: 1080 };
  const input = { ...room, padding: look.padding, cropRegion };
  const layout = toSceneLayout(input, computeFrameLayout(input));
  const film = deriveFilm({}, durationMs);
  const scene = { film, zoomRegions: [zoomRegions], cursorTelemetry, layout, settings: look };
  const camera = new CameraPath(scene);
  const cursor = new CursorMotion(cursorOverlayConfigFrom(look));
  const settings = look.autoCaptionSettings;
  // Takes the place of a canvas, so that no text is really measured. The 43 characters of a
  // caption come to 473 pixels, which fit into the 700 allowed.
  const measureText = (text: string) => 11 * text.length;

  // The camera and the cursor are objects that live through all frames of a measurement, while the
  // captions are laid out from the whole list of cues at each call.
  function computeFrame(timeMs: number): void {
    camera.at(0, timeMs);
    cursor.advance(cursorTelemetry, timeMs, layout.maskRect, true);
    layoutCaptions({ cues, timeMs, settings, maxWidthPx: 700, measureText });
  }

  const started = performance.now();
  // Timed apart from the laps, and run before them, so that one-time preparation doesn't end up in
  // their average.
  computeFrame(0);
  const firstMs = performance.now() - started;
  // Lap 0 begins one minute before the end and lap 4 five minutes before it, so a recording needs
  // at least five minutes.
  const laps = list(5, (lap) => {
    // Near the end, where a search from the start would take longest.
    const fromMs = durationMs - (lap + 1) * 60_000;
    const lapStarted = performance.now();
    for (let frame = 0; frame < FRAMES; frame++) {
      // The time starts over after 60,000 ms, or 3,600 frames, so a lap of 20,000 frames passes
      // through its minute about five and a half times.
      computeFrame(fromMs + ((frame * FRAME_MS) % 60_000));
    }
    return (performance.now() - lapStarted) / FRAMES;
  });
  // The fastest lap is the one that other work of the machine disturbed least.
  return { frameMs: Math.min(...laps), firstMs };
}

// The result is dropped: this run lets the engine compile the code first, which would otherwise
// count against the short recording.
measure(10);
const short = measure(10);
const long = measure(120);
const report = (name: string, { frameMs, firstMs }: typeof long) =>
  console.log(`${name}: ${frameMs.toFixed(4)} ms a frame, the first ${firstMs.toFixed(1)} ms`);
report('10 minutes', short);
report(' 2 hours  ', long);
// Only the exit code is set, so the process still ends by itself after its output is written.
if (long.frameMs > LIMIT_MS) {
  console.error(`A frame should take less than ${LIMIT_MS} ms.`);
  process.exitCode = 1;
}
