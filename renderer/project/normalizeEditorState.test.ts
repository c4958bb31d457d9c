/*
 * Feeds damaged, partial and older stored states to `normalizeEditorState` and compares what comes
 * out. The cases go through the public entry point, so they cover the field readers together with
 * the region, padding, webcam and motion rules behind them. Where only a few fields matter,
 * `toMatchObject` leaves the rest of the state unchecked; `toEqual` compares the whole value.
 */
import { describe, expect, test } from 'vitest';
import { MOTION_PRESETS, pickMotionValues } from './motionPresets';
import { DEFAULT_EDITOR_STATE, normalizeEditorState } from './normalizeEditorState';

/**
 * Picking leaves out the preset's `id` and `zoomSmoothness`, so the expectations built from these
 * two ask only for the six motion values.
 */
const smooth = pickMotionValues(MOTION_PRESETS.find((preset) => preset.id === 'smooth')!);
const focused = pickMotionValues(MOTION_PRESETS.find((preset) => preset.id === 'focused')!);

test('anything that is no editor state gives the defaults', () => {
  // The last value is a record whose fields have the wrong type, so it gets past the outer check
  // and tests the fallback of single fields.
  for (const value of [undefined, null, 7, 'text', [], { zoomRegions: 'none', webcam: 3 }]) {
    expect(normalizeEditorState(value)).toEqual(DEFAULT_EDITOR_STATE);
  }
  expect(DEFAULT_EDITOR_STATE).toMatchObject({
    wallpaper: '/wallpapers/tahoe-light.jpg',
    aspectRatio: '16:9',
    clipRegions: [],
    webcam: { enabled: false, positionPreset: 'bottom-right', width: 40 },
    ...focused,
  });
});

test('a normalised state stays as it is, so that opening and saving changes nothing', () => {
  // The input needs repair on purpose: the zoom from 10.4 to 5 becomes 5 to 6, and the webcam has
  // only old fields. A second pass must find nothing left to change.
  const state = normalizeEditorState({
    ...smooth,
    zoomRegions: [{ id: 'zoom-1', startMs: 10.4, endMs: 5, mode: 'auto' }],
    clipRegions: [{ id: 'clip-1', sourceStartMs: 12.6 }],
    annotationRegions: [{ id: 'annotation-1', figureData: { color: 'red' } }],
    autoCaptions: [{ id: 'caption-1', text: ' a b ', words: [{ text: 'a' }, { text: ' b' }] }],
    webcam: { corner: 'top-left', cornerRadius: 108 },
    padding: { top: 120, linked: false },
  });
  // The trip through JSON imitates a saved file. It drops fields that are undefined, which
  // `toEqual` treats like missing ones.
  expect(normalizeEditorState(JSON.parse(JSON.stringify(state)))).toEqual(state);
});

