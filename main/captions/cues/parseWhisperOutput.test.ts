import { expect, test, vi } from 'vitest';
import { parseSilenceLog } from './detectSilences';
import { parseSrtCues, parseWhisperJson, parseWhisperTokens } from './parseWhisperOutput';

type Token = [text: string, from?: number, to?: number];
const tokens = (...list: Token[]) =>
  list.map(([text, from, to]) => ({ text, ...(from !== undefined && { offsets: { from, to } }) }));

test.each<[string, Token[], [string, number, number][]]>([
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
  ['a word without a time takes those of all others away', [[' one', 0, 100], [' two']], []],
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
  const words = parseWhisperTokens(tokens(...list));
  expect(words.map(({ text, startMs, endMs }) => [text, startMs, endMs])).toEqual(expected);
  expect(words.slice(1).every(({ leadingSpace }) => leadingSpace !== undefined)).toBe(true);
});

test('a segment is taken as far as it makes sense', () => {
  const segment = (text: string, list: Token[], to = 1000) => ({
    offsets: { from: 0, to },
    text,
    tokens: tokens(...list),
  });
  const transcription = [
    segment(' [BLANK_AUDIO]', [
      [' [', 0, 10],
      ['BLANK', 10, 20],
      ['_AUDIO]', 20, 30],
    ]),
    null,
    segment('no length', [], 0),
    segment(' 世界', [
      ['\uFFFD', 0, 100],
      ['\uFFFD界', 100, 200],
    ]),
    segment(' Hi there', [[' Hi', 0, 100], [' there']]),
  ];
  expect(parseWhisperJson(JSON.stringify({ transcription }))).toEqual([
    { id: 'caption-4', startMs: 0, endMs: 1000, text: '世界' },
    { id: 'caption-5', startMs: 0, endMs: 1000, text: 'Hi there' },
  ]);
  vi.spyOn(console, 'warn').mockReturnValueOnce();
  expect(parseWhisperJson('{"transcription": [')).toEqual([]);
});

test('subtitles are read, and left out where their times are none', () => {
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
  const log = [
    '[silencedetect @ 0x1] silence_end: 0.5 | silence_duration: 0.5',
    '[silencedetect @ 0x1] silence_start: 7',
    '[silencedetect @ 0x1] silence_start: -0.01',
    '[silencedetect @ 0x1] silence_end: 1,5 | silence_duration: 1,5',
    'size=N/A time=00:00:09.00\r',
    '[silencedetect @ 0x1] silence_start: 8.25',
  ].join('\n');
  expect(parseSilenceLog(log)).toEqual([
    { startMs: 0, endMs: 1500 },
    { startMs: 8250, endMs: Number.POSITIVE_INFINITY },
  ]);
});
