/*
 * Types random text into random captions over randomly cut films, and checks that the typed words
 * stand in the project and are read in the film in the same order. Each run follows from a seed:
 * it makes cues and a film, then applies a chain of edits in the panel or the preview, mixed with
 * splits, merges and retimings. Words are unique numbers, so a lost, doubled or misplaced one
 * shows up in a plain list comparison. A second test checks that rewritten lines stay long enough
 * to be read.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { deriveFilm, type Film } from '../../mediaTiming/film';
import { DEFAULT_AUTO_CAPTION_SETTINGS } from '../../project/captionDefaults';
import { normalizeCaptionCues } from '../../project/normalizeRegions';
import type { CaptionCue, ClipRegion } from '../../project/types';
import { computeCaptionBox, listShownTexts } from '../../scene/captions/captionBox';
import { listFilmCaptions } from '../../scene/captions/filmCaptions';
import { layoutCaptions } from '../../scene/captions/layoutCaptions';
import { mergeCaptionCuePair, retimeCaptionCue, splitCaptionCueAt } from './captionEdits';
import { applyCaptionTextEdit, editCueText } from './captionTextEdits';

/**
 * Each character is 10 px wide, so where lines break doesn't depend on the fonts of the machine.
 */
const measureText = ({ length }: string) => 10 * length;

beforeEach(() => {
  // Stands in for the canvas that text is measured on and offers nothing but the width.
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => ({ measureText: (text: string) => ({ width: measureText(text) }) });
    },
  );
});

/**
 * A repeatable source of chance: the same seed gives the same sequence, as long as the calls come
 * in the same order. Adding or moving a call therefore changes what a known seed produces.
 */
