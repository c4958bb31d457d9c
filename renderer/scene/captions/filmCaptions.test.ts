/*
 * Plays a few cues through films made of clips and checks which words are left and when they are
 * shown. `playParts` turns ranges of the recording into a film, `textsOf` lists its captions and
 * lays them out with a fake measurer, and the table compares start, end and text. Cues and parts
 * have the times of the recording, expected rows those of the film.
 */
import { expect, test, vi } from 'vitest';
import { deriveFilm } from '../../mediaTiming/film';
import { DEFAULT_AUTO_CAPTION_SETTINGS } from '../../project/captionDefaults';
import type { CaptionCue, ClipRegion } from '../../project/types';
import { listShownTexts } from './captionBox';
import { listFilmCaptions } from './filmCaptions';

/** Each word takes half a second. */
const spoken = (startMs: number, text: string): CaptionCue => {
  const words = text.split(' ').map((word, index) => ({
    text: word,
    startMs: startMs + 500 * index,
    endMs: startMs + 500 * (index + 1),
    ...(index > 0 && { leadingSpace: true }),
  }));
  return { id: text, startMs, endMs: words.at(-1)!.endMs, text, words };
};
const typed = (startMs: number, endMs: number, text: string) => ({
  id: text,
  startMs,
  endMs,
  text,
});

/** Clips of normal speed, one after another, each of a part of the recording. */
function playParts(...parts: [fromMs: number, toMs: number][]) {
  // Where the next clip begins in the film. The callback below moves it on, so the parts [2500,
  // 3500] and [1000, 2000] become clips at 0 to 1000 and 1000 to 2000.
  let startMs = 0;
  return deriveFilm({
    clipRegions: parts.map(([sourceStartMs, toMs], index): ClipRegion => {
      const clip = { id: `${index}`, startMs, endMs: startMs + toMs - sourceStartMs, speed: 1 };
      startMs = clip.endMs;
      return { ...clip, sourceStartMs };
    }),
  });
}

function textsOf(cues: CaptionCue[], ...parts: Parameters<typeof playParts>) {
  // A letter is 10 pixels wide.
  const measureText = ({ length }: string) => ({ width: 10 * length });
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => ({ measureText });
    },
  );
  const settings = { ...DEFAULT_AUTO_CAPTION_SETTINGS, enabled: true };
  const surface = { width: 1280, height: 720 };
  // Each passage is laid out by itself, so a text can't join words from both sides of a jump.
  const shown = listFilmCaptions(cues, playParts(...parts)).flatMap((passage) =>
    listShownTexts({ cues: passage, settings, surface }),
  );
  return shown.map(({ startMs, endMs, text }) => [startMs, endMs, text]);
}

/**
 * The words follow each other without gaps from 1000 to 3500; "um" has 2000 to 2500.
 */
const speech = spoken(1000, 'Open the um settings page');

// A timed word stays when at least half of it is played: cut from 2050 to 2450, "um" keeps 50 + 50
// of its 500 ms and goes. For these typed texts 200 ms are enough: 400 + 400 show the first, 50
// don't show the second.
test.each<[string, CaptionCue[], [number, number][], [number, number, string][]]>([
  [
    'leave out a word that was cut out',
    [speech],
    [
      [0, 2050],
      [2450, 9000],
    ],
    [[1000, 3100, 'Open the settings page']],
  ],
  [
    'keep a word that begins exactly at a cut',
    [speech],
    [
      [0, 1500],
      [1500, 9000],
    ],
    [[1000, 3500, 'Open the um settings page']],
  ],
  [
    'end and begin where the film does',
    [speech, typed(6000, 7000, 'gone')],
    [[1600, 3000]],
    [[0, 1400, 'the um settings']],
  ],
  [
    'show a text without times of words whole, unless hardly anything of it is left',
    [typed(1000, 3000, 'Typed by hand'), typed(4000, 5000, 'Gone')],
    [
      [0, 1400],
      [2600, 4050],
      [5000, 6000],
    ],
    [[1000, 1800, 'Typed by hand']],
  ],
  [
    'follow clips that change places',
    [speech],
    [
      [2500, 3500],
      [1000, 2000],
    ],
    [
      [0, 1000, 'settings page'],
      [1000, 2000, 'Open the'],
    ],
  ],
  ['are gone with their words', [speech], [[3450, 9000]], []],
])('captions %s', (_, cues, parts, expected) => {
  expect(textsOf(cues, ...parts)).toEqual(expected);
});

test('caption files have the lines of the film', () => {
  const text =
    'This is a long sentence that needs more room than a line of the film has for any text';
  // The text has 85 letters, so 850 pixels, which is more than one line may take.
  const shown = textsOf([typed(0, 4000, text)], [0, 9000]);
  expect(shown.map(([, , line]) => line).join(' ')).toBe(text);
  expect(shown.length).toBe(2);
});
