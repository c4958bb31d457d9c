/*
 * Checks how cues are cut into captions at sentence ends, pauses, silences and reading limits, and
 * how their times are corrected, padded and merged. Cues are written as tuples of text, start and
 * end, and results are turned back into such tuples for comparison. Most tests go through
 * resegmentCaptions; a few call the single steps directly, where their own numbers matter.
 */
import { describe, expect, test } from 'vitest';
import type { CaptionCue, CaptionWord } from '../../../bridge/records/captions';
import { endsSentence, type SilenceSpan } from './captionText';
import { mergeShortCues } from './mergeShortCues';
import { resegmentBySilence, splitTextAcrossRegions } from './resegmentBySilence';
import { resegmentCaptions } from './resegmentCaptions';
import { splitCueAtSentenceEnds } from './splitAtSentenceEnds';

type TimedText = [text: string, startMs: number, endMs: number];

/**
 * Words after the first are marked as having a blank before them, as in a script with spaces.
 */
const words = (...spoken: TimedText[]): CaptionWord[] =>
  spoken.map(([text, startMs, endMs], index) => ({
    text,
    startMs,
    endMs,
    ...(index > 0 && { leadingSpace: true }),
  }));
/**
 * The cue spans from its first word to its last. Its text is a dummy: if it shows up in a result,
 * the words were ignored.
 */
const heard = (...spoken: TimedText[]): CaptionCue => ({
  id: 'x',
  startMs: spoken[0]![1],
  endMs: spoken.at(-1)![2],
  text: 'not used',
  words: words(...spoken),
});
const read = (cues: CaptionCue[]): TimedText[] =>
  cues.map(({ text, startMs, endMs }) => [text, startMs, endMs]);
/**
 * Switches padding and the shortest duration off, so that expected times are those of the words
 * and silences themselves.
 */
const exact = { edgePadMs: 0, minCaptionMs: 0 };
const silence = (startMs: number, endMs: number) => ({ startMs, endMs });

// A full stop after a title, an abbreviation or a single capital does not end a sentence, even
// behind an opening bracket. Closing quotes and brackets after the stop don't hide it.
test.each([
  ['done.', true],
  ['Really?!', true],
  ['over.”)', true],
  ['好。', true],
  ['है।', true],
  ['الآن؟', true],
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

// The two silence cases differ in length. One of 1600 ms cuts the phrase and trims both words to
// its edges, 850 and 2450; one of 600 ms neither cuts nor moves a word. In the last case the cut
// falls at the comma, although the words follow each other without a gap.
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
    'at a silence that the words reach into',
    [
      ['one', 0, 900],
      ['two', 1200, 3000],
    ],
    [silence(850, 2450)],
    [
      ['one', 0, 850],
      ['two', 2450, 3000],
    ],
  ],
  [
    'not at a shorter one',
    [
      ['one', 0, 900],
      ['two', 1200, 3000],
    ],
    [silence(850, 1450)],
    [['one two', 0, 3000]],
  ],
  [
    'at the last comma before it is too long to read',
    [
      ['Internationalisation', 0, 3000],
      ['misunderstandings,', 3000, 6000],
      ['notwithstanding', 6000, 12_000],
      ['responsibilities', 12_000, 13_000],
    ],
    [],
    [
      ['Internationalisation misunderstandings,', 0, 6000],
      ['notwithstanding responsibilities', 6000, 13_000],
    ],
  ],
])('a phrase ends %s', (_, spoken, silences, expected) => {
  expect(read(resegmentCaptions([heard(...spoken)], silences, exact))).toEqual(expected);
});

