/*
 * Checks which words and times an edit of caption text leaves alone, and whether the film then
 * shows what was typed. Cues are built with half a second for each word. Some tests edit a cue
 * directly; others lay it out first to get the target that is typed into, apply the edit, and lay
 * it out again to read the new text.
 */
import { describe, expect, test } from 'vitest';
import { deriveFilm } from '../../mediaTiming/film';
import type { CaptionCue } from '../../project/types';
import { listFilmCaptions } from '../../scene/captions/filmCaptions';
import { layoutCaptions } from '../../scene/captions/layoutCaptions';
import { applyCaptionTextEdit, editCueText } from './captionTextEdits';

/** Each word takes half a second. */
function spoken(text: string, { isTimed = true, blank = ' ' } = {}): CaptionCue {
  const texts = text.split(blank);
  const words = texts.map((word, index) => ({
    text: word,
    startMs: 500 * index,
    endMs: 500 * (index + 1),
    ...(index > 0 && blank === ' ' && { leadingSpace: true }),
  }));
  return { id: 'a', startMs: 0, endMs: 500 * texts.length, text, ...(isTimed && { words }) };
}

const wholeFilm = deriveFilm({});
/** Without the second from 1 to 2 s. */
const film = deriveFilm({
  clipRegions: [
    { id: 'a', startMs: 0, endMs: 1000, sourceStartMs: 0, speed: 1 },
    { id: 'b', startMs: 1000, endMs: 9000, sourceStartMs: 2000, speed: 1 },
  ],
});

function showCaption(cues: CaptionCue[], shownFilm = film, { maxRows = 4, timeMs = 10 } = {}) {
  const shown = layoutCaptions({
    cues: listFilmCaptions(cues, shownFilm)[0]!,
    timeMs,
    settings: { maxRows, animationStyle: 'none' },
    maxWidthPx: 150,
    measureText: ({ length }) => 10 * length,
  });
  return shown!.editTarget;
}

const timesOf = (cue: CaptionCue | undefined) =>
  cue?.words?.map(({ text, startMs, endMs }) => [text, startMs, endMs]);

describe('words that an edit leaves alone keep their times', () => {
  // A replacement takes the time of the old word, so three gets that of tree. An inserted word
  // shares that of the word before it, or behind it at the start. In the fourth row both One and
  // for differ, so the four words up to there are replaced, and one gets the first quarter of 0 to
  // 2000. A mere removal adds no word, hence null.
  test.each([
    ['one two tree four', 'one two three four', [1000, 1500]],
    ['one two four', 'one two three four', [500, 1000]],
    ['two three', 'one two three', [0, 500]],
    ['One tow three for five', 'one tow three four five', [0, 500]],
    ['one two a b three', 'one two three', null],
  ])('%s becomes %s', (before, after, time) => {
    const [edited] = editCueText([spoken(before)], 'a', after, wholeFilm);
    expect(edited?.text).toBe(after);
    const changed = after.split(' ').find((word) => !before.split(' ').includes(word));
    const found = timesOf(edited)?.find(([text]) => text === changed);
    expect(found?.slice(1) ?? null).toEqual(time);
    expect(timesOf(edited)?.at(-1)).toEqual(timesOf(spoken(before))?.at(-1));
  });
});

test.each([
  ['spoken', true, 'Open settings now', 'Open the um settings now'],
  ['typed', false, 'Open the um settings now', 'Open the um settings now'],
])('a %s text can be replaced where a part of it was cut out', (_, isTimed, shown, text) => {
  const cues = [spoken(text, { isTimed })];
  const target = showCaption(cues);
  // With times, um and settings fall within 1000 to 2000 and are not shown. Words that were only
  // typed are spread over what the film plays, so none is lost.
  expect(target.text).toBe(isTimed ? 'Open the now' : shown);
  for (const typed of ['Click here and there for all of it', 'Open it', 'Open the new\nsettings']) {
    const edited = applyCaptionTextEdit(cues, target, typed, film);
    expect(showCaption(edited).text).toBe(typed);
  }
});

