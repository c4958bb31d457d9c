/*
 * Checks that what lies over a clip goes away with footage that is cut off and comes back when a
 * clip shows that footage again. The tests drive the clip, annotation and zoom commands on real
 * stores and read the regions back from the timeline store. What was cut off is remembered in
 * source time between commands, so the order of the steps in a test matters. Blurs, texts, zooms
 * and sounds follow different rules, which is why many cases name a type.
 */
import { beforeEach, expect, test } from 'vitest';
import type { AnnotationType } from '../../project/types';
import { DEFAULT_EDITOR_PREFERENCES } from '../document/editorPreferences';
import { createEditorStores, type EditorStores } from '../document/editorStores';
import { createAnnotationCommands } from './annotationCommands';
import { createClipCommands } from './clipCommands';
import { createAnnotation, createAudioRegion } from './regionEdits';
import { createZoomCommands } from './zoomCommands';

/**
 * The stores and commands are made anew before each test, so nothing that one test cut off can
 * come back in another.
 */
let stores: EditorStores;
let clips: ReturnType<typeof createClipCommands>;
let annotations: ReturnType<typeof createAnnotationCommands>;

/** An annotation from 4 to 8 seconds, over a clip of 20 seconds. */
function openWith(type: AnnotationType) {
  const annotation = createAnnotation('annotation-1', { start: 4000, end: 8000 }, 1, 0);
  // The clip starts at 0 with speed 1, so timeline and source times are equal until a test moves a
  // clip.
  stores.timeline.setState({
    clipRegions: [{ id: 'clip-1', startMs: 0, endMs: 20_000, speed: 1 }],
    annotationRegions: [{ ...annotation, type }],
  });
}

beforeEach(() => {
  stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const toast = () => {};
  const notify = { success: toast, error: toast, info: toast, warning: toast };
  clips = createClipCommands(stores, { notify });
  annotations = createAnnotationCommands(stores);
});

/**
 * Trims the clip or pulls it out at its end, while its start stays at 0.
 */
const endClipAt = (end: number) => clips.handleClipSpanChange('clip-1', { start: 0, end });
/**
 * Sorted by start, because a piece that comes back by itself is appended to the list, wherever it
 * lies.
 */
const spans = () =>
  stores.timeline
    .getState()
    .annotationRegions.map(({ startMs, endMs }) => [startMs, endMs])
    .sort(([a = 0], [b = 0]) => a - b);

test('a cut that is moved through a blur uncovers nothing', () => {
  openWith('blur');
  clips.handleClipSplit(10_000);
  const [left, right] = stores.timeline.getState().clipRegions.map(({ id }) => id);
  clips.handleClipSpanChange(left!, { start: 0, end: 5000 });
  // This shows source 6000 to 8000 again, which was blurred. Between 5000 and 6000 there is a gap
  // without a clip, so both pieces join into one blur.
  clips.handleClipSpanChange(right!, { start: 6000, end: 20_000 });
  expect(spans()).toEqual([[4000, 8000]]);
});

test('a blur comes back over footage whose clip was deleted', () => {
  openWith('blur');
  clips.handleClipSplit(10_000);
  const [left, right] = stores.timeline.getState().clipRegions.map(({ id }) => id);
  clips.handleClipDelete(left!);
  // The right clip now starts with source 5000. The blur's first second, from 4000, remains hidden
  // and stays away.
  clips.handleClipSpanChange(right!, { start: 5000, end: 20_000 });
  expect(spans()).toEqual([[5000, 8000]]);
});

test('in several steps, what was cut off comes back as far as it went, and no farther', () => {
  openWith('blur');
  for (const end of [7000, 5000, 2000]) endClipAt(end);
  expect(spans()).toEqual([]);
  // At 8000 the blur is whole again. The step to 8100 checks that it isn't drawn on with the clip,
  // as a blur is where nothing is known about the footage: a kept millisecond beside the cut tells
  // that it ended there.
  const steps = [4500, 6000, 8000, 8100, 20_000].map((end) => {
    endClipAt(end);
    return spans();
  });
  expect(steps).toEqual([
    [[4000, 4500]],
    [[4000, 6000]],
    [[4000, 8000]],
    [[4000, 8000]],
    [[4000, 8000]],
  ]);
});

// Each case starts with 4000 to 5000 on the timeline and the rest kept. A text gets its rest back
// if its end at the cut stayed at 5000, as when it is begun earlier. A moved blur goes on hiding
// the old footage with a separate piece, which starts at 4999 because a millisecond beside the cut
// is kept with it.
test.each<[string, AnnotationType, () => void, number[][]]>([
  ['removed', 'blur', () => annotations.handleAnnotationDelete('annotation-1'), []],
  [
    'ended earlier',
    'text',
    () => annotations.handleAnnotationSpanChange('annotation-1', { start: 4000, end: 4800 }),
    [[4000, 4800]],
  ],
  [
    'begun earlier',
    'text',
    () => annotations.handleAnnotationSpanChange('annotation-1', { start: 3000, end: 5000 }),
    [[3000, 8000]],
  ],
  [
    'moved',
    'text',
    () => annotations.handleAnnotationSpanChange('annotation-1', { start: 1000, end: 2000 }),
    [[1000, 2000]],
  ],
  [
    'moved',
    'blur',
    () => annotations.handleAnnotationSpanChange('annotation-1', { start: 1000, end: 2000 }),
    [
      [1000, 2000],
      [4999, 8000],
    ],
  ],
])('after the user has %s a %s, of which a part was cut off', (_, type, change, expected) => {
  openWith(type);
  endClipAt(5000);
  change();
  endClipAt(20_000);
  expect(spans()).toEqual(expected);
});

