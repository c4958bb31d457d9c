import { describe, expect, test } from 'vitest';
import type { AudioRegion, ClipRegion, ZoomRegion } from '../../project/types';
import { EMPTY_TIMELINE } from '../document/timelineStore';
import {
  type ClipEditLists,
  changeClipSpan,
  changeClipSpeed,
  deleteClip,
  splitClipAt,
} from './clipEdits';
import { createAnnotation, createAudioRegion, createZoom } from './regionEdits';

const clip = (id: string, startMs: number, endMs: number, rest?: Partial<ClipRegion>) => ({
  id,
  startMs,
  endMs,
  speed: 1,
  ...rest,
});
const zoom = (start: number, end: number): ZoomRegion =>
  createZoom(`zoom-${start}`, { start, end }, { cx: 0.5, cy: 0.5 });
const note = (start: number, end: number) =>
  createAnnotation(`annotation-${start}`, { start, end }, 1, 0);
const sound = (start: number, end: number): AudioRegion =>
  createAudioRegion(`audio-${start}`, { start, end }, '/a.mp3', 0);

const lists = (clipRegions: ClipRegion[], rest?: Partial<ClipEditLists>): ClipEditLists => ({
  ...EMPTY_TIMELINE,
  clipRegions,
  ...rest,
});
const spans = (regions: readonly { startMs: number; endMs: number }[] | undefined) =>
  regions?.map(({ startMs, endMs }) => [startMs, endMs]);

describe('splitting', () => {
  const clipRegions = [clip('clip-4', 0, 10_000, { speed: 2 })];
  const createIds = () => {
    let next = 9;
    return () => `clip-${next++}`;
  };

  test('goes on in the source where the left part ends, with the levels on both sides', () => {
    const levels = { mic: { volume: 0.4, normalize: true } };
    const split = splitClipAt(
      { clipRegions, sourceAudioTrackSettingsByClip: { 'clip-4': levels } },
      4000,
      createIds(),
    );
    expect(split?.lists.clipRegions).toEqual([
      clip('clip-9', 0, 4000, { speed: 2 }),
      clip('clip-10', 4000, 10_000, { speed: 2, sourceStartMs: 8000 }),
    ]);
    expect(split?.lists.sourceAudioTrackSettingsByClip).toMatchObject({
      'clip-9': levels,
      'clip-10': levels,
    });
  });

  test('takes no levels from a clip that was undone and had the same name', () => {
    const silent = { mic: { volume: 0, normalize: false } };
    const split = splitClipAt(
      { clipRegions, sourceAudioTrackSettingsByClip: { 'clip-9': silent, 'clip-3': silent } },
      4000,
      createIds(),
    );
    expect(split?.lists.sourceAudioTrackSettingsByClip).toEqual({ 'clip-3': silent });
  });

  test('does nothing at an edge, outside or without a time', () => {
    const at = (ms: number) =>
      splitClipAt({ clipRegions, sourceAudioTrackSettingsByClip: {} }, ms, createIds());
    expect([at(0), at(10_000), at(12_000), at(Number.NaN)]).toEqual([null, null, null, null]);
  });
});