test('a new text stays with its clip, also when most of the sentence was moved away', () => {
  const cues = [spoken('open the new settings and look')];
  const parted = deriveFilm({
    clipRegions: [
      { id: 'a', startMs: 0, endMs: 500, sourceStartMs: 0, speed: 1 },
      { id: 'b', startMs: 500, endMs: 1000, sourceStartMs: 2500, speed: 1 },
      { id: 'c', startMs: 1000, endMs: 3000, sourceStartMs: 500, speed: 1 },
    ],
  });
  const target = showCaption(cues, parted);
  // Clip c plays the four middle words only later. The new words must go to the times of open and
  // look, not just anywhere from 0 to 3000, or they could show up in that other clip.
  expect(target.text).toBe('open look');
  const edited = applyCaptionTextEdit(cues, target, 'see here', parted);
  expect(showCaption(edited, parted).text).toBe('see here');
});

test('several words that are typed for a short one stay long enough to be read', () => {
  const cue = spoken('this is a phone');
  cue.words![2]!.endMs = 1040;
  cue.words![3]!.startMs = 1040;
  // The added words brand and new stand beside a, which lasts 40 ms. Their eight letters need 320
  // ms at 40 each, so the time of the word before is taken in as well: 500 to 1040.
  const edited = editCueText([cue], 'a', 'this is\na brand new\nphone', wholeFilm);
  const lineAt = (timeMs: number) => showCaption(edited, wholeFilm, { maxRows: 1, timeMs }).text;
  expect([500, 700, 1000, 1100].map(lineAt)).toEqual([
    'this is',
    'a brand new',
    'a brand new',
    'phone',
  ]);
});

test('a typed line break stays, also when the text is changed again', () => {
  for (const isTimed of [true, false]) {
    const broken = editCueText(
      [spoken('one two three', { isTimed })],
      'a',
      ' one \n\n two  three',
      film,
    );
    expect(broken[0]?.text).toBe('one\ntwo three');
    expect(editCueText(broken, 'a', 'one\ntwo four', film)[0]?.text).toBe('one\ntwo four');
    expect(editCueText(broken, 'a', 'one two three', film)[0]?.text).toBe('one two three');
    // A no-break space does not part words, so the number and its sign stay one word.
    expect(editCueText(broken, 'a', 'one 100\u00A0€', film)[0]?.text).toBe('one 100\u00A0€');
  }
});

test('a caption of several lines in a script without blanks is edited without them', () => {
  const text = '我们先打开设置然后选择麦克风和摄像头';
  const cues = [{ ...spoken([...text].join(' ')), text }];
  for (const word of cues[0]!.words!) delete word.leadingSpace;
  const target = showCaption(cues);
  // Each character is a word of 500 ms, so the cut hides the third and fourth, 先打. The edit must
  // leave them in the cue, whose text still has them afterwards.
  expect(target.text).toBe('我们开设置然后选择麦克风和摄像头');
  const [edited] = applyCaptionTextEdit(cues, target, '我们开设置然后打开麦克风和摄像头', film);
  expect(edited?.text).toBe('我们先打开设置然后打开麦克风和摄像头');
});

test('typing letter by letter, and taking it back, leaves all words their times', () => {
  const cues = [spoken('open the settings')];
  let edited = cues;
  const type = (text: string) => {
    edited = editCueText(edited, 'a', text, wholeFilm);
    expect(edited[0]?.text).toBe(text.trim().replace('  ', ' '));
  };
  const added = 'and now we';
  for (let round = 0; round < 3; round++) {
    for (let length = 1; length <= added.length; length++) {
      type(`${added.slice(0, length)} open the settings`);
    }
    for (let length = added.length; length >= 0; length--) {
      type(`${added.slice(0, length)} open the settings`);
    }
    for (const last of ['settin', 'sett ings', 'settin gs a', 'settings']) type(`open the ${last}`);
  }
  // Each edit starts from the result of the last, so small shifts would add up over the rounds.
  // The pieces of settings share 1000 to 1500 and give it back whole once they are joined.
  expect(edited).toEqual(cues);
});
