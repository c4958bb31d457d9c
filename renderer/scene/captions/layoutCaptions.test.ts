/*
 * Lays out small hand-made cues at chosen moments and checks what would be on the screen: active
 * word, lines, pages and opacity. Most tests go through `layout`, which fills in the settings, or
 * through `linesAt`, which reduces the result to plain lines. With letters of a fixed width, a
 * width in pixels divided by ten is the number of letters that fit, so each expected break can be
 * counted by hand.
 */
import { describe, expect, test } from 'vitest';
import type { CaptionAnimationStyle, CaptionCue } from '../../project/types';
import { captionWordText } from './breakCaptionLines';
import { captionFontSize } from './captionMetrics';
import { findShownStretch } from './captionTimeline';
import { layoutCaptions } from './layoutCaptions';

/** Every letter is 10 pixels wide. */
const measureText = (text: string) => text.length * 10;

function layout(
  cues: CaptionCue[],
  timeMs: number,
  change: { maxRows?: number; animationStyle?: CaptionAnimationStyle; maxWidthPx?: number } = {},
) {
  // By default a page is a single line with room for 100 letters, and nothing is animated.
  const { maxWidthPx = 1000, maxRows = 1, animationStyle = 'none' } = change;
  return layoutCaptions({
    cues,
    timeMs,
    settings: { maxRows, animationStyle },
    maxWidthPx,
    measureText,
  });
}

/**
 * A moment without a caption gives an empty list, so tests can compare it like any other.
 */
function linesAt(...args: Parameters<typeof layout>): string[] {
  return (layout(...args)?.visibleLines ?? []).map(({ words }) =>
    words.map(captionWordText).join(''),
  );
}

const cue = (id: string, startMs: number, endMs: number, text: string): CaptionCue => ({
  id,
  startMs,
  endMs,
  text,
});

// The first caption ends at 1000. A gap of 499 ms is bridged, one of 500 isn't. The later cue is
// listed first, so the result can't depend on the order of the list.
test('a caption stays through a short pause, not through a longer one', () => {
  const showsInPause = (nextStart: number) =>
    findShownStretch([cue('b', nextStart, 9000, 'b'), cue('a', 0, 1000, 'a')], 1150) !== null;
  expect(showsInPause(1499)).toBe(true);
  expect(showsInPause(1500)).toBe(false);
  expect(findShownStretch([cue('a', 100, 1000, 'a')], 99)).toBeNull();
  // The end of a caption still belongs to it, unlike the moment before its start.
  expect(findShownStretch([cue('a', 100, 1000, 'a')], 1000)).not.toBeNull();
});

describe('words', () => {
  test('typed words share the time of their cue', () => {
    const cues = [cue('a', 0, 3000, 'one two three')];
    // Three words share 3000 ms, so "two" has 1000 to 2000 and is half spoken at 1500.
    expect(layout(cues, 1500)).toMatchObject({
      activeWordIndex: 1,
      activeWordProgress: 0.5,
      hasWordTimings: false,
    });
    // Where two words meet, the later one is active.
    expect(layout(cues, 2000)?.activeWordIndex).toBe(2);
  });

  test('timed words keep their times, and an edit finds them again', () => {
    const words = [
      { text: 'Hello', startMs: 100, endMs: 200 },
      { text: ' ', startMs: 200, endMs: 210 },
      { text: 'world', startMs: 600, endMs: 900, leadingSpace: true },
    ];
    // At 400 "world" hasn't begun, so "Hello" stays active. The blank entry is dropped, but
    // "world" keeps its index 2 in the cue, by which an edit finds it.
    const shown = layout([{ ...cue('a', 0, 1000, 'ignored'), words }], 400);
    expect(shown?.hasWordTimings).toBe(true);
    expect(shown?.activeWordIndex).toBe(0);
    expect(shown?.editTarget.text).toBe('Hello world');
    expect(shown?.editTarget.words.map((word) => word.cueWordIndex)).toEqual([0, 2]);
  });
});