test.each<AnnotationType>(['text', 'blur'])(
  'of a %s that a move has parted, what was cut off goes with the part beside it',
  (type) => {
    // Near and far are meant from the footage that was cut off, source 6500 to 8000. The part at
    // 20,000 ends right beside it, the part at 4000 doesn't.
    const removeAndPullOut = (removed: 'near' | 'far') => {
      openWith(type);
      clips.handleClipSplit(5500);
      clips.handleClipSplit(10_000);
      const [, cut] = stores.timeline.getState().clipRegions.map(({ id }) => id);
      clips.handleClipSpanChange(cut!, { start: 5500, end: 6500 });
      // Behind a clip that the annotation doesn't cover.
      clips.handleClipSpanChange(cut!, { start: 20_000, end: 21_000 });
      expect(spans()).toEqual([
        [4000, 5500],
        [20_000, 21_000],
      ]);
      const parts = stores.timeline.getState().annotationRegions;
      const { id } = parts.find(({ startMs }) => startMs === (removed === 'near' ? 20_000 : 4000))!;
      // Changes of text or look must not loosen the tie between a part and what was cut off beside
      // it, so they come before the removal.
      annotations.handleAnnotationContentChange(id, 'Typed anew');
      annotations.handleAnnotationBlurIntensityChange(id, 90);
      annotations.handleAnnotationDelete(id);
      // Pulls the clip out over source 6500 to 10,500. If the near part is still there, it grows
      // to source 8000, which lies at 20,000 + 2500 = 22,500.
      clips.handleClipSpanChange(cut!, { start: 20_000, end: 25_000 });
      return spans();
    };
    expect(removeAndPullOut('near')).toEqual([[4000, 5500]]);
    expect(removeAndPullOut('far')).toEqual([[20_000, 22_500]]);
  },
);

test('a blur hides footage once, also after two clips have shown it', () => {
  openWith('blur');
  clips.handleClipSplit(10_000);
  const [left, right] = stores.timeline.getState().clipRegions.map(({ id }) => id);
  // Same length at a new place: the clip is moved, not trimmed, which makes room to pull its start
  // back.
  clips.handleClipSpanChange(right!, { start: 20_000, end: 30_000 });
  // The right clip now shows source 0 to 20,000 from 10,000 on. Its copy of the footage at 4000 to
  // 8000 needs a blur of its own, at 14,000 to 18,000.
  clips.handleClipSpanChange(right!, { start: 10_000, end: 30_000 });
  expect(spans()).toEqual([
    [4000, 8000],
    [14_000, 18_000],
  ]);
  clips.handleClipDelete(left!);
  clips.handleClipSpanChange(right!, { start: 19_000, end: 30_000 });
  // Both blurs have been cut off by now and cover the same footage. From source 5000 on, one piece
  // has to come back, not two on top of each other.
  clips.handleClipSpanChange(right!, { start: 15_000, end: 30_000 });
  expect(spans()).toEqual([[15_000, 18_000]]);
});

test('zooms that look the same stay two, whatever is done to one of them or to the cut between them', () => {
  openWith('text');
  const zooms = createZoomCommands(stores);
  const zoomSpans = () =>
    stores.timeline.getState().zoomRegions.map(({ startMs, endMs }) => [startMs, endMs]);
  zooms.handleZoomAdded({ start: 2000, end: 5000 });
  // The two zooms touch at 5000, where parts of a single region would be joined.
  zooms.handleZoomAdded({ start: 5000, end: 8000 });
  endClipAt(5000);
  zooms.handleZoomSpanChange('zoom-1', { start: 2000, end: 4000 });
  endClipAt(20_000);
  expect(zoomSpans()).toEqual([
    [2000, 4000],
    [5000, 8000],
  ]);
  zooms.handleZoomSpanChange('zoom-1', { start: 2000, end: 5000 });
  clips.handleClipSplit(5000);
  const [, right] = stores.timeline.getState().clipRegions.map(({ id }) => id);
  clips.handleClipSpanChange(right!, { start: 10_000, end: 25_000 });
  // Moving the right clip away and back brings the zooms together again at 5000, and they must
  // still not merge.
  clips.handleClipSpanChange(right!, { start: 5000, end: 20_000 });
  expect(zoomSpans()).toEqual([
    [2000, 5000],
    [5000, 8000],
  ]);
});

test('what comes back looks like what was left of it', () => {
  openWith('blur');
  endClipAt(5000);
  annotations.handleAnnotationBlurIntensityChange('annotation-1', 70);
  // Cuts off the piece with the new intensity as well. It joins the piece kept since the first
  // cut, and both take the look that the region had last, so one blur with 70 returns.
  endClipAt(2000);
  endClipAt(20_000);
  expect(stores.timeline.getState().annotationRegions).toMatchObject([
    { startMs: 4000, endMs: 8000, blurIntensity: 70 },
  ]);
});

test('a sound comes back whole, on a free track', () => {
  openWith('text');
  const { setAudioRegions } = stores.timeline.getState();
  setAudioRegions([createAudioRegion('audio-1', { start: 9000, end: 9500 }, '/ding.mp3', 0)]);
  endClipAt(5000);
  const music = createAudioRegion('audio-2', { start: 0, end: 20_000 }, '/music.mp3', 0);
  setAudioRegions((sounds) => [...sounds, music]);
  // Just 200 of the sound's 500 ms would fit before 9200. It isn't parted, so it has to wait.
  endClipAt(9200);
  expect(stores.timeline.getState().audioRegions).toEqual([music]);
  // Now there is room for all of it, but the music has taken track 0 in the meantime, so it lands
  // on track 1.
  endClipAt(12_000);
  expect(stores.timeline.getState().audioRegions).toMatchObject([
    music,
    { id: 'audio-1', startMs: 9000, endMs: 9500, trackIndex: 1 },
  ]);
});