describe('moving and resizing', () => {
  test('a moved clip keeps its source and takes along what lies over it, but sounds', () => {
    const changed = changeClipSpan(
      lists([clip('a', 5000, 10_000)], {
        zoomRegions: [zoom(6000, 8000)],
        annotationRegions: [note(5500, 6500)],
        audioRegions: [sound(9000, 9500)],
        speedRegions: [{ id: 's', startMs: 5000, endMs: 6000, speed: 2 }],
      }),
      'a',
      { start: 7000, end: 12_000 },
    );
    expect(changed?.clipRegions).toEqual([clip('a', 7000, 12_000, { sourceStartMs: 5000 })]);
    expect(spans(changed?.zoomRegions)).toEqual([[8000, 10_000]]);
    expect(spans(changed?.annotationRegions)).toEqual([[7500, 8500]]);
    expect(spans(changed?.audioRegions)).toEqual([[9000, 9500]]);
    expect(changed).not.toHaveProperty('speedRegions');
  });

  const over = {
    firstHalf: note(1000, 2000),
    cut: note(4000, 6000),
    everything: note(0, 10_000),
    secondHalf: note(6000, 7000),
    mostlyFirst: note(3000, 5500),
  };
  const clips = [clip('a', 0, 5000), clip('b', 5000, 10_000)];
  const edit = (id: string, start: number, end: number) => {
    const annotationRegions = Object.values(over);
    const zoomRegions = [zoom(4000, 6000)];
    const changed = changeClipSpan(lists(clips, { annotationRegions, zoomRegions }), id, {
      start,
      end,
    })!;
    expect(spans(changed.zoomRegions)?.[0]).toEqual(spans(changed.annotationRegions)?.[1]);
    return spans(changed.annotationRegions);
  };

  test('a clip that lands between two milliseconds keeps its source, too', () => {
    const moved = changeClipSpan(lists([clip('a', 8477, 16_217)]), 'a', {
      start: 12_637.499999999998,
      end: 20_377.5,
    });
    expect(moved?.clipRegions).toEqual([clip('a', 12_637, 20_377, { sourceStartMs: 8477 })]);
  });

  test('what reaches over a cut is drawn out with the gap there', () => {
    expect(edit('b', 5200, 10_200)).toEqual([
      [1000, 2000],
      [4000, 6200],
      [0, 10_200],
      [6200, 7200],
      [3000, 5700],
    ]);
  });

  test('what reaches from a clip into a gap goes with it', () => {
    const last = lists([clip('a', 5000, 10_000)], {
      annotationRegions: [note(9000, 12_000), note(4000, 6000), note(20_000, 21_000)],
      zoomRegions: [zoom(9000, 9900), zoom(14_000, 15_000)],
    });
    const changed = changeClipSpan(last, 'a', { start: 10_000, end: 15_000 });
    expect(spans(changed?.annotationRegions)).toEqual([
      [14_000, 17_000],
      [9000, 11_000],
      [20_000, 21_000],
    ]);
    // There is one zoom at a time: the one that no clip showed gives way.
    expect(spans(changed?.zoomRegions)).toEqual([[14_000, 14_900]]);
  });

  test('where a clip changes places, what lay over the cut is parted', () => {
    expect(edit('a', 10_000, 15_000)).toEqual([
      [11_000, 12_000],
      [5000, 6000],
      [14_000, 15_000],
      // What lay over the whole film still does.
      [5000, 15_000],
      [6000, 7000],
      [13_000, 15_000],
      [5000, 5500],
    ]);
  });

  test('what lay over three clips is whole again when the middle one has been away', () => {
    const annotationRegions = [note(1000, 14_000)];
    const edited = lists([...clips, clip('c', 10_000, 15_000)], { annotationRegions });
    const parted = { ...edited, ...changeClipSpan(edited, 'b', { start: 20_000, end: 25_000 }) };
    const back = changeClipSpan(parted, 'b', { start: 5000, end: 10_000 });
    expect(spans(parted.annotationRegions)).toHaveLength(2);
    expect(spans(back?.annotationRegions)).toEqual([[1000, 14_000]]);
  });

  test.each([
    { id: 'b', end: 20_000, blur: note(0, 15_000), hidden: [[0, 20_000]] },
    {
      id: 'b',
      end: 20_000,
      blur: note(4999, 7000),
      hidden: [
        [15_000, 17_000],
        [4999, 5000],
      ],
    },
    { id: 'c', start: 10_000, end: 17_000, blur: note(12_000, 15_000), hidden: [[12_000, 17_000]] },
    { id: 'c', start: 10_000, end: 17_000, blur: note(12_000, 14_000), hidden: [[12_000, 14_000]] },
    { id: 'c', start: 10_000, end: 12_050, blur: note(12_000, 14_000), hidden: [[12_000, 12_050]] },
  ])('a blur hides what it hid, and no more: $hidden', ({ id, end, blur, hidden, ...rest }) => {
    const three = [...clips, clip('c', 10_000, 15_000)];
    const annotationRegions = [{ ...blur, type: 'blur' as const }];
    const start = rest.start ?? end - 5000;
    const changed = changeClipSpan(lists(three, { annotationRegions }), id, { start, end });
    expect(spans(changed?.annotationRegions)).toEqual(hidden);
  });

  test('a blur over a cut hides the end of a clip again that was cut off for a while', () => {
    const annotationRegions = [{ ...note(3000, 6000), type: 'blur' as const }];
    const edited = lists(clips, { annotationRegions });
    const shortened = { ...edited, ...changeClipSpan(edited, 'a', { start: 0, end: 2000 }) };
    const whole = changeClipSpan(shortened, 'a', { start: 0, end: 5000 });
    expect(spans(whole?.annotationRegions)).toEqual([[3000, 6000]]);
  });

  test('what a blur hides is hidden as well where a longer clip shows it once more', () => {
    const parted = [clip('a', 0, 5000), clip('b', 8000, 13_000, { sourceStartMs: 5000 })];
    const annotationRegions = [{ ...note(9000, 10_000), type: 'blur' as const }, note(9000, 9500)];
    const extend = (end: number) =>
      spans(
        changeClipSpan(lists(parted, { annotationRegions }), 'a', { start: 0, end })
          ?.annotationRegions,
      )?.slice(2);
    expect([extend(5900), extend(6500), extend(8000)]).toEqual([
      [],
      [[6000, 6500]],
      [[6000, 7000]],
    ]);
  });

  test('where a clip is shortened, what lies over its end is, too', () => {
    expect(edit('b', 5000, 6500)).toEqual([
      [1000, 2000],
      [4000, 6000],
      [0, 6500],
      [6000, 6500],
      [3000, 5500],
    ]);
    // What goes on over the next clip has lost nothing; what has no place left is gone.
    expect(edit('b', 6950, 10_000)).toEqual([
      [1000, 2000],
      [4000, 5000],
      [0, 10_000],
      [3000, 5000],
    ]);
  });

  test('dragging the left edge skips source at the speed of the clip', () => {
    const changed = changeClipSpan(
      lists([clip('a', 5000, 10_000, { speed: 2, sourceStartMs: 5000 })], {
        zoomRegions: [zoom(5500, 5900), zoom(6000, 7000)],
        speedRegions: [
          { id: 'cut', startMs: 6500, endMs: 6900, speed: 2 },
          { id: 'kept', startMs: 7000, endMs: 7500, speed: 2 },
        ],
      }),
      'a',
      { start: 6000, end: 10_000 },
    );
    expect(changed?.clipRegions?.[0]?.sourceStartMs).toBe(7000);
    expect(spans(changed?.zoomRegions)).toEqual([[6000, 7000]]);
    expect(changed?.speedRegions?.map(({ id }) => id)).toEqual(['kept']);
  });
});

