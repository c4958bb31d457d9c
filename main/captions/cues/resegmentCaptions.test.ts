import { expect, test } from 'vitest';
import type { CaptionCue, CaptionWord } from '../../../bridge/records/captions';
import { endsSentence } from './captionText';
import { mergeShortCues } from './mergeShortCues';
import { resegmentBySilence, splitTextAcrossRegions } from './resegmentBySilence';
import { resegmentCaptions } from './resegmentCaptions';
import { splitCueAtSentenceEnds } from './splitAtSentenceEnds';

type TimedText = [text: string, startMs: number, endMs: number];

const words = (...spoken: TimedText[]): CaptionWord[] =>
  spoken.map(([text, startMs, endMs], index) => ({
    text,
    startMs,
    endMs,
    ...(index > 0 && { leadingSpace: true }),
  }));
const heard = (...spoken: TimedText[]): CaptionCue => ({
  id: 'x',
  startMs: spoken[0]![1],
  endMs: spoken.at(-1)![2],
  text: 'not used',
  words: words(...spoken),
});
const read = (cues: CaptionCue[]): TimedText[] =>
  cues.map(({ text, startMs, endMs }) => [text, startMs, endMs]);
const exact = { edgePadMs: 0 };
const silence = (startMs: number, endMs: number) => ({ startMs, endMs });

test.each([
  ['done.', true],
  ['Really?!', true],
  ['over.”)', true],
  ['好。', true],
  ['done', false],
  ['Dr.', false],
  ['U.S.', false],
  ['(e.g.', false],
  ['etc.', false],
  ['B.', false],
  ['...', true],
])('%s ends a sentence: %s', (word, expected) => {
  expect(endsSentence(word)).toBe(expected);
});

test.each<[string, TimedText[], { startMs: number; endMs: number }[], TimedText[]]>([
  [
    'at a sentence end',
    [
      ['Well', 0, 400],
      ['done.', 450, 900],
      ['Next', 1000, 1300],
    ],
    [],
    [
      ['Well done.', 0, 900],
      ['Next', 1000, 1300],
    ],
  ],
  [
    'not after a title',
    [
      ['Mr.', 0, 300],
      ['Smith', 300, 600],
      ['arrived.', 600, 1200],
    ],
    [],
    [['Mr. Smith arrived.', 0, 1200]],
  ],
  [
    'at a pause',
    [
      ['one', 0, 900],
      ['two', 1800, 2700],
    ],
    [],
    [
      ['one', 0, 900],
      ['two', 1800, 2700],
    ],
  ],
  [
    'at a long silence that reaches into the gap',
    [
      ['one', 0, 900],
      ['two', 1200, 3000],
    ],
    [silence(850, 2450)],
    [
      ['one', 0, 900],
      ['two', 1200, 3000],
    ],
  ],
  [
    'not at a shorter one',
    [
      ['one', 0, 900],
      ['two', 1200, 3000],
    ],
    [silence(850, 2250)],
    [['one two', 0, 3000]],
  ],
  [
    'once it is too long to read',
    [
      ['a', 0, 6000],
      ['b', 6000, 12_000],
      ['c', 12_000, 13_000],
    ],
    [],
    [
      ['a b', 0, 12_000],
      ['c', 12_000, 13_000],
    ],
  ],
  [
    'and drops what was "heard" in silence',
    [
      ['one', 0, 900],
      ['you', 3000, 3500],
    ],
    [silence(1000, Number.POSITIVE_INFINITY)],
    [['one', 0, 900]],
  ],
])('a phrase ends %s', (_, spoken, silences, expected) => {
  expect(read(resegmentCaptions([heard(...spoken)], silences, exact))).toEqual(expected);
});

test('captions show a little longer than they are spoken, but never over each other', () => {
  const spoken = [heard(['One.', 50, 950], ['Two.', 1000, 2000], ['Three.', 2500, 3500])];
  expect(read(resegmentCaptions(spoken, []))).toEqual([
    ['One.', 0, 975],
    ['Two.', 975, 2080],
    ['Three.', 2420, 3580],
  ]);
  expect(resegmentCaptions([], [])).toEqual([]);
});

test('short captions are joined with the next one until they can be read', () => {
  const limits = { minCaptionMs: 800, mergeGapMs: 400, maxMergedMs: 2500, maxMergedChars: 80 };
  const cues = [heard(['Oh.', 0, 300]), heard(['Yes.', 500, 800]), heard(['So', 900, 1200])].map(
    (cue) => ({ ...cue, text: cue.words![0]!.text }),
  );
  expect(read(mergeShortCues(cues, limits))).toEqual([
    ['Oh. Yes.', 0, 800],
    ['So', 900, 1200],
  ]);
});

test('without times of words, speech is cut at silences and sentences share their time', () => {
  const cue = { id: 'x', startMs: 0, endMs: 10_000, text: 'Short one. This is longer. End' };
  const cues = resegmentCaptions([cue], [silence(8000, 10_000)], exact);
  expect(read(cues)).toEqual([
    ['Short one.', 0, 2857],
    ['This is longer.', 2857, 7143],
    ['End', 7143, 8000],
  ]);
  expect(
    splitTextAcrossRegions('a b c d e f g h', [silence(0, 1000), silence(2000, 5000)]),
  ).toEqual(['a b', 'c d e f g h']);
});

test('a word that lies between two stretches of speech goes to the nearer one', () => {
  const cue = heard(['one', 0, 1000], ['two', 1800, 2000], ['three', 5000, 6000]);
  const cues = resegmentBySilence([cue], [silence(1000, 4000)], exact);
  expect(cues.map(({ text }) => text)).toEqual(['one two', 'three']);
});

test('pieces of a very short cue still last', () => {
  const cue = { id: 'x', startMs: 10, endMs: 11, text: 'A b! C d! E' };
  expect(splitCueAtSentenceEnds(cue).every(({ startMs, endMs }) => endMs > startMs)).toBe(true);
});
