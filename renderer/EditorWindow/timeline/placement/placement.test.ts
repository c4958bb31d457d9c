import { describe, expect, test } from 'vitest';
import { normalizeEditorState } from '../../../project/normalizeEditorState';
import { createTimelineItemsReader, type TimelineItem } from '../items/timelineItems';
import { findAnnotationSpan, findCaptionSpan, findZoomSpan } from './addBlock';
import { resolveResizeSpan } from './resizeBlock';
import { listTargetRowIds, type PlacementRoom, resolveDragSpan } from './resolveDragSpan';
import { clampItemSpan, clampRegionSpan } from './spans';

type Spans = readonly (readonly [start: number, end: number])[];

/** Blocks are named after their kind and place: "clip-0" is the first clip. */
function createRoom(
  totalMs: number,
  { clips = [], zooms = [], captions = [], sounds = [] }: Record<string, Spans> = {},
): PlacementRoom {
  const place = (kind: string, spans: Spans) =>
    spans.map(([startMs, endMs], index) => ({ id: `${kind}-${index}`, startMs, endMs }));
  const edit = normalizeEditorState({
    clipRegions: place('clip', clips),
    zoomRegions: place('zoom', zooms),
    audioRegions: place('sound', sounds).map((sound, trackIndex) => ({
      ...sound,
      audioPath: '/a.mp3',
      trackIndex,
    })),
    annotationRegions: [{ id: 'note', startMs: 0, endMs: 1000, type: 'text', trackIndex: 1 }],
  });
  const autoCaptions = place('caption', captions).map((cue) => ({ ...cue, text: 'Hi' }));
  const readItems = createTimelineItemsReader();
  return {
    totalMs,
    items: readItems({ ...edit, autoCaptions }),
  };
}

function find({ items }: PlacementRoom, id: string): TimelineItem {
  const { zooms, clips, annotations, audio, captions } = items;
  const all: TimelineItem[] = [...zooms, ...clips, ...annotations, ...audio, ...captions];
  return all.find((item) => item.id === id)!;
}

const drag = (room: PlacementRoom, id: string, start: number, rowId = find(room, id).rowId) => {
  const drop = resolveDragSpan(find(room, id), start, rowId, room);
  return drop && [drop.span.start, drop.span.end];
};

describe('a dragged block', () => {
  const clips = createRoom(9000, {
    clips: [
      [0, 4000],
      [4000, 6000],
      [6000, 9000],
    ],
  });
  const spacedClips = createRoom(9000, {
    clips: [
      [0, 2000],
      [5000, 9000],
    ],
  });
  const zooms = createRoom(10_000, {
    zooms: [
      [0, 1000],
      [2000, 3000],
      [3500, 5000],
    ],
  });
  const captions = createRoom(10_000, {
    captions: [
      [0, 1000],
      [2000, 3000],
    ],
  });
  const tinyClip = createRoom(10_000, { clips: [[0, 20]] });

  test.each([
    [
      'a clip stops against its neighbour until its middle gets there',
      clips,
      'clip-0',
      1999,
      [0, 4000],
    ],
    [
      'then it jumps behind all clips that touch, and the timeline grows',
      clips,
      'clip-0',
      2000,
      [9000, 13_000],
    ],
    [
      'to the left it needs the middle beyond the neighbour’s end',
      spacedClips,
      'clip-1',
      1500,
      [2000, 6000],
    ],
    [
      'a clip without room in front of its neighbour stays behind it',
      clips,
      'clip-1',
      0,
      [4000, 6000],
    ],
    ['a clip may be moved past the end', clips, 'clip-2', 10_000.4, [10_000.4, 13_000.4]],
    ['a clip keeps its length, however short', tinyClip, 'clip-0', 5000, [5000, 5020]],
    ['touching is no overlap', zooms, 'zoom-1', 1000, [1000, 2000]],
    ['a zoom stops against the neighbour on the left', zooms, 'zoom-1', 400, [1000, 2000]],
    ['a free place beyond the neighbour can be reached', zooms, 'zoom-1', 9000, [9000, 10_000]],
    ['onto the right neighbour it is stopped before it', zooms, 'zoom-1', 4000, [2500, 3500]],
    ['a block stays on the timeline with its length', zooms, 'zoom-2', 9900, [8500, 10_000]],
    ['a caption isn’t pushed aside but refused', captions, 'caption-1', 500, null],
  ])('%s', (_, room, id, start, expected) => {
    expect(drag(room, id, start)).toEqual(expected);
  });

  test('only sounds and annotations change tracks, each among their own kind', () => {
    const room = createRoom(9000, {
      zooms: [[0, 1000]],
      sounds: [
        [0, 1000],
        [0, 1000],
      ],
    });
    const rowsFor = (id: string) => listTargetRowIds(find(room, id), room.items);
    expect(rowsFor('sound-0')).toEqual(['row-audio-0', 'row-audio-1']);
    expect([rowsFor('note'), rowsFor('zoom-0')]).toEqual([['row-annotation-1'], ['row-zoom']]);
    expect(drag(room, 'sound-0', 3000, 'row-audio-1')).toEqual([3000, 4000]);
    expect(drag(room, 'sound-0', 500, 'row-audio-1')).toBeNull();
  });
});