describe('regions', () => {
  // The earlier of the two rounded times is the start, so 5000 to 3000 gives 3000, and the end is
  // raised to 3001. Without times a span runs from 0 to 1000; the text '5' counts as no time.
  test('spans become whole milliseconds of at least one, starting at or after 0', () => {
    const spans = [
      { startMs: 5000, endMs: 3000 },
      {},
      { startMs: -20, endMs: 10.6 },
      { startMs: '5', endMs: 40 },
    ];
    const { trimRegions } = normalizeEditorState({
      trimRegions: spans.map((span, index) => ({ id: `${index}`, ...span })),
    });
    expect(trimRegions.map(({ startMs, endMs }) => [startMs, endMs])).toEqual([
      [3000, 3001],
      [0, 1000],
      [0, 11],
      [0, 40],
    ]);
  });

  // Only a text `id` identifies an entry. Dropping happens before the index is taken, so
  // annotation 'a' gets `zIndex` 1 although it is second in the list. A focus of 3 is moved to the
  // limit 1, while depth 2.5 and speed 1 are not in their lists and give way to the fallbacks.
  test('entries that cannot be identified are dropped, unknown values replaced', () => {
    const state = normalizeEditorState({
      zoomRegions: [{ id: 4 }, null, { id: 'z', depth: 2.5, focus: { cx: 3 }, mode: 'fast' }],
      speedRegions: [{ id: 's', speed: 1 }],
      annotationRegions: [{ startMs: 0 }, { id: 'a', style: { color: 'red' }, trackIndex: -2 }],
    });
    expect(state.zoomRegions).toEqual([
      {
        id: 'z',
        startMs: 0,
        endMs: 1000,
        depth: 3,
        focus: { cx: 1, cy: 0.5 },
        placedIn: { x: 0, y: 0, width: 1, height: 1 },
      },
    ]);
    expect(state.speedRegions[0]?.speed).toBe(1.5);
    expect(state.annotationRegions).toHaveLength(1);
    expect(state.annotationRegions[0]).toMatchObject({
      type: 'text',
      zIndex: 1,
      trackIndex: 0,
      style: { color: 'red', fontSize: 32 },
    });
  });

  // In the cue from 100 to 200 a word may start at 199 at the latest, so 500 to 900 becomes 199 to
  // 200. Words are kept only if, joined without spaces, they equal the text: 'ba' is not 'ab', so
  // that cue keeps its text alone.
  test('caption words stay inside their cue, and a cue without text goes', () => {
    const { autoCaptions } = normalizeEditorState({
      autoCaptions: [
        { id: 'empty', text: '  ' },
        {
          id: 'cue',
          startMs: 100,
          endMs: 200,
          text: ' hello ',
          words: [{ text: 'hello', startMs: 500, endMs: 900, leadingSpace: 1 }, { text: ' ' }],
        },
        { id: 'blank words', text: 'x', words: [{ text: '' }] },
        { id: 'other words', text: 'a b', words: [{ text: 'b' }, { text: 'a' }] },
      ],
    });
    expect(autoCaptions).toEqual([
      {
        id: 'cue',
        startMs: 100,
        endMs: 200,
        text: 'hello',
        words: [{ text: 'hello', startMs: 199, endMs: 200, leadingSpace: true }],
      },
      { id: 'blank words', startMs: 0, endMs: 1000, text: 'x' },
      { id: 'other words', startMs: 0, endMs: 1000, text: 'a b' },
    ]);
  });
});

test('motion comes in presets: one changed value brings the default preset back', () => {
  expect(normalizeEditorState(smooth)).toMatchObject(smooth);
  // A smoothing of 1 is within its range, yet no preset has it, so all six values change, not just
  // this one.
  expect(normalizeEditorState({ ...smooth, cursorSmoothing: 1 })).toMatchObject(focused);
});

test('what has a slider of its own keeps its value beside every motion preset', () => {
  const chosen = { cursorSize: 4, cursorClickBounce: 0, cursorClickBounceDuration: 120 };
  expect(normalizeEditorState({ ...smooth, ...chosen })).toMatchObject({ ...smooth, ...chosen });
});

test('a long zoom overlap survives although the stored duration does not', () => {
  // 1000 belongs to no preset and falls back to 200. The overlap is not a motion value and isn't
  // cut to the new duration.
  const state = normalizeEditorState({ zoomInOverlapMs: 800, zoomInDurationMs: 1000 });
  expect(state).toMatchObject({ zoomInOverlapMs: 800, zoomInDurationMs: 200 });
});

test.each([
  [30, { top: 30, bottom: 30, left: 30, right: 30, linked: true }],
  [
    { top: 300, left: 300, linked: false },
    { top: 250, bottom: 20, left: 100, right: 20 },
  ],
  [
    { top: 300, left: 3 },
    { top: 100, bottom: 100, left: 100, right: 100, linked: true },
  ],
])('padding %j', (padding, expected) => {
  // In the second case each side has its own limit, 250 for top and 100 for left. In the third
  // `linked` is missing and counts as true, so top, limited to 100, sets all sides and left is
  // ignored.
  expect(normalizeEditorState({ padding }).padding).toMatchObject(expected);
});

test('fields of older projects are understood', () => {
  const state = normalizeEditorState({
    showBlur: true,
    backgroundBlur: '8',
    cursorStyle: 'mono',
    cursorClickEffect: 'burst',
    webcam: { corner: 'top-left', cornerRadius: 0, zoomScaleEffect: 0, size: 30 },
  });
  expect(state).toMatchObject({
    backgroundBlur: 2,
    cursorStyle: 'tahoe-inverted',
    cursorClickEffect: 'echo',
    webcam: {
      corner: 'top-left',
      positionPreset: 'top-left',
      roundness: 0,
      reactToZoom: false,
      width: 30,
    },
  });
});
