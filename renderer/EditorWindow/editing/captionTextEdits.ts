import { type Film, spanOf } from '../../mediaTiming/film';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import { findShownWords } from '../../scene/captions/filmCaptions';
import type { CaptionEditTarget } from '../../scene/captions/layoutCaptions';
import { unspacedScript } from '../../scene/lineBreaks';
import {
  type Blank,
  getCueWords,
  joinCaptionWords,
  normalizeCaptionText,
  readBlank,
  readWords,
  spreadOverFilm,
  trimCaptionWords,
  writeBlank,
} from './captionWordTimes';

type TargetWord = CaptionEditTarget['words'][number] & {
  /** The film leaves it out. Such words are seen only where the whole caption is edited. */
  isHidden?: boolean;
};

/** Whether a word of the text begins and ends here. */
function hasWordAt(text: string, word: string, start: number): boolean {
  const isBorder = (at: number) => /^[ \n]?$/.test(text[at] ?? '');
  const isWhole =
    unspacedScript.test(word) || (isBorder(start - 1) && isBorder(start + word.length));
  return isWhole && text.startsWith(word, start);
}

/**
 * Most edits mend a word or two. The words before and after them keep their times, by which cuts leave
 * them out; all between `from` and `to` are replaced.
 */
function findChange(words: readonly TargetWord[], text: string) {
  /** By place, what stands before the words that are kept. */
  const blanks: Blank[] = [];
  let [from, at] = [0, 0];
  for (; from < words.length; from++) {
    const word = words[from]!.text;
    const start = at + text.slice(at).search(/[^ \n]|$/);
    if (!hasWordAt(text, word, start)) break;
    blanks[from] = readBlank(text.slice(at, start));
    at = start + word.length;
  }
  let [to, until] = [words.length, text.length];
  for (; from < to; to--) {
    const word = words[to - 1]!.text;
    const start = until - word.length;
    if (start < at || !hasWordAt(text, word, start)) break;
    until = at + text.slice(at, start).trimEnd().length;
    blanks[to - 1] = readBlank(text.slice(until, start));
  }
  return { blanks, from, to, added: readWords(text.slice(at, until)) };
}

const lengthOf = ({ startMs, endMs }: Span) => endMs - startMs;

/** How many of the new words each span gets: by its length, none left out if possible. */
function shareWords(count: number, lengthsMs: readonly number[]): number[] {
  const order = (values: readonly number[]) =>
    values.map((_, index) => index).sort((a, b) => values[b]! - values[a]!);
  if (count < lengthsMs.length) {
    const chosen = new Set(order(lengthsMs).slice(0, count));
    return lengthsMs.map((_, index) => (chosen.has(index) ? 1 : 0));
  }
  const total = lengthsMs.reduce((sum, length) => sum + length, 0);
  const wanted = lengthsMs.map((length) => ((count - lengthsMs.length) * length) / total);
  const shares = wanted.map((share) => 1 + Math.floor(share));
  const left = count - shares.reduce((sum, share) => sum + share, 0);
  for (const index of order(wanted.map((share) => share - Math.floor(share))).slice(0, left)) {
    shares[index]!++;
  }
  return shares;
}

/** A word and its place in the cue: a new one stands between two others. */
interface PlacedWord {
  cueId: string;
  place: number;
  word: CaptionWord;
}

/** Nobody reads faster. */
const LEAST_MS_PER_LETTER = 40;

/** Some words of a cue, and as many before them, or behind them, as it takes to read a text in their time. */
function findTimeToRead(
  words: readonly TargetWord[],
  timed: readonly TargetWord[],
  added: readonly { text: string }[],
): TargetWord[] {
  const neededMs = LEAST_MS_PER_LETTER * added.map(({ text }) => text).join('').length;
  let [start, end] = [words.indexOf(timed[0]!), words.indexOf(timed.at(-1)!) + 1];
  const isShort = () => lengthOf(spanOf(words.slice(start, end))) < neededMs;
  while (end - start < words.length && isShort()) {
    if (start > 0) start--;
    else end++;
  }
  return words.slice(start, end);
}

/**
 * New words take the time of those that they replace. Where the film shows none of these, they share that
 * of the word before them, or behind them; and of more, where the text has become longer than can be read.
 */
