import { type Film, findMostPlayed } from '../../mediaTiming/film';
import { clamp } from '../../project/clamp';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import { findShownWords, findWordsInOrder, hasSameTime } from '../../scene/captions/filmCaptions';
import { splitAtWords } from '../../scene/captions/splitWideWords';
import { unspacedScript } from '../../scene/lineBreaks';

// All times are on the recording's clock. Functions that change nothing return the list they got.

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

const bySpan = (a: Span, b: Span) => a.startMs - b.startMs || a.endMs - b.endMs;

/** No blank goes before the first word. Between others there may be none, as in Japanese. */
export function trimCaptionWords([first, ...others]: readonly CaptionWord[]): CaptionWord[] {
  if (!first) return [];
  const { leadingSpace: _, startsLine: __, ...word } = first;
  return [word, ...others];
}

function putBlankBefore([first, ...others]: readonly CaptionWord[]): CaptionWord[] {
  return first ? [{ ...first, leadingSpace: true }, ...others] : [];
}

export function sortCaptionCues(cues: readonly CaptionCue[]): CaptionCue[] {
  return [...cues].sort(bySpan);
}

/** As much of a span as other cues leave around one of its moments, or after it; null for nothing. */
export function findRoomForCue(
  others: readonly CaptionCue[],
  span: Span,
  heldMs = span.startMs,
): Span | null {
  const earlier = others.filter((cue) => cue.startMs <= heldMs).map((cue) => cue.endMs);
  const later = others.filter((cue) => cue.startMs > heldMs).map((cue) => cue.startMs);
  const startMs = Math.max(span.startMs, ...earlier);
  const endMs = Math.min(span.endMs, ...later);
  return endMs > startMs ? { startMs, endMs } : null;
}

export function createCaptionId(): string {
  return `caption-${crypto.randomUUID()}`;
}

/**
 * Gives each word its share of the spans, within one of them. When there are fewer milliseconds than
 * words, several words get the same time.
 */