describe('a resized block', () => {
  const room = createRoom(10_000, {
    clips: [
      [0, 4000],
      [5000, 8000],
    ],
    zooms: [
      [500, 1000],
      [2000, 3000],
      [3000, 3050],
      [8000, 9000],
    ],
    captions: [
      [0, 1000],
      [2000, 3000],
    ],
  });
  test.each([
    ['stops at the next block', 'zoom-1', 'end', 4000, [2000, 3000]],
    [
      'stops at the previous one, also when the pointer is beyond it',
      'zoom-1',
      'start',
      100,
      [1000, 3000],
    ],
    ['keeps the other edge at the end of the timeline', 'zoom-3', 'end', 12_000, [8000, 10_000]],
    ['keeps the other edge at the start of the timeline', 'zoom-0', 'start', -400, [0, 1000]],
    ['keeps a tenth of a second', 'zoom-3', 'start', 9500, [8900, 9000]],
    ['is refused where not even that fits', 'zoom-2', 'start', 3020, null],
    ['that is a caption may not cover another one', 'caption-1', 'start', 500, null],
  ] as const)('%s', (_, id, edge, timeMs, expected) => {
    const span = resolveResizeSpan(find(room, id), edge, timeMs, {
      ...room,
      sourceDurationMs: 10_000,
      soundLengthMs: 0,
    });
    expect(span && [span.start, span.end]).toEqual(expected);
  });

  test('that is a clip ends where the recording does, also beyond the end of the timeline', () => {
    const room = createRoom(10_000, { clips: [[6000, 9000]] });
    const material = { sourceDurationMs: 10_000, soundLengthMs: 0 };
    const [clip] = room.items.clips;
    const pull = (speed: number, edge: 'start' | 'end', timeMs: number) => {
      const moved = { ...clip!, sourceSpan: { start: 1000, end: 1000 + 3000 * speed }, speed };
      return resolveResizeSpan(moved, edge, timeMs, { ...room, ...material });
    };
    expect(pull(2, 'start', 0)).toEqual({ start: 5500, end: 9000 });
    expect(pull(2, 'end', 20_000)).toEqual({ start: 6000, end: 10_500 });
    expect(pull(0.5, 'end', 60_000)).toEqual({ start: 6000, end: 24_000 });
  });

  test('that is a sound ends with its file', () => {
    const room = createRoom(10_000, { sounds: [[4000, 5000]] });
    const pull = (edge: 'start' | 'end', timeMs: number, soundLengthMs: number) =>
      resolveResizeSpan(find(room, 'sound-0'), edge, timeMs, {
        ...room,
        sourceDurationMs: 10_000,
        soundLengthMs,
      });
    expect(pull('end', 9000, 2500)).toEqual({ start: 4000, end: 6500 });
    expect(pull('start', 0, 2500)).toEqual({ start: 2500, end: 5000 });
    expect(pull('end', 9000, 0)).toEqual({ start: 4000, end: 9000 });
  });
});

test.each([
  [9800, 10_300, 10_000, [9500, 10_000]],
  [200, 230, 10_000, [200, 300]],
  [10, 20, 60, [0, 60]],
  [-50, -40, 0, [0, 100]],
  [Number.NaN, Number.NaN, 1000, [0, 100]],
])('the span from %i to %i fits into %i ms', (start, end, totalMs, expected) => {
  const span = clampItemSpan({ start, end }, totalMs);
  expect([span.start, span.end]).toEqual(expected);
});

test('a stored span is cut off at the end of a timeline that got shorter', () => {
  const cut = (start: number, end: number) => clampRegionSpan({ start, end }, 10_000);
  expect(cut(9950, 12_000)).toEqual({ start: 9900, end: 10_000 });
  expect(cut(200, 250)).toEqual({ start: 200, end: 300 });
  expect(cut(200, 400)).toEqual({ start: 200, end: 400 });
});

describe('a new block', () => {
  const room = createRoom(10_000, {
    clips: [
      [0, 5000],
      [6000, 10_000],
    ],
    zooms: [[1000, 2000]],
    captions: [[2800, 4000]],
  });
  test.each([
    ['a zoom fits right behind another one', findZoomSpan, 2000, [2000, 3000]],
    ['but not into it', findZoomSpan, 1500, null],
    ['nor before it with too little room', findZoomSpan, 500, null],
    ['nor over the end of a clip', findZoomSpan, 4500, null],
    ['nor where no clip is', findZoomSpan, 5500, null],
    ['a caption is shortened to fit', findCaptionSpan, 2000, [2000, 2800]],
    ['and has its full length where it can', findCaptionSpan, 6000, [6000, 7500]],
    ['there is one caption at a time', findCaptionSpan, 3000, null],
    ['and none where no clip is', findCaptionSpan, 5500, null],
    ['nothing begins at the very end', findCaptionSpan, 10_000, null],
  ])('%s', (_, findSpan, timeMs, expected) => {
    const span = findSpan(room, timeMs);
    expect(span && [span.start, span.end]).toEqual(expected);
  });

  test.each([
    [3000, 3000, 4000],
    [4700, 4000, 5000],
    [8000, 7000, 8000],
    [9500, 7000, 8000],
    [6100, 6100, 6400],
  ])(
    'an annotation for %i ms lies where the film shows it, from %i to %i',
    (timeMs, start, end) => {
      const filled = [
        { startMs: 0, endMs: 5000 },
        { startMs: 6100, endMs: 6400 },
        { startMs: 6800, endMs: 8000 },
      ];
      expect(findAnnotationSpan(filled, timeMs)).toEqual({ start, end });
    },
  );
});
