import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import type { CaptionEditTarget } from '../../scene/captions/layoutCaptions';
import { unspacedScript } from '../../scene/lineBreaks';
import {
  type Blank,
  distributeWordTimings,
  getCueWords,
  joinCaptionWords,
  normalizeCaptionText,
  readBlank,
  sortCaptionWords,
} from './captionEdits';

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
  cueId: string;
  lastIndex: number;
}

const LONGEST_GAP_MS = 100;

function findStretches(words: readonly TargetWord[]): Stretch[] {
  const stretches: Stretch[] = [];
  for (const { cueId, cueWordIndex, startMs, endMs } of words) {
    const last = stretches.at(-1);
    const goesOn =
      last?.cueId === cueId &&
      last.lastIndex === cueWordIndex - 1 &&
      startMs - last.endMs <= LONGEST_GAP_MS;
    if (goesOn) {
      last.endMs = Math.max(last.endMs, endMs);
      last.lastIndex = cueWordIndex;
    } else {
      stretches.push({ cueId, lastIndex: cueWordIndex, startMs, endMs });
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

/** What is only added takes a part of the time of the word before it, or else behind it. */
function findTimeBeside(words: readonly TargetWord[], place: number): TargetWord {
  const word = words[Math.max(0, place - 1)]!;
  const middleMs = (word.startMs + word.endMs) / 2;
  return place > 0 ? { ...word, startMs: middleMs } : { ...word, endMs: middleMs };
}

/** The new words of a change by cue, each with a time at which the replaced ones are spoken. */
function timeNewWords(
  words: readonly TargetWord[],
  { from, to, text }: Change,
): { cueId: string; words: CaptionWord[] }[] {
  const stretches = findStretches(
    from < to ? words.slice(from, to) : [findTimeBeside(words, from)],
  );
  const added = text.match(/[ \n]*[^ \n]+/g) ?? [];
  const shares = shareWords(
    added.length,
    stretches.map(({ startMs, endMs }) => endMs - startMs),
  );
  let handedOut = 0;
  return stretches.map(({ cueId, startMs, endMs }, index) => {
    const own = added.slice(handedOut, handedOut + shares[index]!);
    handedOut += own.length;
    const [first, ...others] = distributeWordTimings(own.join(''), startMs, endMs);
    const blank = readBlank(own[0]?.match(/^[ \n]*/)?.[0] ?? '');
    return { cueId, words: first ? [{ ...first, ...blank }, ...others] : [] };
  });
}

/** Replaces the words of a target, which may reach over several cues, with a new text. */
export function applyCaptionTextEdit(
  cues: CaptionCue[],
  target: Pick<CaptionEditTarget, 'words'>,
  text: string,
): CaptionCue[] {
  const typed = normalizeCaptionText(text);
  if (typed === '' || target.words.length === 0) return cues;
  const keptWords: KeptWords = new Map();
  const added = findChanges(target.words, typed, keptWords).flatMap((change) =>
    timeNewWords(target.words, change),
  );
  return cues.map((cue) => {
    const shown = target.words.filter(({ cueId }) => cueId === cue.id);
    if (shown.length === 0) return cue;
    const { words: timedBefore, ...rest } = cue;
    const before = getCueWords(cue);
    const kept = shown.flatMap((word) => {
      const blank = keptWords.get(word);
      const { text, startMs, endMs } = before[word.cueWordIndex] ?? word;
      return blank ? [{ text, startMs, endMs, ...blank }] : [];
    });
    const [first, ...others] = sortCaptionWords([
      ...kept,
      ...added.filter(({ cueId }) => cueId === cue.id).flatMap(({ words }) => words),
    ]);
    const { leadingSpace, startsLine } = before[shown[0]!.cueWordIndex] ?? {};
    const indices = new Set(shown.map(({ cueWordIndex }) => cueWordIndex));
    const words = sortCaptionWords([
      ...before.filter((_, index) => !indices.has(index)),
      ...(first
        ? [{ ...first, ...(leadingSpace && { leadingSpace }), ...(startsLine && { startsLine }) }]
        : []),
      ...others,
    ]);
    return {
      ...rest,
      text: joinCaptionWords(words),
      ...(timedBefore?.length && words.length > 0 ? { words } : {}),
    };
  });
}

/** Edits the text of a whole cue. */
export function editCueText(cues: CaptionCue[], cueId: string, text: string): CaptionCue[] {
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
  return applyCaptionTextEdit(cues, { words: target }, text);
}
