/*
 * Checks how the runtime's JSON, SRT text and a log of silences become cues, words and silent
 * spans in milliseconds. The table tests build one segment from short token tuples, pass it
 * through JSON and compare the words that come back. Where token times can't be used, the
 * segment's length is shared out by letters, so the expected numbers depend on both.
 */
import { expect, test, vi } from 'vitest';
import { parseSilenceLog } from './detectPauses';
import { parseSrtCues, parseWhisperJson } from './parseWhisperOutput';

type Token = [text: string, from?: number, to?: number];
/**
 * A token without a start gets no offsets key, which reads back as a missing time and not as 0.
 */
const tokens = (...list: Token[]) =>
  list.map(([text, from, to]) => ({ text, ...(from !== undefined && { offsets: { from, to } }) }));

type TimedWord = [text: string, startMs: number, endMs: number];

// In the third case "My" and "colleague" fall to "moves": 16 letters in 150 ms, where 4000 ms for
// 21 letters asks for about 3048. More than a second is lacking, so the token times are dropped
// and the segment is shared out: "My" ends at 2 * 4000 / 21 = 381.
test.each<[string, Token[], TimedWord[]]>([
  [
    'pieces of a word are glued, markers are left out',
    [
      ['[_BEG_]', 0, 0],
      [' Cap', 0, 200],
      ['tions', 200, 500],
      [',', 500, 520],
      [' now', 520, 900],
      ['[_TT_75]', 900, 900],
    ],
    [
      ['Captions,', 0, 520],
      ['now', 520, 900],
    ],
  ],
  [
    'a word without length shares the time of its neighbour',
    [
      [' I', 100, 100],
      [' know', 100, 600],
      [' it', 900, 1000],
    ],
    [
      ['I', 100, 200],
      ['know', 200, 600],
      ['it', 900, 1000],
    ],
  ],
  [
    'half a sentence that got one moment takes those of all others away',
    [
      [' My', 0, 0],
      [' colleague', 0, 0],
      [' moves', 0, 150],
      [' a', 2800, 3000],
      [' list', 3000, 4000],
    ],
    [
      ['My', 0, 381],
      ['colleague', 381, 2095],
      ['moves', 2095, 3048],
      ['a', 3048, 3238],
      ['list', 3238, 4000],
    ],
  ],
  [
    'a word without a time takes those of all others away',
    [[' one', 0, 100], [' two']],
    [
      ['one', 0, 50],
      ['two', 50, 100],
    ],
  ],
  [
    'a script without spaces still has words',
    [
      ['你', 0, 100],
      ['好', 100, 200],
      ['。', 200, 300],
      ['ABC', 300, 400],
    ],
    [
      ['你', 0, 100],
      ['好。ABC', 100, 400],
    ],
  ],
])('%s', (_, list, expected) => {
  const text = list.map(([piece]) => piece).join('');
  // The segment ends with its latest token; a token without a time counts as 0 here.
  const segment = {
    offsets: { from: 0, to: Math.max(...list.map(([, , to = 0]) => to)) },
    text,
    tokens: tokens(...list),
  };
  const [cue] = parseWhisperJson(JSON.stringify({ transcription: [segment] }));
  const words = cue!.words!;
  expect(words.map(({ text, startMs, endMs }) => [text, startMs, endMs])).toEqual(expected);
  expect(words.slice(1).every(({ leadingSpace }) => leadingSpace !== undefined)).toBe(true);
});

test('a segment is taken as far as it makes sense', () => {
  const segment = (text: string, list: Token[], to = 1000) => ({
    offsets: { from: 0, to },
    text,
    tokens: tokens(...list),
  });
  // The blank-audio mark comes in three tokens, none of them a marker by itself, so it is
  // recognised only once its words are joined.
  const transcription = [
    segment(' [BLANK_AUDIO]', [
      [' [', 0, 10],
      ['BLANK', 10, 20],
      ['_AUDIO]', 20, 30],
    ]),
    null,
    segment('no length', [], 0),
    segment(' Hi', [[' Hi', 0, 100]]),
  ];
  // Ids follow the place in the transcription: three entries are dropped before "Hi", which is
  // still caption-4.
  expect(parseWhisperJson(JSON.stringify({ transcription }))).toEqual([
    {
      id: 'caption-4',
      startMs: 0,
      endMs: 1000,
      text: 'Hi',
      words: [{ text: 'Hi', startMs: 0, endMs: 100 }],
    },
  ]);
  vi.spyOn(console, 'warn').mockReturnValueOnce();
  expect(parseWhisperJson('{"transcription": [')).toEqual([]);
});

