/*
 * Checks how captions change when words are spread over time and when cues are retyped, moved,
 * split or merged. Small word tuples are turned into cues and handed to a function under test,
 * whose texts and times are then compared. Apart from one test that cuts a piece out, the film
 * plays the whole recording. Where toBe is used, the very same list must come back, as nothing was
 * changed.
 */
import { describe, expect, test } from 'vitest';
import { deriveFilm } from '../../mediaTiming/film';
import type { CaptionCue } from '../../project/types';
import { mergeCaptionCuePair, retimeCaptionCue, splitCaptionCueAt } from './captionEdits';
import { applyCaptionTextEdit, editCueText } from './captionTextEdits';
import { distributeWordTimings, getCueWords } from './captionWordTimes';

/** All of the recording. */
const film = deriveFilm({});

type WordSpec = [text: string, startMs: number, endMs: number];

/**
 * Words after the first get a leading space, and the text follows from the words unless one is
 * given. Without words the key is left out altogether, as in a cue that was only typed.
 */
const cue = (id: string, startMs: number, endMs: number, words?: WordSpec[], text?: string) => ({
  id,
  startMs,
  endMs,
  text: text ?? words?.map(([word]) => word).join(' ') ?? '',
  ...(words
    ? {
        words: words.map(([word, start, end], index) => ({
          text: word,
          startMs: start,
          endMs: end,
          ...(index > 0 ? { leadingSpace: true } : {}),
        })),
      }
    : {}),
});
const times = (words: readonly { startMs: number; endMs: number }[] | undefined) =>
  words?.map(({ startMs, endMs }) => [startMs, endMs]);
const targetOf = (cues: CaptionCue[]) => ({
  words: cues.flatMap((each) =>
    getCueWords(each).map((word, cueWordIndex) => ({
      ...word,
      leadingSpace: word.leadingSpace ?? false,
      cueId: each.id,
      cueWordIndex,
    })),
  ),
});

test('words are spread evenly, and share milliseconds when there are too few', () => {
  expect(times(distributeWordTimings(' a b  c d ', 1000, 2000))).toEqual([
    [1000, 1250],
    [1250, 1500],
    [1500, 1750],
    [1750, 2000],
  ]);
  // Two milliseconds for three words would give each two thirds of one. As no word may be shorter
  // than a millisecond, b and c both end up at 1001 to 1002.
  expect(times(distributeWordTimings('a b c', 1000, 1002))).toEqual([
    [1000, 1001],
    [1001, 1002],
    [1001, 1002],
  ]);
});

describe('editing text', () => {
  test('times the new words over the ones they replace', () => {
    const cues = [
      cue('a', 0, 1000, [
        ['old', 0, 400],
        ['text', 500, 1000],
      ]),
    ];
    const [edited] = editCueText(cues, 'a', ' three  new words ', film);
    expect(edited?.text).toBe('three new words');
    expect(times(edited?.words)).toEqual([
      [0, 333],
      [333, 667],
      [667, 1000],
    ]);
  });

  test('shares words between cues by how long each is spoken', () => {
    const cues = [
      cue('a', 0, 3000, [['one', 0, 3000]]),
      cue('b', 3000, 5000, [['two', 3000, 4000]]),
      cue('c', 5000, 6000, undefined, 'untouched'),
    ];
    const target = targetOf(cues.slice(0, 2));
    const texts = (text: string) =>
      applyCaptionTextEdit(cues, target, text, film).map((c) => c.text);
    // The words of the two cues last 3000 and 1000 ms. Each cue gets one new word first; the other
    // three are shared as 2.25 and 0.75. Rounding down leaves one over, which goes to b for its
    // larger remainder: 3 and 2.
    expect(texts('v w x y z')).toEqual(['v w x', 'y z', 'untouched']);
    expect(texts('only')).toEqual(['only', '', 'untouched']);
    expect(applyCaptionTextEdit(cues, target, '  ', film)).toBe(cues);
  });

  test('keeps the words of a cue that are not on the screen', () => {
    const cues = [
      cue('a', 0, 900, [
        ['x', 0, 300],
        ['y', 300, 600],
        ['z', 600, 900],
      ]),
    ];
    const { words } = targetOf(cues);
    const [edited] = applyCaptionTextEdit(cues, { words: words.slice(1, 2) }, 'new', film);
    expect(edited?.text).toBe('x new z');
  });

  test('a cue that was only typed gets no word times', () => {
    const [typed] = editCueText([cue('a', 0, 1000)], 'a', ' hello  there ', film);
    expect(typed).toEqual(cue('a', 0, 1000, undefined, 'hello there'));
    // Now the cue has a text but still no words. Times are worked out for the edit and dropped
    // again from the result.
    expect(editCueText([typed!], 'a', 'bye', film)).toEqual([cue('a', 0, 1000, undefined, 'bye')]);
  });
});

