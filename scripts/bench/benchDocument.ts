/**
 * How long the editor's work on a large edit takes: 2 hours with 1,000 clips, 10,000 caption words
 * and 108,000 cursor samples. Whatever happens on an edit should fit into one frame.
 */
import type { CursorTelemetrySample } from '../../bridge/records/recording';
import { DEFAULT_EDITOR_PREFERENCES } from '../../renderer/EditorWindow/document/editorPreferences';
import { createEditorStores } from '../../renderer/EditorWindow/document/editorStores';
import { createProjectController } from '../../renderer/EditorWindow/document/lifecycle/projectController';
import { isProjectSnapshotDirty } from '../../renderer/EditorWindow/document/projectSnapshot';
import { keepClipsSetUp } from '../../renderer/EditorWindow/editing/clipSetup';
import { prepareCursorTelemetry } from '../../renderer/EditorWindow/editing/cursorInteractions';
import { createEditingController } from '../../renderer/EditorWindow/editing/editingController';
import { normalizeEditorState } from '../../renderer/project/normalizeEditorState';

/**
 * Only adds a remark to the printed line; a slow median does not fail the run.
 */
const FRAME_MS = 16;
const SECONDS = 2 * 60 * 60;
const CLIPS = 1000;
const WORDS = 10_000;
/**
 * Has to divide WORDS evenly, as it does with 1,250 cues. A fraction would be cut off by `list`,
 * and words would be missing.
 */
const WORDS_A_CUE = 8;
/**
 * Over 7,200 seconds this makes 15 samples a second.
 */
const SAMPLES = 108_000;

const list = <Item>(length: number, create: (index: number) => Item): Item[] =>
  Array.from({ length }, (_, index) => create(index));

/**
 * Clips and captions each lie end to end over the whole length, and every clip has one zoom from
 * 500 to 3,000 ms after its start.
 */
function createLargeEdit() {
  // 7,200,000 ms / 1,000 = 7,200 ms a clip. The cuts below count in this length.
  const clipMs = (SECONDS * 1000) / CLIPS;
  // 7,200,000 × 8 / 10,000 = 5,760 ms a cue, which leaves 720 ms for each word.
  const cueMs = (SECONDS * 1000 * WORDS_A_CUE) / WORDS;
  return {
    clipRegions: list(CLIPS, (i) => ({
      id: `clip-${i + 1}`,
      startMs: i * clipMs,
      endMs: (i + 1) * clipMs,
      speed: 1,
    })),
    zoomRegions: list(CLIPS, (i) => ({
      id: `zoom-${i + 1}`,
      startMs: i * clipMs + 500,
      endMs: i * clipMs + 3000,
    })),
    autoCaptions: list(WORDS / WORDS_A_CUE, (cue) => ({
      id: `caption-${cue}`,
      startMs: cue * cueMs,
      endMs: (cue + 1) * cueMs,
      text: list(WORDS_A_CUE, (word) => `word${word}`).join(' '),
      words: list(WORDS_A_CUE, (word) => ({
        text: `word${word}`,
        startMs: cue * cueMs + (word * cueMs) / WORDS_A_CUE,
        endMs: cue * cueMs + ((word + 1) * cueMs) / WORDS_A_CUE,
        leadingSpace: word > 0,
      })),
    })),
  };
}

/**
 * Computed without chance, so every run measures the same path. Both coordinates stay within a
 * third of the middle, and every hundredth sample is a click, 1,080 in all.
 */
function createTelemetry(): CursorTelemetrySample[] {
  return list(SAMPLES, (i) => ({
    timeMs: (i * SECONDS * 1000) / SAMPLES,
    cx: 0.5 + Math.sin(i / 40) / 3,
    cy: 0.5 + Math.cos(i / 60) / 3,
    ...(i % 100 === 0 ? { interactionType: 'click' } : {}),
  }));
}

/** The middle of many runs, and the slowest of them, which includes the first ones. */
function measure(name: string, run: () => void, runs = 31): void {
  // `run` has to be synchronous, because a promise would be timed only up to its creation. It is
  // called 31 times by default, so whatever it changes adds up.
  const times = list(runs, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  }).sort((a, b) => a - b);
  // The times are sorted by now, so with 31 runs index 15 is the exact middle. An even number
  // would give the upper of the two middle ones.
  const median = times[Math.floor(runs / 2)] ?? 0;
  const slowest = times.at(-1) ?? 0;
  const verdict = median < FRAME_MS ? '' : `  over ${FRAME_MS} ms`;
  console.log(
    `${name.padEnd(44)}${median.toFixed(2).padStart(8)} ms   slowest ${slowest.toFixed(2).padStart(7)} ms${verdict}`,
  );
}

/**
 * The way through JSON leaves the plain data that a project read from a file consists of.
 */
const stored = JSON.stringify(createLargeEdit());
const parsed = JSON.parse(stored);
measure('Normalising a loaded project', () => normalizeEditorState(parsed));

const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
/**
 * Swallows every message, so that the commands can run without a window.
 */
const ignore = () => {};
const notify = { success: ignore, error: ignore, info: ignore, warning: ignore };
const project = createProjectController({
  stores,
  notify,
  captureThumbnail: async () => null,
});
const editing = createEditingController({ stores, projectController: project, notify });
// Awaited before the next measurements, since they all work on the loaded project.
await project.lifecycle.applyLoadedProject(
  { version: 2, videoPath: '/large.mp4', editor: parsed },
  '/large.quillary',
);
stores.ui.setState({ duration: SECONDS });
stores.timeline.setState({ cursorTelemetry: createTelemetry() });
keepClipsSetUp(stores, project.makeOwnChange);

/**
 * Shared by the next two measurements; the second goes on from where the first has left it.
 */
let cutMs = 0;
measure('One command with its undo entry', () => {
  // Moves on by three clips, so that each run cuts a clip no earlier run has touched. The first
  // cut falls at 21,600 + 3,600 = 25,200 ms, the middle of the fourth clip, and 31 runs end far
  // before the last one.
  cutMs += 7200 * 3;
  editing.clipCommands.handleClipSplit(cutMs + 3600);
  project.history.recordNow();
});
measure('Unsaved check after an edit', () => {
  // `start` is read before the increment and `end` after it, so the span moves by 1 ms a run and
  // no call repeats the one before. Reading the unsaved state below belongs to the measured time.
  editing.zoomCommands.handleZoomSpanChange('zoom-500', { start: cutMs, end: ++cutMs + 1000 });
  if (!project.status.hasUnsavedChanges) throw new Error('The edit went unnoticed');
});

console.log('\nAlso:');
const snapshot = project.status.currentProjectSnapshot;
/**
 * Equal in content but with no object in common, so a comparison cannot take a shortcut through
 * identical references.
 */
const copy = structuredClone(snapshot);
measure('Unsaved check against a copy that shares nothing', () =>
  isProjectSnapshotDirty(snapshot, copy),
);
measure('The film, and captions and zooms on the other clock', () => {
  // A new array with the same clips: only its identity changes, which is enough to outdate a
  // result remembered for the old array.
  stores.timeline.getState().setClipRegions((clips) => [...clips]);
  const { effectiveCaptionRegions, effectiveZoomRegions } = editing.projection;
  if (effectiveCaptionRegions.length + effectiveZoomRegions.flat().length === 0)
    throw new Error('Nothing was mapped');
});
/**
 * Built outside the measurement, so that only the preparation is timed.
 */
const telemetry = createTelemetry();
measure('Preparing the cursor samples, once a recording', () =>
  prepareCursorTelemetry(telemetry, SECONDS * 1000),
);
