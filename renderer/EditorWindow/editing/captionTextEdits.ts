import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import type { CaptionEditTarget } from '../../scene/captions/layoutCaptions';
import {
  type Blank,
  distributeWordTimings,
  getCueWords,
  joinCaptionWords,
  normalizeCaptionText,
  readBlank,
  sortCaptionWords,
  unspacedScript,
} from './captionEdits';

type TargetWord = CaptionEditTarget['words'][number];

/** What an edit has made of the words of a target. */
interface TextChange {
  /** Words that still stand there, with what stands before them now. */
  kept: Map<TargetWord, Blank>;
  /** Those between them, and the text that replaces them. */
  replaced: readonly TargetWord[];
  text: string;
}

/** Most edits mend a word or two. All others keep their times, by which cuts leave them out. */
function findChange(words: readonly TargetWord[], text: string): TextChange {
  const isBorder = (at: number, word: string) =>
    !/\S/.test(text[at] ?? '') || unspacedScript.test(word);
  const kept = new Map<TargetWord, Blank>();
  let first = 0;
  let from = 0;
  const starts: number[] = [];
  for (; first < words.length; first++) {
    const word = words[first]!;
    const start = from + text.slice(from).search(/\S|$/);
    const end = start + word.text.length;
    if (!text.startsWith(word.text, start) || !isBorder(end, word.text)) break;
    kept.set(word, readBlank(text.slice(from, start)));
    starts.push(from);
    from = end;
  }
  let last = words.length;
  let to = text.length;
  while (last > first) {
    const word = words[last - 1]!;
    const start = to - word.text.length;
    if (start < from || !text.endsWith(word.text, to) || !isBorder(start - 1, word.text)) break;
    const end = from + text.slice(from, start).trimEnd().length;
    kept.set(word, readBlank(text.slice(end, start)));
    to = end;
    last--;
  }
  // What was only added gets a part of the time of its neighbour.
  if (first === last && from < to) {
    const neighbour = words[first > 0 ? --first : last++]!;
    kept.delete(neighbour);
    if (first < starts.length) from = starts[first]!;
    else to += text.slice(to).indexOf(neighbour.text) + neighbour.text.length;
  }
  return { kept, replaced: words.slice(first, last), text: text.slice(from, to) };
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

/** The new words by cue, each with a time at which the replaced ones are spoken. */
function timeNewWords({ replaced, text }: TextChange): Map<string, CaptionWord[]> {
  const stretches = findStretches(replaced);
  const words = text.match(/\s*\S+/g) ?? [];
  const shares = shareWords(
    words.length,
    stretches.map(({ startMs, endMs }) => endMs - startMs),
  );
  const timed = new Map<string, CaptionWord[]>();
  let handedOut = 0;
  for (const [index, { cueId, startMs, endMs }] of stretches.entries()) {
    const own = words.slice(handedOut, handedOut + shares[index]!);
    handedOut += own.length;
    const [first, ...others] = distributeWordTimings(own.join(''), startMs, endMs);
    if (!first) continue;
    const blank = readBlank(own[0]!.slice(0, own[0]!.search(/\S/)));
    timed.set(cueId, [...(timed.get(cueId) ?? []), { ...first, ...blank }, ...others]);
  }
  return timed;
}

/** Replaces the words of a target, which may reach over several cues, with a new text. */
export function applyCaptionTextEdit(
  cues: CaptionCue[],
  target: Pick<CaptionEditTarget, 'words'>,
  text: string,
): CaptionCue[] {
  const typed = normalizeCaptionText(text);
  if (typed === '' || target.words.length === 0) return cues;
  const change = findChange(target.words, typed);
  const added = timeNewWords(change);
  return cues.map((cue) => {
    const shown = target.words.filter(({ cueId }) => cueId === cue.id);
    if (shown.length === 0) return cue;
    const { words: timedBefore, ...rest } = cue;
    const before = getCueWords(cue);
    const kept = shown.flatMap((word) => {
      const blank = change.kept.get(word);
      const { text, startMs, endMs } = before[word.cueWordIndex] ?? word;
      return blank ? [{ text, startMs, endMs, ...blank }] : [];
    });
    const [first, ...others] = sortCaptionWords([...kept, ...(added.get(cue.id) ?? [])]);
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