test('what was heard is shown when it is said, however short a word is', () => {
  const heard = (
    id: string,
    startMs: number,
    endMs: number,
    spoken: [string, number, number][],
  ) => ({
    ...cue(id, startMs, endMs, spoken.map(([text]) => text).join(' ')),
    words: spoken.map(([text, from, to]) => ({
      text,
      startMs: from,
      endMs: to,
      leadingSpace: true,
    })),
  });
  // A caption lasts a little longer than its words, and one may be heard while the next one is said.
  const cues = [
    heard('a', 920, 1700, [
      ['I', 1000, 1010],
      ['unfortunately', 1010, 1900],
      ['was', 1600, 1650],
    ]),
    heard('b', 1700, 3000, [['late', 1800, 2900]]),
  ];
  // 130 pixels hold just the 13 letters of "unfortunately", so each word gets a page. A page lasts
  // until the next word begins, that moment included: "was" begins at 1600 and shows from 1601,
  // although "unfortunately" is heard until 1900.
  const changes: [number, string][] = [];
  for (let timeMs = 0; timeMs <= 3000; timeMs++) {
    const text = linesAt(cues, timeMs, { maxWidthPx: 130 }).join();
    // Only a change of text is noted. The empty start counts as no change, so the lead of the
    // first cue from 920 to 1000 must not show anything.
    if (text !== (changes.at(-1)?.[1] ?? '')) changes.push([timeMs, text]);
  }
  expect(changes).toEqual([
    [1000, 'I'],
    [1011, 'unfortunately'],
    [1601, 'was'],
    [1801, 'late'],
  ]);
});

describe('lines', () => {
  test('are broken evenly instead of filled one by one', () => {
    const cues = [cue('a', 0, 1000, 'aaa bb cc ddddd')];
    // "aaa bb" would fit, but leaves "cc" alone.
    expect(linesAt(cues, 0, { maxWidthPx: 60, maxRows: 3 })).toEqual(['aaa', 'bb cc', 'ddddd']);
  });

  test('typed line breaks and new cues always begin a line', () => {
    const cues = [cue('a', 0, 1000, 'one\ntwo'), cue('b', 1000, 2000, 'three')];
    // All three would fit into one line of 1000 pixels, so only the forced breaks can part them.
    expect(linesAt(cues, 0, { maxRows: 4 })).toEqual(['one', 'two', 'three']);
  });
});

describe('pages', () => {
  const speech = (count: number) =>
    Array.from({ length: count }, (_, index) =>
      cue(`${index}`, index * 1000, (index + 1) * 1000, `line${index}`),
    );
  // Asks in the middle of each cue and files the number of lines under the page found there; cues
  // on the same page write the same entry again.
  const pageSizes = (cues: CaptionCue[], maxRows: number) => {
    const sizes: number[] = [];
    for (const { startMs } of cues) {
      const shown = layout(cues, startMs + 500, { maxRows });
      if (shown) sizes[shown.visiblePageIndex] = shown.visibleLines.length;
    }
    return sizes;
  };

  test('hold their lines evenly', () => {
    // Five lines in two rows need three pages: ceil(5 / 3) = 2 lines, then ceil(3 / 2) = 2, then
    // 1. Four lines in three rows need two pages of 2, not 3 and 1.
    expect(pageSizes(speech(5), 2)).toEqual([2, 2, 1]);
    expect(pageSizes(speech(4), 3)).toEqual([2, 2]);
  });

  test('never show words from behind a pause', () => {
    const cues = [cue('a', 0, 1000, 'before'), cue('b', 5000, 6000, 'after')];
    // Two rows would have room for both, so only the pause keeps "after" away.
    expect(linesAt(cues, 500, { maxRows: 2 })).toEqual(['before']);
    expect(linesAt(cues, 3000, { maxRows: 2 })).toEqual([]);
    expect(linesAt(cues, 5500, { maxRows: 2 })).toEqual(['after']);
  });

  test('end with their cue where the next one has no text yet', () => {
    const cues = [cue('a', 0, 1000, 'before'), cue('b', 1000, 3000, '')];
    // The empty cue begins at 1000 and ends the page there; otherwise "before" would stay until
    // 3000.
    expect(linesAt(cues, 500)).toEqual(['before']);
    expect(linesAt(cues, 2000)).toEqual([]);
  });

  test('stay for the whole cue, also when its last word ends earlier', () => {
    const words = [{ text: 'short', startMs: 0, endMs: 300 }];
    const cues = [{ ...cue('a', 0, 2000, 'short'), words }];
    // The fade out counts from the end of the cue at 2000, not from that of the word at 300. At
    // exactly 2000 there is still a layout, though with opacity 0; one millisecond later there is
    // none.
    expect(layout(cues, 1500, { animationStyle: 'fade' })?.opacity).toBe(1);
    expect(layout(cues, 2000, { animationStyle: 'fade' })?.opacity).toBe(0);
    expect(layout(cues, 2001)).toBeNull();
  });
});

