import { type Film, findMostPlayed } from '../../mediaTiming/film';
import { clamp } from '../../project/clamp';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import { findShownWords, hasSameTime } from '../../scene/captions/filmCaptions';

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

export function joinCaptionWords(words: readonly CaptionWord[]): string {
  return words
    .map(({ text, leadingSpace, startsLine }, index) => {
      if (index === 0) return text;
      return `${startsLine ? '\n' : leadingSpace ? ' ' : ''}${text}`;
    })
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
function spreadWords<Word extends CaptionWord>(
  words: readonly Word[],
  spans: readonly Span[],
  measure: (word: Word) => number = () => 1,
): Word[] {
  const totalMs = spans.reduce((sum, { startMs, endMs }) => sum + endMs - startMs, 0);
  const total = words.reduce((sum, word) => sum + measure(word), 0);
  let taken = 0;
  return words.map((word) => {
    const fromMs = (totalMs * taken) / total;
    taken += measure(word);
    const toMs = (totalMs * taken) / total;
    let passedMs = 0;
    const parts = spans.map((span) => {
      const startMs = span.startMs + Math.max(0, fromMs - passedMs);
      const endMs = Math.min(span.endMs, span.startMs + toMs - passedMs);
      passedMs += span.endMs - span.startMs;
      return { span, startMs, endMs };
    });
    const { span, ...part } = parts.reduce((longest, other) =>
      other.endMs - other.startMs > longest.endMs - longest.startMs ? other : longest,
    );
    const startMs = clamp(Math.round(part.startMs), span.startMs, span.endMs - 1);
    return { ...word, startMs, endMs: clamp(Math.round(part.endMs), startMs + 1, span.endMs) };
  });
}

export function distributeWordTimings(text: string, fromMs: number, toMs: number): CaptionWord[] {
  const startMs = Math.max(0, Math.round(fromMs));
  const span = { startMs, endMs: Math.max(startMs + 1, Math.round(toMs)) };
  const words = [...normalizeCaptionText(text).matchAll(/([ \n]?)([^ \n]+)/g)];
  return spreadWords(
    words.map(([, blank = '', word = '']) => ({ text: word, ...span, ...readBlank(blank) })),
    [span],
  );
}

/** The cue's words, each with a time inside it, also when only its text is known. */
export function getCueWords(cue: CaptionCue): CaptionWord[] {
  const timed = (cue.words ?? []).filter((word) => normalizeCaptionText(word.text ?? ''));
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

/** Puts words where the film plays something of a span; where it plays nothing, anywhere in it. */
export function spreadOverFilm<Word extends CaptionWord>(
  words: readonly Word[],
  film: Film,
  span: Span,
  measure?: (word: Word) => number,
): Word[] {
  const played = findMostPlayed(film, span);
  return spreadWords(words, played.length > 0 ? played : [span], measure);
}

/** Words that were only typed get times that the film plays. */
export function timeCueWords(cue: CaptionCue, film: Film): CaptionWord[] {
  const words = getCueWords(cue);
  return cue.words?.length ? words : spreadOverFilm(words, film, cue);
}

/** The place of the shown word that is nearest to a place; of two as near ones, the first. */
export function findNearestShown(areShown: readonly boolean[], place: number): number | undefined {
  const distance = (index: number) => Math.abs(index - place);
  const [nearest] = [...areShown.keys()]
    .filter((index) => areShown[index])
    .sort((a, b) => distance(a) - distance(b) || a - b);
  return nearest;
}

/**
 * Words that were on the screen stay there when a cue's time changes: where the film doesn't play theirs,
 * they share that of the nearest word that is shown, or else what the film plays of the cue.
 */
export function keepWordsShown(
  cue: CaptionCue,
  words: readonly CaptionWord[],
  wereShown: readonly boolean[],
  film: Film,
): CaptionWord[] {
  const areShown = findShownWords(film, words);
  if (!areShown.includes(true)) {
    const played = findMostPlayed(film, cue);
    if (played.length === 0) return [...words];
    const spread = spreadWords(
      words.filter((_, index) => wereShown[index]),
      played,
    );
    return words.map((word, index) => (wereShown[index] ? spread.shift()! : word));
  }
  return words.map((word, index) => {
    if (areShown[index] || !wereShown[index]) return word;
    const { startMs, endMs } = words[findNearestShown(areShown, index)!]!;
    return { ...word, startMs, endMs };
  });
}

/** Stretches words from one span to another. Those that share a time still do. */
export function moveWords(words: readonly CaptionWord[], from: Span, to: Span): CaptionWord[] {
  const scale = (to.endMs - to.startMs) / (from.endMs - from.startMs);
  const move = (ms: number) => Math.round(to.startMs + (ms - from.startMs) * scale);
  const moved = new Map<string, Span>();
  const keyOf = ({ startMs, endMs }: Span) => `${startMs}-${endMs}`;
  const times = [...new Map(words.map((word) => [keyOf(word), word])).values()].sort(bySpan);
  let earliestMs = to.startMs;
  for (const [index, time] of times.entries()) {
    // Every word after this one needs a millisecond too.
    const latestMs = to.endMs - (times.length - index);
    const startMs = clamp(move(time.startMs), earliestMs, latestMs);
    earliestMs = clamp(move(time.endMs), startMs + 1, latestMs + 1);
    moved.set(keyOf(time), { startMs, endMs: earliestMs });
  }
  return words.map((word) => ({ ...word, ...moved.get(keyOf(word)) }));
}

/** Words that share a time get their own parts of it. */
export function partSharedTimes(words: readonly CaptionWord[], film: Film): CaptionWord[] {
  const parted = new Map<CaptionWord, CaptionWord>();
  for (const word of words) {
    if (parted.has(word)) continue;
    const group = words.filter((other) => hasSameTime(other, word));
    const parts = group.length > 1 ? spreadOverFilm(group, film, word, measureWord) : group;
    for (const [index, part] of parts.entries()) parted.set(group[index]!, part);
  }
  return words.map((word) => parted.get(word)!);
}

const measureWord = ({ text }: CaptionWord) => text.length;
