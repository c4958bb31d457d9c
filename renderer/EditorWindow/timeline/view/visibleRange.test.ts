import { expect, test } from 'vitest';
import { createTimelineView } from './createTimelineView';
import { computeRulerMarks, formatRulerLabel, pickTickInterval } from './rulerMarks';
import { panRange, readWheel, toMs, type VisibleRange, zoomRange } from './visibleRange';

const viewOf = (start: number, end: number, totalMs = 10_000): VisibleRange => ({
  start,
  end,
  totalMs,
  widthPx: 1000,
});

test.each([
  [500, 50],
  [1000, 100],
  [12_000, 1000],
  [12_500, 2000],
  [60_000, 5000],
  [61_000, 10_000],
  [100 * 3_600_000, 3_600_000],
])('over %i ms the ruler has a label every %i ms', (visibleMs, intervalMs) => {
  expect(pickTickInterval(visibleMs)).toBe(intervalMs);
});

test.each([
  [65_000, 1000, '1:05'],
  [1500, 500, '0:01.5'],
  [250, 50, '0:00.25'],
  [59_996, 50, '1:00.00'],
  [3_725_000, 50, '1:02:05'],
])('%i ms with a label every %i ms are %s', (timeMs, intervalMs, text) => {
  expect(formatRulerLabel(timeMs, intervalMs)).toBe(text);
});

test('the ruler tells both ends, and no label runs into another', () => {
  const texts = (view: VisibleRange) => computeRulerMarks(view).labels.map(({ text }) => text);
  expect(texts(viewOf(0, 63_500, 63_500))).toEqual([
    '0:00',
    '0:10',
    '0:20',
    '0:30',
    '0:40',
    '0:50',
    '1:00',
    '1:03',
  ]);
  expect(texts(viewOf(0, 60_500, 60_500)).slice(-2)).toEqual(['0:50', '1:00']);
  expect(texts(viewOf(0, 8900, 8900)).slice(-2)).toEqual(['0:08', '0:08.9']);
  expect(texts(viewOf(3_797_500, 3_799_500, 3_799_500))).toEqual(['1:03:17', '1:03:18', '1:03:19']);
  const zoomedIn = computeRulerMarks(viewOf(1234, 3000));
  expect(zoomedIn.labels.slice(0, 3)).toEqual([
    { timeMs: 1234, text: '0:01.2' },
    { timeMs: 1500, text: '0:01.5' },
    { timeMs: 1750, text: '0:01.8' },
  ]);
  expect(zoomedIn.minorTicks.slice(0, 6)).toEqual([1250, 1300, 1350, 1400, 1450, 1550]);
});

test('the view is moved up to the ends of the timeline', () => {
  expect(panRange(viewOf(2000, 4000), -1500)).toEqual({ start: 0, end: 2000 });
  expect(panRange(viewOf(2000, 4000), 4500)).toEqual({ start: 8000, end: 10_000 });
});

test.each<[string, [number, number], [number, number], boolean?]>([
  ['a time that is seen', [3000, 3000], [2000, 4000]],
  ['a time behind', [5000, 5000], [4900, 6900]],
  ['a time before', [1950, 1950], [1850, 3850]],
  ['a time on the way back, with what lies in front of it', [1950, 1950], [50, 2050], true],
  ['a block of which only the edge is seen', [3950, 5000], [3850, 5850]],
  ['a long block that is seen', [1000, 9000], [2000, 4000]],
  ['a long block of which the start is seen', [3700, 9000], [2000, 4000]],
])(
  'the view turns to what the keys have reached: %s',
  (_, [start, end], [shownStart, shownEnd], isBack) => {
    const view = createTimelineView();
    view.setTotalMs(10_000);
    view.show({ start: 2000, end: 4000 });
    view.reveal({ start, end }, isBack);
    expect(view.getState()).toMatchObject({ start: shownStart, end: shownEnd });
  },
);

test('zoom and place stay when the length changes, but who saw everything sees everything', () => {
  const view = createTimelineView();
  const lengthen = (totalMs: number) => {
    view.setTotalMs(totalMs);
    const { start, end } = view.getState();
    return [start, end];
  };
  expect([lengthen(10_000), lengthen(12_000)]).toEqual([
    [0, 10_000],
    [0, 12_000],
  ]);
  view.show({ start: 9000, end: 11_000 });
  expect([lengthen(12_100), lengthen(10_500), lengthen(1500), lengthen(2000)]).toEqual([
    [9000, 11_000],
    [8500, 10_500],
    [0, 1500],
    [0, 2000],
  ]);
  // A clip's end that was drawn far out has moved the view with it.
  view.reachTo(9000);
  view.show({ start: 4000, end: 6000 });
  expect(lengthen(5000)).toEqual([0, 5000]);
});

test('zooming leaves the time under the pointer where it is, between 300 ms and everything', () => {
  const closer = { ...viewOf(0, 10_000), ...zoomRange(viewOf(0, 10_000), 700, 0.5) };
  expect(closer.end - closer.start).toBe(5000);
  expect(toMs(closer, 700)).toBe(7000);
  expect(zoomRange(closer, 700, 0.001)).toMatchObject({ start: 6790, end: 7090 });
  expect(zoomRange(closer, 100, 50)).toEqual({ start: 0, end: 10_000 });
});

test.each([
  ['a plain turn scrolls the rows', {}, true, { type: 'scroll' }],
  ['or moves the view where there is nothing to scroll', {}, false, { type: 'pan', px: 48 }],
  ['with Shift it always moves the view', { shiftKey: true }, true, { type: 'pan', px: 48 }],
  ['so does a swipe to the side', { deltaX: 1 }, true, { type: 'pan', px: 16 }],
  ['with Ctrl it zooms', { ctrlKey: true }, true, { type: 'zoom', factor: Math.exp(0.25) }],
])('the wheel: %s', (_, event, canScroll, meaning) => {
  const turn = { deltaX: 0, deltaY: 3, deltaMode: 1, ctrlKey: false, metaKey: false };
  expect(readWheel({ ...turn, shiftKey: false, ...event }, canScroll)).toEqual(meaning);
});
