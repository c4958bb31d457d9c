import { type Film, findMostPlayed, spanOf } from '../../mediaTiming/film';
import { clamp } from '../../project/clamp';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import { findShownWords } from '../../scene/captions/filmCaptions';

// The words of a caption stand in the order of its text, and their times, which are those of the recording,
// are made to fit it. Several words may share a time.

/**
 * What is left of blanks are " " and line breaks between words, and within them those that hold the parts
 * of "100 €" together.
 */
export function normalizeCaptionText(text: string): string {
  return text
    .trim()
    .replace(/\s*\n\s*/g, '\n')
    .replace(/[^\S\n\u00A0\u202F]+/g, ' ');
}

/** What stands before a word. */
export type Blank = Pick<CaptionWord, 'leadingSpace' | 'startsLine'>;

/** What a word has to say of the blank before it. */
export function readBlank(blank: string): Blank {
  return {
    ...(blank !== '' && { leadingSpace: true }),
    ...(blank.includes('\n') && { startsLine: true }),
  };
}

/** Words that have no times yet. */
export function readWords(text: string): (Blank & { text: string })[] {
  return Array.from(text.matchAll(/([ \n]*)([^ \n]+)/g), ([, blank = '', word = '']) => ({
    text: word,
    ...readBlank(blank),
  }));
}

export const writeBlank = (word: Blank | undefined) =>
  word?.startsLine ? '\n' : word?.leadingSpace ? ' ' : '';

export function joinCaptionWords(words: readonly CaptionWord[]): string {
  return words
    .map((word) => writeBlank(word) + word.text)
    .join('')
    .trim();
}

export const bySpan = (a: Span, b: Span) => a.startMs - b.startMs || a.endMs - b.endMs;

/** No blank goes before the first word. Between others there may be none, as in Japanese. */
export function trimCaptionWords([first, ...others]: readonly CaptionWord[]): CaptionWord[] {
  if (!first) return [];
  const { leadingSpace: _, startsLine: __, ...word } = first;
  return [word, ...others];
}

/**
 * Gives each word its share of the spans, within one of them. When there are fewer milliseconds than
 * words, several words get the same time.
 */
function spreadWords<Word extends object>(
  words: readonly Word[],
  spans: readonly Span[],
  measure: (word: Word) => number = () => 1,
): (Word & Span)[] {
  const totalMs = spans.reduce((sum, { startMs, endMs }) => sum + endMs - startMs, 0);
  const total = words.reduce((sum, word) => sum + measure(word), 0);
  let taken = 0;
  return words.map((word) => {
    const fromMs = (totalMs * taken) / total;
    taken += measure(word);
    const toMs = (totalMs * taken) / total;
    let passedMs = 0;
    const span = spans.find(({ startMs, endMs }) => {
      passedMs += endMs - startMs;
      return passedMs > (fromMs + toMs) / 2;
    })!;
    const move = (ms: number) => Math.round(span.endMs + ms - passedMs);
    const startMs = clamp(move(fromMs), span.startMs, span.endMs - 1);
    return { ...word, startMs, endMs: clamp(move(toMs), startMs + 1, span.endMs) };
  });
}

export function distributeWordTimings(text: string, fromMs: number, toMs: number): CaptionWord[] {
  const startMs = Math.max(0, Math.round(fromMs));
  const span = { startMs, endMs: Math.max(startMs + 1, Math.round(toMs)) };
  return spreadWords(readWords(normalizeCaptionText(text)), [span]);
}

/** The cue's words, each with a time inside it, also when only its text is known. */
export function getCueWords(cue: CaptionCue): CaptionWord[] {
  const timed = (cue.words ?? []).filter(({ text }) => normalizeCaptionText(text));
  const words = timed.length > 0 ? timed : distributeWordTimings(cue.text, cue.startMs, cue.endMs);
  return words.map(({ text, startMs, endMs, leadingSpace, startsLine }) => {
    const start = clamp(Math.round(startMs), cue.startMs, cue.endMs - 1);
    return {
      text: normalizeCaptionText(text),
      startMs: start,
      endMs: clamp(Math.round(endMs), start + 1, cue.endMs),
      ...(leadingSpace && { leadingSpace }),
      ...(startsLine && { startsLine }),
    };
  });
}

/** Puts words around the times of others, where the film plays something; if it plays nothing, anywhere. */
export function spreadOverFilm<Word extends object>(
  words: readonly Word[],
  film: Film,
  times: readonly Span[],
  measure?: (word: Word) => number,
): (Word & Span)[] {
  const played = findMostPlayed(film, times);
  return spreadWords(words, played.length > 0 ? played : [spanOf(times)], measure);
}

export const countLetters = ({ text }: Pick<CaptionWord, 'text'>) => text.length;

/** Words that were only typed get the times at which the film shows them. */
export function timeCueWords(cue: CaptionCue, film: Film): CaptionWord[] {
  const words = getCueWords(cue);
  return cue.words?.length ? words : spreadOverFilm(words, film, [cue]);
}

/**
 * Stretches the words of a cue from one span to another. Those that were shown still are: where clips have cut
 * something out of the new span, they share the time of a word beside them.
 */
export function moveWords(
  words: readonly CaptionWord[],
  from: Span,
  to: Span,
  film: Film,
): CaptionWord[] {
  const scale = (to.endMs - to.startMs) / (from.endMs - from.startMs);
  const move = (ms: number) => Math.round(to.startMs + (ms - from.startMs) * scale);
  let earliestMs = to.startMs;
  const moved = words.map((word, index) => {
    // Several may share a time; all others stay apart, however short they become.
    if (index > 0 && word.startMs < words[index - 1]!.endMs) earliestMs = to.startMs;
    const startMs = clamp(move(word.startMs), earliestMs, to.endMs - 1);
    earliestMs = clamp(move(word.endMs), startMs + 1, to.endMs);
    return { ...word, startMs, endMs: earliestMs };
  });
  const wereShown = findShownWords(film, words);
  const areShown = findShownWords(film, moved);
  const isShown = (_: CaptionWord, index: number) => areShown[index];
  return moved.map((word, index) => {
    if (areShown[index] || !wereShown[index]) return word;
    const beside = moved.slice(0, index).findLast(isShown) ?? moved.find(isShown);
    const { startMs, endMs } = beside ?? spreadOverFilm([word], film, [to])[0]!;
    return { ...word, startMs, endMs };
  });
}