// A recogniser can stretch words across time in which nobody speaks. These cases fix where such
// words must end up once the silences are known.
describe('what the runtime spreads over pauses', () => {
  // Words squeezed into a stretch of speech share it by their letters. In the first case 900 ms
  // remain between the silences for 10 letters, 90 ms each, so "That" lasts 360 ms. In the third,
  // "six" and "ten." share 1000 ms by 3 to 4, which puts the border at 4429. A gap of 110 ms is
  // enough for "Cut!" but not for "Thank you.", which is left out.
  test.each<[string, TimedText[], { startMs: number; endMs: number }[], TimedText[]]>([
    [
      'before a sentence is said after them',
      [
        ['That', 60_000, 63_000],
        ['is', 63_000, 68_000],
        ['all.', 68_000, 76_000],
      ],
      [silence(59_800, 75_000), silence(75_900, 90_000)],
      [
        ['That', 75_000, 75_360],
        ['is', 75_360, 75_540],
        ['all.', 75_540, 75_900],
      ],
    ],
    [
      'behind a sentence is said before them',
      [
        ['It', 0, 500],
        ['works', 500, 2000],
        ['now.', 2000, 3000],
      ],
      [silence(1100, 4000)],
      [
        ['It', 0, 200],
        ['works', 200, 700],
        ['now.', 700, 1100],
      ],
    ],
    [
      'within a sentence is shared by both sides',
      [
        ['One', 0, 1000],
        ['two', 1600, 1900],
        ['six', 2000, 2400],
        ['ten.', 2500, 5000],
      ],
      [silence(1000, 4000)],
      [
        ['One', 0, 500],
        ['two', 500, 1000],
        ['six', 4000, 4429],
        ['ten.', 4429, 5000],
      ],
    ],
    [
      'is said where it lies when it is a short word at the end',
      [
        ['It', 0, 300],
        ['works,', 300, 1000],
        ['now.', 2500, 2750],
      ],
      [silence(1000, 2500), silence(2750, 4000)],
      [
        ['It', 0, 300],
        ['works,', 300, 1000],
        ['now.', 2500, 2750],
      ],
    ],
    [
      'is said before them when what follows is the next sentence',
      [
        ['It', 0, 300],
        ['works', 300, 700],
        ['now.', 700, 2750],
      ],
      [silence(1000, 2500), silence(5000, 6000)],
      [
        ['It', 0, 300],
        ['works', 300, 700],
        ['now.', 700, 1000],
      ],
    ],
    ['alone was never said', [['you', 1000, 3000]], [silence(500, Number.POSITIVE_INFINITY)], []],
    [
      'between two silences may be as short as a word',
      [['Cut!', 1000, 1600]],
      [silence(0, 1200), silence(1310, 3000)],
      [['Cut!', 1200, 1310]],
    ],
    [
      'in a click was never said',
      [['Thank you.', 1000, 1600]],
      [silence(0, 1200), silence(1310, 3000)],
      [],
    ],
    [
      'alone in a short silence is quiet',
      [['Yes.', 900, 1500]],
      [silence(800, 1600)],
      [['Yes.', 900, 1500]],
    ],
  ])('%s', (_, spoken, silences, expected) => {
    const cues = resegmentCaptions([heard(...spoken)], silences, exact);
    // Compares words and not captions, since a caption would show only the first start and the
    // last end.
    const timed = cues.flatMap(({ words = [] }) => words);
    expect(timed.map(({ text, startMs, endMs }) => [text, startMs, endMs])).toEqual(expected);
  });
});

test('words stay in their order where a segment begins within the last one', () => {
  // "new" starts at 650, before "the" at 700. Sorting the words by their start would give "open
  // new the".
  const cues = [heard(['open', 0, 400], ['the', 700, 900]), heard(['new', 650, 1200])];
  expect(read(resegmentCaptions(cues, [], exact))).toEqual([['open the new', 0, 1200]]);
});

// The sentence starts at 1000 and ends at 4600. A lull up to 3500 moves its start to 3350, while
// one up to 4400 would leave just 200 ms for three words, so nothing moves. A lull from 1600 comes
// too late to hide the first word, and one that overlaps a known silence is no music.
test.each<[string, [number, number], number, SilenceSpan[]?]>([
  ['is said behind the music that it begins with', [1100, 3500], 3350],
  ['keeps its time when the music leaves none to say it', [1100, 4400], 1000],
  ['keeps its first word when the music is heard behind that', [1600, 3500], 1000],
  ['may begin quietly where no music plays', [400, 3500], 1000, [silence(400, 950)]],
])('a sentence %s', (_, lull, startMs, silences = []) => {
  const cues = [
    heard(['Welcome.', 0, 1000]),
    heard(['Open', 1000, 2000], ['the', 2000, 2600], ['settings', 2600, 4600]),
  ];
  const captions = resegmentCaptions(cues, silences, { ...exact, lulls: [silence(...lull)] });
  expect(captions.map((cue) => cue.startMs)).toEqual([0, startMs]);
});

// Neither silences nor lulls are given, so the lengths of the words are the only hint.
// "everybody." takes 88 ms a letter; at that pace the 22 letters of the sentence need 1936 ms
// before 8880, a start near 6944 and within the range below.
test('a sentence that begins with the music before it waits for its words', () => {
  const cues = [
    heard(['Welcome', 0, 4300], ['back,', 4300, 8000], ['everybody.', 8000, 8880]),
    heard(
      ['Today', 9200, 9700],
      ['we', 9700, 9900],
      ['record', 9900, 10_400],
      ['a', 10_400, 10_500],
    ),
    heard(['film.', 10_500, 11_000]),
  ];
  const [first] = resegmentCaptions(cues, [], exact);
  expect(first).toMatchObject({ text: 'Welcome back, everybody.', endMs: 8880 });
  expect(first!.startMs).toBeGreaterThan(6000);
  expect(first!.startMs).toBeLessThan(7200);
});

