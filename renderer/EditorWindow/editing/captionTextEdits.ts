import type { Film } from '../../mediaTiming/film';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import { findShownWords, hasSameTime } from '../../scene/captions/filmCaptions';
import type { CaptionEditTarget } from '../../scene/captions/layoutCaptions';
import { unspacedScript } from '../../scene/lineBreaks';
import {
  type Blank,
  findNearestShown,
  getCueWords,
  joinCaptionWords,
  normalizeCaptionText,
  readBlank,
  spreadOverFilm,
  trimCaptionWords,
} from './captionWordTimes';

type TargetWord = CaptionEditTarget['words'][number];

/** A new text and the words that it replaces, by their places in the target. */
interface Change {
  from: number;
  to: number;
  text: string;
}

/** Words that still stand there after an edit, with what stands before them now. */
type KeptWords = Map<TargetWord, Blank>;

/** Whether a word of the text can end or begin here. */
const isBorder = (text: string, at: number, word: string) =>
  /^[ \n]?$/.test(text[at] ?? '') || unspacedScript.test(word);

/** The longest word that stands once in both. */
function findCommonWord(words: readonly TargetWord[], text: string) {
  const isCommon = ({ text: word }: TargetWord) => {
    const at = text.indexOf(word);
    return (
      at >= 0 &&
      text.lastIndexOf(word) === at &&
      isBorder(text, at - 1, word) &&
      isBorder(text, at + word.length, word) &&
      words.filter((other) => other.text === word).length === 1
    );
  };
  const [longest] = words.filter(isCommon).sort((a, b) => b.text.length - a.text.length);
  return longest && { index: words.indexOf(longest), at: text.indexOf(longest.text) };
}

/** Most edits mend a word or two. All others keep their times, by which cuts leave them out. */
function findChanges(
  words: readonly TargetWord[],
  text: string,
  kept: KeptWords,
  { from, to }: Omit<Change, 'text'> = { from: 0, to: words.length },
): Change[] {
  let at = 0;
  for (; from < to; from++) {
    const word = words[from]!;
    const start = at + text.slice(at).search(/[^ \n]|$/);
    const end = start + word.text.length;
    if (!text.startsWith(word.text, start) || !isBorder(text, end, word.text)) break;
    kept.set(word, readBlank(text.slice(at, start)));
    at = end;
  }
  let until = text.length;
  for (; from < to; to--) {
    const word = words[to - 1]!;
    const start = until - word.text.length;
    if (start < at || !text.endsWith(word.text, until) || !isBorder(text, start - 1, word.text)) {
      break;
    }
    const end = at + text.slice(at, start).trimEnd().length;
    kept.set(word, readBlank(text.slice(end, start)));
    until = end;
  }
  const rest = text.slice(at, until);
  if (rest.trim() === '') return [];
  const common = findCommonWord(words.slice(from, to), rest);
  if (!common) return [{ from, to, text: rest }];
  const middle = from + common.index;
  const before = rest.slice(0, common.at).trimEnd();
  return [
    ...findChanges(words, before, kept, { from, to: middle }),
    ...findChanges(words, rest.slice(before.length), kept, { from: middle, to }),
  ];
}

/** Words of one cue that are spoken without a pause or a cut between them. */
interface Stretch extends Span {
  /** Their places in the target. */
  places: number[];
  lastWord: TargetWord;
}

const LONGEST_GAP_MS = 100;

function findStretches(words: readonly TimedWord[], places: readonly number[]): Stretch[] {
  const stretches: Stretch[] = [];
  for (const place of places) {
    const { target, spoken } = words[place]!;
    const last = stretches.at(-1);
    const goesOn =
      last?.lastWord.cueId === target.cueId &&
      last.lastWord.cueWordIndex === target.cueWordIndex - 1 &&
      spoken.startMs - last.endMs <= LONGEST_GAP_MS;
    if (goesOn) {
      last.endMs = Math.max(last.endMs, spoken.endMs);
      last.places.push(place);
      last.lastWord = target;
    } else {
      const { startMs, endMs } = spoken;
      stretches.push({ startMs, endMs, places: [place], lastWord: target });
    }
  }
  return stretches;
}

/** How many of the new words each stretch of speech gets: by its length, none left out if possible. */
function shareWords(count: number, lengthsMs: readonly number[]): number[] {
  const order = (values: readonly number[]) =>
    values.map((_, index) => index).sort((a, b) => values[b]! - values[a]! || a - b);
  if (count < lengthsMs.length) {
    const chosen = new Set(order(lengthsMs).slice(0, count));
    return lengthsMs.map((_, index) => (chosen.has(index) ? 1 : 0));
  }
  const weights = lengthsMs.map((length) => Math.max(1, length));
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  const wanted = weights.map((weight) => ((count - lengthsMs.length) * weight) / total);
  const shares = wanted.map((share) => 1 + Math.floor(share));
  const left = count - shares.reduce((sum, share) => sum + share, 0);
  for (const index of order(wanted.map((share) => share - Math.floor(share))).slice(0, left)) {
    shares[index]!++;
  }
  return shares;
}