function createRandom(seed: number) {
  let state = seed;
  const next = () => {
    // Math.imul keeps the low 32 bits of the product and the shift makes the sum unsigned, so the
    // division below gives a value from 0 up to but not including 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
  return {
    below: (limit: number) => Math.floor(next() * limit),
    isLikely: (chance: number) => next() < chance,
  };
}
type Random = ReturnType<typeof createRandom>;

/** The words of a test are numbers, each used once. */
let lastWord = 0;
const newWords = (count: number) => Array.from({ length: count }, () => `w${++lastWord}`);

/**
 * Three cues that follow each other without overlap, with gaps of up to 899 ms. Some words start
 * late within their cue, and about one cue in five has no times of words.
 */
function createCues(random: Random): CaptionCue[] {
  let endMs = 0;
  return Array.from({ length: 3 }, (_, id) => {
    const startMs = endMs + random.below(900);
    let wordMs = startMs;
    const texts = newWords(1 + random.below(6));
    const words = texts.map((text, index) => {
      const start = wordMs + (random.isLikely(0.2) ? random.below(300) : 0);
      wordMs = start + 50 + random.below(600);
      return { text, startMs: start, endMs: wordMs, ...(index > 0 && { leadingSpace: true }) };
    });
    endMs = wordMs;
    const cue = { id: `${id}`, startMs, endMs, text: texts.join(' ') };
    return random.isLikely(0.2) ? cue : { ...cue, words };
  });
}

/**
 * The clips touch on the timeline but skip footage between them, so a cut can fall within a word
 * or take out several.
 */
function cutFilm(random: Random): Film {
  const clips: ClipRegion[] = [];
  let sourceStartMs = random.below(500);
  let startMs = 0;
  while (sourceStartMs < 9000) {
    const speed = random.isLikely(0.3) ? 2 : 1;
    const endMs = startMs + 50 + random.below(2000);
    clips.push({ id: `${startMs}`, startMs, endMs, sourceStartMs, speed });
    // A clip uses source time at its speed: 1000 ms of timeline at speed 2 take 2000 ms of
    // footage. Half of the gaps stay below 40 ms, less than the shortest word.
    sourceStartMs += (endMs - startMs) * speed + random.below(random.isLikely(0.5) ? 900 : 40);
    startMs = endMs;
  }
  return deriveFilm({ clipRegions: clips });
}

const split = (text: string) => text.split(/\s+/).filter(Boolean);

const settings = { ...DEFAULT_AUTO_CAPTION_SETTINGS, enabled: true };

/** What is read in the film, from the preview's own layout and from the caption files. */
function readFilm(cues: CaptionCue[], film: Film): string[] {
  const surface = { width: 1280, height: 720 };
  return listFilmCaptions(cues, film).flatMap((passage) =>
    listShownTexts({ cues: passage, settings, surface }).flatMap(({ text }) => split(text)),
  );
}

/** Puts words in, takes some out, or writes all anew. */
function type(random: Random, text: string): string {
  // Each way through adds at least one word, so the typed text is never empty. The position may be
  // the one after the last word.
  const words = split(text);
  const at = random.below(words.length + 1);
  if (random.isLikely(0.1)) return newWords(1 + random.below(6)).join(' ');
  const removed = random.isLikely(0.3) ? random.below(3) : 0;
  words.splice(at, removed, ...newWords(1 + random.below(3)));
  return words.join(' ');
}

function typeInPanel(random: Random, cues: CaptionCue[], film: Film) {
  const cue = cues[random.below(cues.length)]!;
  const typed = type(random, cue.text);
  const edited = editCueText(cues, cue.id, typed, film);
  // The panel edits one whole cue, which has to hold exactly what was typed, spaces included.
  expect(edited.find(({ id }) => id === cue.id)!.text).toBe(typed);
  return { edited, before: split(cue.text), after: split(typed) };
}

function typeInPreview(random: Random, cues: CaptionCue[], film: Film) {
  // A row of 200 px holds 20 characters, so a longer cue is shown in parts and the edit target may
  // be less than the cue.
  const shown = layoutCaptions({
    cues: listFilmCaptions(cues, film)[0] ?? [],
    timeMs: random.below(6000),
    settings: { maxRows: 2, animationStyle: 'none' },
    maxWidthPx: 200,
    measureText,
  });
  // No caption is shown at that moment; the caller skips the step.
  if (!shown) return null;
  const { editTarget } = shown;
  const typed = type(random, editTarget.text);
  const edited = applyCaptionTextEdit(cues, editTarget, typed, film);
  return { edited, before: split(editTarget.text), after: split(typed) };
}

/**
 * Changes the timing or the borders of cues but no words, so the caller can expect the same text
 * before and after.
 */
function changeCue(random: Random, cues: CaptionCue[], film: Film): CaptionCue[] {
  const index = random.below(cues.length);
  const { id, startMs, endMs, words } = cues[index]!;
  const next = cues[index + 1];
  if (random.isLikely(0.4)) {
    return splitCaptionCueAt(cues, id, startMs + random.below(endMs - startMs), film);
  }
  if (next && random.isLikely(0.5)) return mergeCaptionCuePair(cues, id, next.id, film);
  // A text without times of words is gone where hardly anything of it is played.
  if (!words) return cues;
  // The new end comes at most 499 ms later and never after the start of the next cue. Behind the
  // last cue there is no limit.
  const longer = Math.min(endMs + random.below(500), next?.startMs ?? Number.POSITIVE_INFINITY);
  return retimeCaptionCue(cues, id, { startMs, endMs: longer }, film);
}

test('what was typed is what stands there, in the project and in the film', () => {
  // Without SEED, the clock picks the first seed. A failed check names its seed; setting SEED to
  // it runs that case first.
  const firstSeed = Number(process.env.SEED) || Date.now() % 1_000_000;
  for (let seed = firstSeed; seed < firstSeed + 100; seed++) {
    const random = createRandom(seed);
    // Starting the words anew makes a run depend on its seed alone, not on the seeds before it.
    lastWord = 0;
    let cues = createCues(random);
    let film = cutFilm(random);
    for (let step = 0; step < 12; step++) {
      const label = `seed ${seed}, step ${step}`;
      if (random.isLikely(0.15)) film = cutFilm(random);
      const shownBefore = readFilm(cues, film);
      if (random.isLikely(0.2)) {
        const textBefore = cues.map(({ text }) => text).join(' ');
        cues = changeCue(random, cues, film);
        expect(cues.map(({ text }) => text).join(' '), label).toBe(textBefore);
        const shown = readFilm(cues, film);
        // A longer cue may bring in words that weren't shown before, so only the earlier ones are
        // compared, with their order.
        expect(
          shown.filter((word) => shownBefore.includes(word)),
          label,
        ).toEqual(shownBefore);
        continue;
      }
      const isTypedInPanel = random.isLikely(0.5);
      const edit = (isTypedInPanel ? typeInPanel : typeInPreview)(random, cues, film);
      if (!edit) continue;
      const { edited, before, after } = edit;
      const text = edited.flatMap((cue) => split(cue.text));
      // Normalizing the edited cues must neither drop nor reorder a word.
      expect(normalizeCaptionCues(edited).flatMap((cue) => split(cue.text))).toEqual(text);
      // Words that were cut out stay out.
      const isOut = (word: string) => before.includes(word) && !shownBefore.includes(word);
      const seen = readFilm(edited, film);
      // Checked when at least one of the replaced words was seen. If "w1 w2 w3" had w2 cut out and
      // becomes "w1 w2 w9 w3", the film has to read "w1 w9 w3".
      if (before.some((word) => shownBefore.includes(word))) {
        expect(
          seen.filter((word) => after.includes(word)),
          label,
        ).toEqual(after.filter((word) => !isOut(word)));
      }
      // In the project all typed words have to stand in order, also those that the film doesn't
      // show.
      expect(
        text.filter((word) => after.includes(word)),
        label,
      ).toEqual(after);
      // The next step builds on this result, without the cues that have no text.
      cues = edited.filter((cue) => cue.text !== '');
    }
  }
});

test('no line of a caption is gone in an instant after it, or others, were written anew', () => {
  const film = deriveFilm({});
  // A few words wide.
  const surface = { width: 320, height: 180 };
  const firstSeed = Number(process.env.SEED) || Date.now() % 1_000_000;
  for (let seed = firstSeed; seed < firstSeed + 300; seed++) {
    const random = createRandom(seed);
    const texts = newWords(4 + random.below(8));
    // Words of 400 ms without gaps: four words make a cue of 1600 ms.
    const words = texts.map((text, index) => {
      return { text, startMs: 400 * index, endMs: 400 * (index + 1), leadingSpace: index > 0 };
    });
    const cue = { id: 'a', startMs: 0, endMs: 400 * texts.length, text: texts.join(' '), words };
    // The first edit rewrites the cue as a whole, the second just the part that is shown at a
    // random moment, so the second works on times that the first has already changed.
    let cues = editCueText([cue], 'a', type(random, cue.text), film);
    const [captions = []] = listFilmCaptions(cues, film);
    const timeMs = random.below(cue.endMs);
    const { editTarget } = computeCaptionBox({ cues: captions, settings, surface, timeMs })!.layout;
    cues = applyCaptionTextEdit(cues, editTarget, type(random, editTarget.text), film);
    const [edited = []] = listFilmCaptions(cues, film);
    for (const line of listShownTexts({ cues: edited, settings, surface })) {
      const lengthMs = line.endMs - line.startMs;
      // A line has to stay for more than 30 ms a word: one with three words needs more than 90 ms.
      expect(lengthMs, `seed ${seed}: ${line.text}`).toBeGreaterThan(30 * split(line.text).length);
    }
  }
});