describe('moving a cue', () => {
  test('stretches its words along', () => {
    const cues = [
      cue('a', 1000, 2000, [
        ['x', 1000, 1500],
        ['y', 1500, 2000],
      ]),
    ];
    const [moved] = retimeCaptionCue(cues, 'a', { startMs: 3000, endMs: 5000 }, film);
    expect(times(moved?.words)).toEqual([
      [3000, 4000],
      [4000, 5000],
    ]);
    expect(retimeCaptionCue(cues, 'a', { startMs: 1000.2, endMs: 2000 }, film)).toBe(cues);
  });

  test('over a cut leaves the other words their times when one would be lost there', () => {
    const cut = deriveFilm({
      clipRegions: [
        { id: 'a', startMs: 0, endMs: 1000, sourceStartMs: 0, speed: 1 },
        { id: 'b', startMs: 1000, endMs: 9000, sourceStartMs: 1200, speed: 1 },
      ],
    });
    const words: WordSpec[] = [
      ['x', 0, 600],
      ['y', 600, 800],
      ['z', 800, 1000],
    ];
    const [moved] = retimeCaptionCue(
      [cue('a', 0, 1000, words)],
      'a',
      { startMs: 0, endMs: 1250 },
      cut,
    );
    // Stretched by 1.25, z would come to 1000 to 1250, mostly within the 1000 to 1200 that the
    // film leaves out. It takes the time of y, the nearest shown word before it, while x and y
    // keep their stretched times.
    expect(times(moved?.words)).toEqual([
      [0, 750],
      [750, 1000],
      [750, 1000],
    ]);
  });

  test('leaves every word at least a millisecond', () => {
    const words = ['a', 'b', 'c', 'd', 'e'].map((text, i): WordSpec => [text, i * 2, i * 2 + 2]);
    const [short] = retimeCaptionCue(
      [cue('a', 0, 1000, words)],
      'a',
      { startMs: 9, endMs: 10 },
      film,
    );
    // The end asked for is 10, but five words need at least 5 ms, so the cue runs to 14. All
    // starts round to 9, and each word is then pushed behind the one before it.
    expect(short).toMatchObject({ startMs: 9, endMs: 14, text: 'a b c d e' });
    expect(times(short?.words)).toEqual([9, 10, 11, 12, 13].map((ms) => [ms, ms + 1]));
  });
});

test('a cue is split at the pause nearest to the time', () => {
  const words: WordSpec[] = [
    ['a', 0, 400],
    ['b', 600, 1000],
    ['c', 1100, 1500],
  ];
  // The pauses have their middles at 500 and 1050, and 1050 is nearer to 1000. Each part reaches
  // only as far as its own words, so the pause from 1000 to 1100 belongs to neither.
  const [left, right] = splitCaptionCueAt([cue('x', 0, 1500, words)], 'x', 1000, film);
  expect(left).toMatchObject({ id: 'x', startMs: 0, endMs: 1000, text: 'a b' });
  expect(right).toMatchObject({ startMs: 1100, endMs: 1500, text: 'c' });
  expect(right?.id).toMatch(/^caption-.+/);
  const single = [cue('y', 0, 100, undefined, 'word')];
  expect(splitCaptionCueAt(single, 'y', 50, film)).toBe(single);
});

test('a cue is split between its words also where no blanks stand between them', () => {
  const split = (text: string) =>
    splitCaptionCueAt([cue('a', 0, 1000, undefined, text)], 'a', 560, film).map(
      (part) => part.text,
    );
  // The text is cut at word borders and timed by its letters: five of nine end near 556, the
  // border closest to 560.
  expect(split('録画方法を学びます')).toEqual(['録画方法を', '学びます']);
  expect(split('สวัสดีครับ')).toEqual(['สวัสดี', 'ครับ']);
  expect(split('state-of-the-art')).toEqual(['state-of-the-art']);
});

test('only neighbours are merged, in their order', () => {
  const cues = [
    cue('c', 20, 30, undefined, 'c'),
    cue('a', 0, 10, undefined, 'a'),
    cue('b', 10, 20),
  ];
  // By time the order is a, b, c, whatever the list says. So b stands between a and c, and the
  // pair b, a is refused because a comes first.
  expect(mergeCaptionCuePair(cues, 'a', 'c', film)).toBe(cues);
  expect(mergeCaptionCuePair(cues, 'b', 'a', film)).toBe(cues);
  const merged = mergeCaptionCuePair([cues[0]!, cues[1]!], 'a', 'c', film);
  expect(merged).toMatchObject([{ id: 'a', startMs: 0, endMs: 30, text: 'a c' }]);
});

test('no edit puts blanks between words that are written without, as in Japanese', () => {
  const words = [...'今日は録画'].map((text, i) => ({
    text,
    startMs: 100 * i,
    endMs: 100 * (i + 1),
  }));
  const cues = [{ id: 'a', startMs: 0, endMs: 500, text: '今日は録画', words }];
  const texts = (edited: CaptionCue[]) => edited.map(({ text }) => text);
  expect(texts(retimeCaptionCue(cues, 'a', { startMs: 0, endMs: 900 }, film))).toEqual([
    '今日は録画',
  ]);
  const [left, right] = splitCaptionCueAt(cues, 'a', 300, film);
  expect(texts([left!, right!])).toEqual(['今日は', '録画']);
  expect(texts(mergeCaptionCuePair([left!, right!], 'a', right!.id, film))).toEqual(['今日は録画']);
  const { words: targets } = targetOf(cues);
  // Of the two target words the second, 日, is found again at the end of the typed text and kept,
  // so only 今 is replaced.
  const edited = applyCaptionTextEdit(cues, { words: targets.slice(0, 2) }, '明日', film);
  expect(texts(edited)).toEqual(['明日は録画']);
});