export function spreadWords<Word extends CaptionWord>(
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
function timeCueWords(cue: CaptionCue, film: Film): CaptionWord[] {
  const words = getCueWords(cue);
  return cue.words?.length ? words : spreadOverFilm(words, film, cue);
}

/**
 * Words that were on the screen stay there when a cue's time changes: where the film doesn't play theirs,
 * they share that of the nearest word that is shown, or else what the film plays of the cue.
 */
function keepWordsShown(
  cue: CaptionCue,
  words: readonly CaptionWord[],
  wereShown: readonly boolean[],
  film: Film,
): CaptionWord[] {
  const areShown = findShownWords(film, words);
  const shown = words.filter((_, index) => areShown[index]);
  const lost = words.filter((_, index) => wereShown[index] && !areShown[index]);
  const played = shown.length > 0 ? [] : findMostPlayed(film, cue);
  const spread = played.length > 0 ? spreadWords(lost, played) : [];
  if (shown.length === 0 && spread.length === 0) return [...words];
  const places = new Map(words.map((word, index) => [word, index]));
  return words.map((word, index) => {
    const lostPlace = lost.indexOf(word);
    if (lostPlace < 0) return word;
    if (spread.length > 0) return spread[lostPlace]!;
    const distance = (other: CaptionWord) => Math.abs(places.get(other)! - index);
    const { startMs, endMs } = shown.reduce((nearest, other) =>
      distance(other) < distance(nearest) ? other : nearest,
    );
    return { ...word, startMs, endMs };
  });
}

/** Stretches words from one span to another. Those that share a time still do. */
function moveWords(words: readonly CaptionWord[], from: Span, to: Span): CaptionWord[] {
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

/** Moves or resizes a cue; its words are stretched along. */
export function retimeCaptionCue(
  cues: CaptionCue[],
  cueId: string,
  span: Span,
  film: Film,
): CaptionCue[] {
  const cue = cues.find(({ id }) => id === cueId);
  if (!cue) return cues;
  const words = cue.words?.length ? getCueWords(cue) : [];
  const startMs = Math.max(0, Math.round(span.startMs));
  const endMs = Math.max(startMs + Math.max(1, words.length), Math.round(span.endMs));
  if (startMs === cue.startMs && endMs === cue.endMs) return cues;
  const retimed: CaptionCue = { ...cue, startMs, endMs };
  if (words.length > 0) {
    const wereShown = findShownWords(film, words);
    const moved = moveWords(words, cue, retimed);
    retimed.words = keepWordsShown(retimed, moved, wereShown, film);
  }
  return sortCaptionCues(cues.map((other) => (other === cue ? retimed : other)));
}

/** How the part of a cue that the timeline shows was dragged: times of the recording. */
interface ShownPartChange {
  from: Span;
  to: Span;
  /** What lies under the middle of `to`, which may reach over footage that was cut out. */
  middleMs: number;
}

/**
 * Moves or resizes a cue by the part of it that the timeline shows. What clips have cut away of it
 * stays with it, but covers no other cue, not even where that one is cut away.
 */
export function retimeShownPart(
  cues: CaptionCue[],
  cueId: string,
  { from, to, middleMs }: ShownPartChange,
  film: Film,
): CaptionCue[] {
  const cue = cues.find(({ id }) => id === cueId);
  const isStartHeld = to.startMs === from.startMs;
  const isEndHeld = to.endMs === from.endMs;
  if (!cue || (isStartHeld && isEndHeld)) return cues;
  // Where one edge is dragged alone, the cue itself begins or ends from then on.
  const span = {
    startMs: isEndHeld ? to.startMs : cue.startMs + to.startMs - from.startMs,
    endMs: isStartHeld ? to.endMs : cue.endMs + to.endMs - from.endMs,
  };
  const movedMs = isEndHeld ? to.endMs - 1 : middleMs;
  const heldMs = isStartHeld ? to.startMs : movedMs;
  const others = cues.filter((other) => other !== cue);
  const room = findRoomForCue(others, span, heldMs);
  return room && room.startMs <= heldMs ? retimeCaptionCue(cues, cueId, room, film) : cues;
}

/** What stands between two blanks may be a whole sentence. */
function splitUnspacedText(word: CaptionWord): CaptionWord[] {
  if (!unspacedScript.test(word.text)) return [word];
  const { leadingSpace: _, startsLine: __, ...time } = word;
  return splitAtWords(word.text).map((text, index) => ({ ...(index > 0 ? time : word), text }));
}

/** Words that share a time get their own parts of it. */
function partSharedTimes(words: readonly CaptionWord[], film: Film): CaptionWord[] {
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

/** Splits a cue at the pause between words that is nearest to the time. */
export function splitCaptionCueAt(
  cues: CaptionCue[],
  cueId: string,
  sourceMs: number,
  film: Film,
): CaptionCue[] {
  const cue = cues.find(({ id }) => id === cueId);
  if (!cue) return cues;
  const words = timeCueWords(cue, film).flatMap(splitUnspacedText);
  const parted = partSharedTimes(words, film);
  const inOrder = findWordsInOrder(parted);
  const wereShown = findShownWords(film, words);
  /** Whether a part of the cue has a time at which the film can show its words. */
  const canStand = (from: number, to: number) => {
    const shown = parted.slice(from, to).filter((_, index) => wereShown[from + index]);
    return shown.length === 0 || shown.some((word) => inOrder.has(word));
  };
  let split = { before: 0, distance: Number.POSITIVE_INFINITY };
  for (let before = 1; before < words.length; before++) {
    const [last, next] = [parted[before - 1]!, parted[before]!];
    if (!inOrder.has(last) || !inOrder.has(next)) continue;
    if (!canStand(0, before) || !canStand(before, words.length)) continue;
    const distance = Math.abs((last.endMs + next.startMs) / 2 - sourceMs);
    if (distance < split.distance) split = { before, distance };
  }
  const { before } = split;
  if (before === 0) return cues;
  const take = (from: number, to: number, span: Span, id: string): CaptionCue => {
    const own = words.slice(from, to).map((word, index) => {
      const isParted = hasSameTime(word, words[before - 1]!) && hasSameTime(word, words[before]!);
      return isParted ? parted[from + index]! : word;
    });
    const part = { ...cue, ...span, id, words: trimCaptionWords(own) };
    const kept = keepWordsShown(part, getCueWords(part), wereShown.slice(from, to), film);
    return { ...part, text: joinCaptionWords(kept), words: kept };
  };
  const { endMs } = parted[before - 1]!;
  const { startMs } = parted[before]!;
  const left = take(0, before, { startMs: cue.startMs, endMs }, cue.id);
  const right = take(before, words.length, { startMs, endMs: cue.endMs }, createCaptionId());
  return sortCaptionCues(cues.flatMap((other) => (other === cue ? [left, right] : [other])));
}

/** Joins two neighbours into the first; anything else changes nothing. */
export function mergeCaptionCuePair(
  cues: CaptionCue[],
  firstId: string,
  secondId: string,
  film: Film,
): CaptionCue[] {
  const sorted = sortCaptionCues(cues);
  const index = sorted.findIndex(({ id }) => id === firstId);
  const first = sorted[index];
  const second = sorted[index + 1];
  if (!first || second?.id !== secondId) return cues;
  const added = timeCueWords(second, film);
  const isUnspaced = unspacedScript.test(added[0]?.text ?? '');
  const words = trimCaptionWords([
    ...timeCueWords(first, film),
    ...(isUnspaced ? added : putBlankBefore(added)),
  ]);
  const merged: CaptionCue = {
    ...first,
    endMs: Math.max(first.endMs, second.endMs),
    text: joinCaptionWords(words),
    words,
  };
  return sortCaptionCues(sorted.toSpliced(index, 2, merged));
}

export function removeCaptionCue(cues: CaptionCue[], cueId: string): CaptionCue[] {
  return cues.some(({ id }) => id === cueId)
    ? sortCaptionCues(cues.filter(({ id }) => id !== cueId))
    : cues;
}