describe('changing the speed', () => {
  test('shortens the clip and the zooms that start in it', () => {
    const change = changeClipSpeed(
      lists([clip('a', 0, 10_000)], { zoomRegions: [zoom(2000, 4000), zoom(12_000, 13_000)] }),
      'a',
      2,
    );
    expect(change).toMatchObject({
      status: 'changed',
      lists: { clipRegions: [clip('a', 0, 5000, { speed: 2 })] },
    });
    expect(change?.status === 'changed' && spans(change.lists.zoomRegions)).toEqual([
      [1000, 2000],
      [12_000, 13_000],
    ]);
  });

  test('keeps annotations over the moments that they were laid over', () => {
    const clips = [clip('a', 0, 5000), clip('b', 5000, 10_000)];
    const annotationRegions = [note(4000, 7000), note(6000, 8000), note(9000, 12_000)];
    const change = changeClipSpeed(lists(clips, { annotationRegions }), 'b', 2);
    expect(change?.status === 'changed' && spans(change.lists.annotationRegions)).toEqual([
      [4000, 6000],
      [5500, 6500],
      [7000, 8500],
    ]);
  });

  test('uncovers not one picture of what a blur hides', () => {
    const annotationRegions = [{ ...note(1001, 2002), type: 'blur' as const }];
    const change = changeClipSpeed(lists([clip('a', 0, 9000)], { annotationRegions }), 'a', 3);
    expect(change?.status === 'changed' && spans(change.lists.annotationRegions)).toEqual([
      [333, 668],
    ]);
  });

  test('leaves something of the shortest clip, and no annotation longer than the gap behind it', () => {
    const change = (end: number, speed: number) =>
      changeClipSpeed(
        lists([clip('a', 0, end)], { annotationRegions: [note(5000, 60_000)] }),
        'a',
        speed,
      );
    expect(change(10, 30)).toMatchObject({ lists: { clipRegions: [{ startMs: 0, endMs: 1 }] } });
    expect(change(20_000, 0.5)).toMatchObject({
      lists: { annotationRegions: [{ startMs: 10_000, endMs: 60_000 }] },
    });
  });

  test('is refused when the clip or a zoom would run into another', () => {
    const change = (clips: ClipRegion[], zoomRegions: ZoomRegion[]) =>
      changeClipSpeed(lists(clips, { zoomRegions }), 'a', 0.5)?.status;
    const slowed = clip('a', 0, 10_000);
    expect(change([slowed, clip('b', 12_000, 13_000)], [])).toBe('overlaps-clip');
    expect(change([slowed], [zoom(1000, 2000), zoom(2500, 3000)])).toBe('changed');
    expect(change([slowed], [zoom(9000, 11_000), zoom(18_000, 22_000)])).toBe('overlaps-zoom');
  });
});

test('deleting a clip takes what lies over it alone', () => {
  const changed = deleteClip(
    lists([clip('a', 0, 5000), clip('b', 5000, 8000, { sourceStartMs: 20_000 })], {
      zoomRegions: [zoom(4000, 5000), zoom(4500, 5500), zoom(8000, 9000)],
      audioRegions: [sound(0, 9000), sound(5000, 6000)],
      speedRegions: [
        { id: 'elsewhere', startMs: 5000, endMs: 8000, speed: 2 },
        { id: 'shown', startMs: 21_000, endMs: 22_000, speed: 2 },
      ],
    }),
    'b',
  );
  expect(changed?.clipRegions?.map(({ id }) => id)).toEqual(['a']);
  expect(spans(changed?.zoomRegions)).toEqual([
    [4000, 5000],
    [4500, 5000],
    [8000, 9000],
  ]);
  expect(changed?.speedRegions?.map(({ id }) => id)).toEqual(['elsewhere']);
  // Music under the whole edit isn't lost with one of its clips.
  expect(spans(changed?.audioRegions)).toEqual([[0, 9000]]);
});