function placeNewWords(
  words: readonly TargetWord[],
  { from, to, added }: ReturnType<typeof findChange>,
  film: Film,
): PlacedWord[] {
  const isShown = (word: TargetWord) => !word.isHidden;
  const replaced = words.slice(from, to).filter(isShown);
  const beside = words.slice(0, from).findLast(isShown) ?? words.slice(to).find(isShown);
  const timed = replaced.length > 0 ? replaced : beside ? [beside] : words;
  const cueIds = [...new Set(timed.map(({ cueId }) => cueId))];
  const times = cueIds.map((id) => timed.filter(({ cueId }) => cueId === id));
  const shares = shareWords(added.length, times.map(spanOf).map(lengthOf));
  const left = [...added];
  return cueIds.flatMap((cueId, index) => {
    const own = words.filter((word) => word.cueId === cueId);
    const texts = left.splice(0, shares[index]);
    const isLonger = added.length > to - from;
    const time = isLonger ? findTimeToRead(own, times[index]!, texts) : times[index]!;
    return spreadOverFilm(texts, film, time).map((word) => {
      // Between the replaced words may stand some that the film leaves out.
      const last = words.findLast(
        (other, place) =>
          other.cueId === cueId && (place < from || (place < to && other.startMs <= word.startMs)),
      );
      return { cueId, place: last ? last.cueWordIndex + 0.5 : own[0]!.cueWordIndex - 0.5, word };
    });
  });
}

/**
 * Replaces the words of a target, which may reach over several cues, with a new text. The words stand
 * in its order, and the film shows all new ones.
 */
export function applyCaptionTextEdit(
  cues: CaptionCue[],
  { words }: { words: readonly TargetWord[] },
  text: string,
  film: Film,
): CaptionCue[] {
  const typed = normalizeCaptionText(text);
  const [first] = words;
  if (typed === '' || !first) return cues;
  const firstCue = cues.find(({ id }) => id === first.cueId);
  const ownBlank = writeBlank(firstCue && getCueWords(firstCue)[first.cueWordIndex]);
  // The text may come to stand behind words that the film leaves out.
  const blank = ownBlank || (unspacedScript.test(typed) ? '' : ' ');
  const change = findChange(words, blank + typed);
  const added = placeNewWords(words, change, film);

  return cues.map((cue) => {
    const placeOf = new Map(
      words.flatMap(({ cueId, cueWordIndex }, place) =>
        cueId === cue.id ? [[cueWordIndex, place] as const] : [],
      ),
    );
    if (placeOf.size === 0) return cue;
    const { words: timedBefore, ...rest } = cue;
    const kept = getCueWords(cue).flatMap(({ text, startMs, endMs, ...ownBlank }, place) => {
      const targetPlace = placeOf.get(place);
      const blank = targetPlace === undefined ? ownBlank : change.blanks[targetPlace];
      return blank ? [{ place, word: { text, startMs, endMs, ...blank } }] : [];
    });
    const edited = [...kept, ...added.filter(({ cueId }) => cueId === cue.id)]
      .sort((a, b) => a.place - b.place)
      .map(({ word }) => word);
    const joined = trimCaptionWords(edited);
    return {
      ...rest,
      text: joinCaptionWords(joined),
      ...(timedBefore?.length && joined.length > 0 ? { words: joined } : {}),
    };
  });
}

/** Edits the text of a whole cue. */
export function editCueText(
  cues: CaptionCue[],
  cueId: string,
  text: string,
  film: Film,
): CaptionCue[] {
  const cue = cues.find(({ id }) => id === cueId);
  if (!cue) return cues;
  const words = getCueWords(cue);
  if (words.length === 0) {
    const typed = normalizeCaptionText(text);
    return typed === cue.text
      ? cues
      : cues.map((other) => (other === cue ? { ...cue, text: typed } : other));
  }
  const areShown = findShownWords(film, words);
  const target = words.map(({ leadingSpace = false, ...word }, cueWordIndex) => ({
    ...word,
    leadingSpace,
    cueId,
    cueWordIndex,
    isHidden: !areShown[cueWordIndex],
  }));
  return applyCaptionTextEdit(cues, { words: target }, text, film);
}