test('long sentences become captions of equal length, none with a word or two', () => {
  const text =
    'and from there I click on the second button from the left which brings me to the same place on the next page again';
  // Even words without pauses or punctuation leave length as the only reason to cut.
  const spoken = text.split(' ').map((word, i): TimedText => [word, i * 300, i * 300 + 300]);
  const cues = resegmentCaptions([heard(...spoken)], []);
  expect(cues.map((cue) => cue.text).join(' ')).toBe(text);
  // The blank at the cut belongs to neither caption: 57 + 1 + 56 is the whole text of 114
  // characters.
  expect(cues.map((cue) => cue.text.length)).toEqual([57, 56]);
  const letters = [...'我们先打开设置'.repeat(12)];
  const chinese = heard(...letters.map((word, i): TimedText => [word, i * 100, i * 100 + 100]));
  // Undoes the blanks that the helper sets, which would otherwise count towards the length of the
  // captions.
  for (const word of chinese.words!.slice(1)) word.leadingSpace = false;
  expect(resegmentCaptions([chinese], []).map((cue) => cue.text.length)).toEqual([42, 42]);
});

test('captions show a little longer than they are spoken, but never over each other', () => {
  const spoken = [heard(['One.', 50, 950], ['Two.', 1000, 2000], ['Three.', 2500, 3500])];
  // The pause of 50 ms is halved, so both captions meet at 975. The pause of 500 ms leaves room
  // for the full 80 ms on either side, and the first caption can't start before 0.
  expect(read(resegmentCaptions(spoken, []))).toEqual([
    ['One.', 0, 975],
    ['Two.', 975, 2080],
    ['Three.', 2420, 3580],
  ]);
  const flashes = [heard(['Yes.', 1000, 1300]), heard(['No.', 3000, 3300], ['So', 3500, 5000])];
  // A short caption is stretched to 800 ms counted from its padded start: 920 to 1720. "No." would
  // last until 3720 but stops at 3420, where the padded "So" begins.
  expect(read(resegmentCaptions(flashes, []))).toEqual([
    ['Yes.', 920, 1720],
    ['No.', 2920, 3420],
    ['So', 3420, 5080],
  ]);
  expect(resegmentCaptions([], [])).toEqual([]);
});

test('short captions are joined with the next one until they can be read', () => {
  const limits = { minCaptionMs: 800, mergeGapMs: 400, maxMergedMs: 2500, maxMergedChars: 80 };
  // Here the text of the cue itself is merged, so the dummy is replaced by the word.
  const cues = [heard(['Oh.', 0, 300]), heard(['Yes.', 500, 800]), heard(['So', 900, 1200])].map(
    (cue) => ({ ...cue, text: cue.words![0]!.text }),
  );
  // "Oh." lasts 300 ms and takes in "Yes." after a gap of 200. Together they reach the 800 ms, so
  // "So" is not added, though it is near enough; nothing follows it, and it stays short.
  expect(read(mergeShortCues(cues, limits))).toEqual([
    ['Oh. Yes.', 0, 800],
    ['So', 900, 1200],
  ]);
});

test('without times of words, speech is cut at silences and sentences share their time', () => {
  const cue = { id: 'x', startMs: 0, endMs: 10_000, text: 'Short one. This is longer. End' };
  const cues = resegmentCaptions([cue], [silence(8000, 10_000)], exact);
  // The silence leaves 8000 ms for sentences of 10, 15 and 3 characters, blanks included: the
  // borders lie at 8000 * 10 / 28 = 2857 and 8000 * 25 / 28 = 7143.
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
  // The middle of "two" is 1900: 900 ms behind the first stretch, which ends at 1000, and 2100 ms
  // before the second, which starts at 4000.
  const cue = heard(['one', 0, 1000], ['two', 1800, 2000], ['three', 5000, 6000]);
  const cues = resegmentBySilence([cue], [silence(1000, 4000)], exact);
  expect(cues.map(({ text }) => text)).toEqual(['one two', 'three']);
});

test('pieces of a very short cue still last', () => {
  // A single millisecond can't be divided among the pieces in whole numbers, yet none may end
  // where it starts.
  const cue = { id: 'x', startMs: 10, endMs: 11, text: 'A b! C d! E' };
  expect(splitCueAtSentenceEnds(cue).every(({ startMs, endMs }) => endMs > startMs)).toBe(true);
});