test('a page fades in, dips when the next follows and goes out before a pause', () => {
  const cues = [cue('a', 0, 1000, 'one'), cue('b', 1000, 2000, 'two')];
  const opacityAt = (timeMs: number) => layout(cues, timeMs, { animationStyle: 'fade' })?.opacity;
  // A transition takes 180 ms, so 90 is halfway: 0.3 + 0.7 * 0.5 = 0.65.
  expect(opacityAt(90)).toBeCloseTo(0.65);
  expect(opacityAt(500)).toBe(1);
  // Another page follows, so the box only dips to 0.3 and doesn't vanish.
  expect(opacityAt(999.999)).toBeCloseTo(0.3);
  // Before a pause the faded value is multiplied by the part of the transition that remains, 90 /
  // 180, so that it reaches 0 at the end.
  expect(opacityAt(1910)).toBeCloseTo(0.65 * 0.5);
  expect(opacityAt(2000)).toBe(0);
  expect(layout(cues, 90, { animationStyle: 'rise' })).toMatchObject({ translateY: 9 });
  expect(layout(cues, 2000)).toMatchObject({ opacity: 1, translateY: 0, scale: 1 });
  // A third of 200 ms is about 67, which replaces the 180: at 100 the caption has come in and
  // isn't leaving yet.
  expect(layout([cue('a', 0, 200, 'brief')], 100, { animationStyle: 'fade' })?.opacity).toBe(1);
});

test('captions are as large in an upright film as in a wide one', () => {
  expect(captionFontSize(30, { width: 1920, height: 1080 }, 62)).toBeCloseTo(30);
  expect(captionFontSize(30, { width: 1080, height: 1920 }, 62)).toBeCloseTo(30);
});

test('lines break only where a language does, each with its own direction', () => {
  const linesOf = (text: string, maxWidthPx: number) =>
    linesAt([cue('a', 0, 1000, text)], 0, { maxWidthPx, maxRows: 4 });
  // "Tu viens ce soir" has 16 letters and would fit, but would leave the question mark alone on
  // the next line.
  expect(linesOf('Tu viens ce soir ?', 160)).toEqual(['Tu viens ce', 'soir ?']);
  // "Il coûte 100" would fill the 120 pixels exactly; the no-break space keeps the amount with its
  // sign.
  expect(linesOf('Il coûte 100\u00A0€.', 120)).toEqual(['Il coûte', '100\u00A0€.']);
  // Each letter is a timed word of its own. Seven would fit into 70 pixels, but the seventh
  // belongs to a word with the eighth, so the line ends after six.
  const letters = [...'今天我们来看一下新的设置'].map((text, index) => ({
    text,
    startMs: 10 * index,
    endMs: 10 * index + 10,
  }));
  const chinese = { ...cue('a', 0, 1000, 'ignored'), words: letters };
  expect(linesAt([chinese], 0, { maxWidthPx: 70, maxRows: 4 })).toEqual([
    '今天我们来看',
    '一下新的设置',
  ]);
  const page = [cue('a', 0, 1000, 'Quillary מצלם'), cue('b', 1000, 2000, 'שלום Quillary!')];
  const { visibleLines } = layout(page, 0, { maxRows: 2 })!;
  expect(visibleLines.map(({ direction }) => direction)).toEqual(['ltr', 'rtl']);
});

test('text without blanks is broken between its words, and stays in its box', () => {
  const text = '画面を録画してから、すぐに編集できます。https://example.org/a/very/long/address';
  const cues = [cue('a', 0, 8000, text)];
  const change = { maxRows: 4, maxWidthPx: 120 };
  const shown = [0, 2000, 4000, 6000, 7999].flatMap((timeMs) => linesAt(cues, timeMs, change));
  // A page may be met at several of the moments, so repeated lines count once. Joined, they must
  // give the text without a letter lost or doubled.
  expect([...new Set(shown)].join('')).toBe(text);
  for (const line of shown) expect(measureText(line)).toBeLessThanOrEqual(120);
  expect(shown.filter((line) => /^[、。/]/.test(line))).toEqual([]);
  // The lines hold parts of the text, but an edit gets it back as one whole word.
  expect(layout(cues, 4000, change)!.editTarget).toMatchObject({ text, words: [{ text }] });
});
