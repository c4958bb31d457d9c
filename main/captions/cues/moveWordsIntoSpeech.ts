import type { CaptionCue, CaptionWord } from '../../../bridge/records/captions';
import { countLetters, type SilenceSpan } from './captionText';

type Span = Pick<CaptionWord, 'startMs' | 'endMs'>;

/** Shorter bits between two silences are taken for noise, unless a word as short as "Cut!" fits in. */
const SHORTEST_SPEECH_MS = 150;
const LEAST_MS_PER_LETTER = 20;
/** A segment's mark may lie this far within the speech of its neighbour. */
const MARK_TOLERANCE_MS = 300;
/** A word that has less than this part of the time that its length asks for was moved by mistake. */
const LEAST_SHARE = 0.3;
/** Such words are given time of their neighbours until they have this part. */
const FAIR_SHARE = 0.8;

const lengthOf = ({ startMs, endMs }: Span) => Math.max(0, endMs - startMs);
const overlap = (a: Span, b: Span): Span => ({
  startMs: Math.max(a.startMs, b.startMs),
  endMs: Math.min(a.endMs, b.endMs),
});

/** What the silences, which are in time order, leave of a segment, without the speech of its neighbours. */
function findSpeech(segment: Span, letters: number, silences: readonly SilenceSpan[]): Span[] {
  const shortestMs = Math.min(SHORTEST_SPEECH_MS, LEAST_MS_PER_LETTER * letters);
  const speech: (Span & { isOwn: boolean })[] = [];
  let cursor = 0;
  for (const { startMs, endMs } of [...silences, { startMs: segment.endMs, endMs: Infinity }]) {
    const sound = { startMs: cursor, endMs: startMs };
    const part = overlap(sound, segment);
    const isOwn = lengthOf(part) > MARK_TOLERANCE_MS || 2 * lengthOf(part) > lengthOf(sound);
    if (lengthOf(part) >= shortestMs) speech.push({ ...part, isOwn });
    cursor = Math.max(cursor, endMs);
  }
  const own = speech.filter(({ isOwn }) => isOwn);
  return own.length > 0 ? own : speech;
}

/**
 * The first word that belongs behind a pause. Words that lie in the pause are divided so that they are
 * spoken equally fast before and after it.
 */
function findSplit(words: readonly CaptionWord[], before: Span, after: Span): number {
  const touches = (span: Span) => (word: CaptionWord) => lengthOf(overlap(word, span)) > 0;
  const earliest = words.findLastIndex(touches(before)) + 1;
  const firstBehind = words.findIndex(touches(after));
  const latest = firstBehind < 0 ? words.length : firstBehind;
  let best = { split: Math.min(earliest, latest), difference: Number.POSITIVE_INFINITY };
  for (let split = best.split; split <= latest; split++) {
    const paceBefore = countLetters(words.slice(0, split)) / lengthOf(before);
    const paceAfter = countLetters(words.slice(split)) / lengthOf(after);
    const difference = Math.abs(paceBefore - paceAfter);
    if (difference < best.difference) best = { split, difference };
  }
  return best.split;
}

/** Puts words into one stretch of speech; those that lie outside share the time of their neighbours. */
function fitWords(words: readonly CaptionWord[], speech: Span): CaptionWord[] {
  const msPerLetter = lengthOf(speech) / countLetters(words);
  const fitted = words.map((word) => {
    const startMs = Math.min(Math.max(word.startMs, speech.startMs), speech.endMs);
    return { ...word, startMs, endMs: Math.min(Math.max(word.endMs, startMs), speech.endMs) };
  });
  const isShort = (index: number) =>
    lengthOf(fitted[index]!) < lengthOf(words[index]!) &&
    lengthOf(fitted[index]!) < LEAST_SHARE * msPerLetter * words[index]!.text.length;
  for (let index = 0; index < fitted.length; index++) {
    if (!isShort(index)) continue;
    let from = index;
    let to = index + 1;
    const room = (): Span => ({
      startMs: fitted[from - 1]?.endMs ?? speech.startMs,
      endMs: fitted[to]?.startMs ?? speech.endMs,
    });
    while (
      (from > 0 || to < fitted.length) &&
      lengthOf(room()) < FAIR_SHARE * msPerLetter * countLetters(fitted.slice(from, to))
    ) {
      const [earlier, later] = [fitted[from - 1], fitted[to]];
      if (!later || (earlier && lengthOf(earlier) > lengthOf(later))) from--;
      else to++;
    }
    shareTime(fitted, from, to, room());
    index = to - 1;
  }
  return fitted;
}

function shareTime(words: CaptionWord[], from: number, to: number, { startMs, endMs }: Span) {
  const group = words.slice(from, to);
  const letters = countLetters(group);
  const timeAt = (count: number) => Math.round(startMs + ((endMs - startMs) * count) / letters);
  let taken = 0;
  for (const [index, word] of group.entries()) {
    const end = taken + word.text.length;
    words[from + index] = { ...word, startMs: timeAt(taken), endMs: timeAt(end) };
    taken = end;
  }
}

function placeWords(words: readonly CaptionWord[], speech: readonly Span[]): CaptionWord[] {
  const [first, second] = speech;
  if (!first || words.length === 0) return [];
  if (!second) return fitWords(words, first);
  const split = findSplit(words, first, second);
  return [
    ...fitWords(words.slice(0, split), first),
    ...placeWords(words.slice(split), speech.slice(1)),
  ];
}

/**
 * The runtime lets a segment's words begin in the pause before it, or end in the one behind. Here they
 * get times at which somebody speaks. A segment that lies wholly in a long silence was never said; one in a
 * short silence may have been said quietly.
 */
export function moveWordsIntoSpeech(
  { startMs, endMs, words = [] }: CaptionCue,
  silences: readonly SilenceSpan[],
  longSilenceMs: number,
): CaptionWord[] {
  const span = {
    startMs: Math.min(startMs, ...words.map((word) => word.startMs)),
    endMs: Math.max(endMs, ...words.map((word) => word.endMs)),
  };
  const near = silences.filter(
    (silence) => silence.startMs < span.endMs && silence.endMs > span.startMs,
  );
  const speech = findSpeech(span, countLetters(words), silences);
  const isQuiet = speech.length === 0 && near.every((silence) => lengthOf(silence) < longSilenceMs);
  return near.length === 0 || isQuiet ? words : placeWords(words, speech);
}