/** A word of the target, as its cue has it. */
interface TimedWord {
  target: TargetWord;
  spoken: CaptionWord;
  isShown: boolean;
}

function readTarget(
  cues: readonly CaptionCue[],
  words: readonly TargetWord[],
  film: Film,
): TimedWord[] {
  const known = new Map(
    cues
      .filter(({ id }) => words.some(({ cueId }) => cueId === id))
      .map((cue) => {
        const spoken = getCueWords(cue);
        // What was only typed is shown whole.
        const areShown = cue.words?.length ? findShownWords(film, spoken) : spoken.map(() => true);
        return [cue.id, { spoken, areShown }];
      }),
  );
  return words.map((target) => {
    const cue = known.get(target.cueId);
    return {
      target,
      spoken: cue?.spoken[target.cueWordIndex] ?? target,
      isShown: cue?.areShown[target.cueWordIndex] ?? false,
    };
  });
}

/**
 * Puts the words of a change to their places. They are spoken when the words are that they replace;
 * several for one share its time, and so do those that are only added with the word beside them.
 */
function placeNewWords(
  words: readonly TimedWord[],
  { from, to, text }: Change,
  film: Film,
  placed: CaptionWord[][],
) {
  const added = Array.from(text.matchAll(/([ \n]*)([^ \n]+)/g), ([, blank = '', word = '']) => ({
    text: word,
    ...readBlank(blank),
  }));
  const replaced = words.map((_, place) => place).slice(from, to);
  const shown = replaced.filter((place) => words[place]!.isShown);
  if (shown.length === 0) {
    const areShown = words.map(({ isShown }) => isShown);
    const beside = findNearestShown(areShown, from - 0.5) ?? Math.max(0, from - 1);
    const { startMs, endMs } = words[beside]!.spoken;
    const own = added.map((word) => ({ ...word, startMs, endMs }));
    if (from > 0) placed[from - 1]!.push(...own);
    else placed[0]!.unshift(...own);
    return;
  }
  const stretches = findStretches(words, shown);
  const shares = shareWords(
    added.length,
    stretches.map(({ startMs, endMs }) => endMs - startMs),
  );
  let handedOut = 0;
  for (const [index, { places, startMs, endMs }] of stretches.entries()) {
    const own = added
      .slice(handedOut, handedOut + shares[index]!)
      .map((word) => ({ ...word, startMs, endMs }));
    handedOut += own.length;
    const isOneTime = hasSameTime(words[places[0]!]!.spoken, { startMs, endMs });
    placed[places[0]!] = isOneTime ? own : spreadOverFilm(own, film, { startMs, endMs });
  }
}

/**
 * Replaces the words of a target, which may reach over several cues, with a new text. The words stand
 * in its order, and the film shows all new ones.
 */
export function applyCaptionTextEdit(
  cues: CaptionCue[],
  target: Pick<CaptionEditTarget, 'words'>,
  text: string,
  film: Film,
): CaptionCue[] {
  const typed = normalizeCaptionText(text);
  if (typed === '' || target.words.length === 0) return cues;
  const keptWords: KeptWords = new Map();
  const changes = findChanges(target.words, typed, keptWords);
  const words = readTarget(cues, target.words, film);
  /** By place in the target, what stands there now. */
  const placed = words.map(({ target: word, spoken }): CaptionWord[] => {
    const blank = keptWords.get(word);
    const { text, startMs, endMs } = spoken;
    return blank ? [{ text, startMs, endMs, ...blank }] : [];
  });
  for (const change of changes) placeNewWords(words, change, film, placed);

  return cues.map((cue) => {
    const places = [...words.keys()].filter((place) => words[place]!.target.cueId === cue.id);
    if (places.length === 0) return cue;
    const { words: timedBefore, ...rest } = cue;
    // The typed text has no blank before its first word, which may stand behind one that isn't shown.
    const firstPlace = places.find((place) => placed[place]!.length > 0) ?? places[0]!;
    const [first] = placed[firstPlace]!;
    const { leadingSpace, startsLine } = words[firstPlace]!.spoken;
    const blank = { ...(leadingSpace && { leadingSpace }), ...(startsLine && { startsLine }) };
    const placeOf = new Map(places.map((place) => [words[place]!.target.cueWordIndex, place]));
    const edited = getCueWords(cue)
      .flatMap((word, index) => placed[placeOf.get(index) ?? -1] ?? [word])
      .map((word) => (word === first ? { ...word, ...blank } : word));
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
  const target = words.map(({ leadingSpace, ...word }, cueWordIndex) => ({
    ...word,
    leadingSpace: leadingSpace ?? false,
    cueId,
    cueWordIndex,
  }));
  return applyCaptionTextEdit(cues, { words: target }, text, film);
}