// In the second case the broken pieces are mended as one, from 700 to 900, and its two characters
// get 100 ms each. In the third, the tokens without times discard that of "Hi" too: 11 letters
// share 1000 ms, so it ends at 182.
test.each<[string, string, Token[], TimedWord[]]>([
  [
    'of a split syllable are those of the whole word',
    ' 설정을 엽니다',
    [
      [' 설', 0, 100],
      ['\uFFFD', 100, 200],
      ['\uFFFD을', 200, 400],
      [' 엽니다', 600, 900],
    ],
    [
      ['설정을', 0, 400],
      ['엽니다', 600, 900],
    ],
  ],
  [
    'of split characters are shared where a script has no blanks',
    '打开设置',
    [
      ['打开', 0, 400],
      ['\uFFFD', 700, 800],
      ['\uFFFD\uFFFD', 800, 850],
      ['\uFFFD', 850, 900],
    ],
    [
      ['打', 0, 200],
      ['开', 200, 400],
      ['设', 700, 800],
      ['置', 800, 900],
    ],
  ],
  [
    'are the share of a segment that has none',
    ' Hi there, you',
    [[' Hi', 0, 100], [' there'], [' you']],
    [
      ['Hi', 0, 182],
      ['there,', 182, 727],
      ['you', 727, 1000],
    ],
  ],
  [
    'are also found in Thai',
    'สวัสดีครับ',
    [],
    [
      ['สวัสดี', 0, 600],
      ['ครับ', 600, 1000],
    ],
  ],
])('the times of words %s', (_, text, list, expected) => {
  const segment = { offsets: { from: 0, to: 1000 }, text, tokens: tokens(...list) };
  const [cue] = parseWhisperJson(JSON.stringify({ transcription: [segment] }));
  // The cue's text is rebuilt from its words, so this also shows that cutting and mending lost no
  // character.
  expect(cue?.text).toBe(text.trim());
  expect(cue?.words?.map((word) => [word.text, word.startMs, word.endMs])).toEqual(expected);
});

test('subtitles are read, and left out where their times are none', () => {
  // Blocks two and three miss the strict time format of two-digit hours and a comma, yet they
  // still count for the ids.
  const srt = [
    '1\r\n00:00:01,000 --> 00:00:02,500\r\n Hello \r\nthere\r\n',
    '2\n0:00:03,000 --> 00:00:04,000\nshort hours\n',
    '3\n00:00:03.000 --> 00:00:04.000\na point\n',
    '4\n01:00:00,000 --> 01:00:01,000\nlate',
  ].join('\n');
  expect(parseSrtCues(srt)).toEqual([
    { id: 'caption-1', startMs: 1000, endMs: 2500, text: 'Hello\nthere' },
    { id: 'caption-4', startMs: 3_600_000, endMs: 3_601_000, text: 'late' },
  ]);
});

test('silences are read from the log, also one that never ends', () => {
  // An end without a start and the start at 7, which another start follows, leave no silence. A
  // start below 0 becomes 0, and a decimal comma is read like a point.
  const log = [
    '  Duration: 00:00:12.51, bitrate: 256 kb/s',
    '[silencedetect @ 0x1] silence_end: 0.5 | silence_duration: 0.5',
    '[silencedetect @ 0x1] silence_start: 7',
    '[silencedetect @ 0x1] silence_start: -0.01',
    '[silencedetect @ 0x1] silence_end: 1,5 | silence_duration: 1,5',
    'size=N/A time=00:00:09.00\r',
    '[silencedetect @ 0x1] silence_start: 8.25',
  ].join('\n');
  const silences = [
    { startMs: 0, endMs: 1500 },
    { startMs: 8250, endMs: Number.POSITIVE_INFINITY },
  ];
  expect(parseSilenceLog(log)).toEqual(silences);
  // This end lies within 4 ms of the duration in the log, and the last silence is still expected
  // to stay open.
  const ended = '[silencedetect @ 0x1] silence_end: 12.5064 | silence_duration: 4.2564';
  expect(parseSilenceLog(`${log}\n${ended}`)).toEqual(silences);
});
