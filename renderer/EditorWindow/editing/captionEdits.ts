import { clamp } from '../../project/clamp';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import { splitAtWords, timeParts } from '../../scene/captions/splitWideWords';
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
export function sortCaptionWords(words: readonly CaptionWord[]): CaptionWord[] {
  return [...words].sort(bySpan).map(({ leadingSpace, startsLine, ...word }, index) => ({
    ...word,
    ...(index > 0 && leadingSpace && { leadingSpace }),
    ...(index > 0 && startsLine && { startsLine }),
  }));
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
 * When there are fewer milliseconds than words, several words get the same time, so that none
 * leaves the span.
 */
export function distributeWordTimings(text: string, fromMs: number, toMs: number): CaptionWord[] {
  const words = [...normalizeCaptionText(text).matchAll(/([ \n]?)([^ \n]+)/g)];
  const start = Math.max(0, Math.round(fromMs));
  const end = Math.max(start + 1, Math.round(toMs));
  const edge = (index: number) => Math.round(start + ((end - start) * index) / words.length);
  return words.map(([, blank = '', word = ''], index) => {
    const startMs = clamp(edge(index), start, end - 1);
    const endMs = clamp(edge(index + 1), startMs + 1, end);
    return { text: word, startMs, endMs, ...readBlank(blank) };
  });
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

/** Moves or resizes a cue; its words are stretched along. */
export function retimeCaptionCue(cues: CaptionCue[], cueId: string, span: Span): CaptionCue[] {
  const cue = cues.find(({ id }) => id === cueId);
  if (!cue) return cues;
  const words = cue.words?.length ? getCueWords(cue) : [];
  const startMs = Math.max(0, Math.round(span.startMs));
  const endMs = Math.max(startMs + Math.max(1, words.length), Math.round(span.endMs));
  if (startMs === cue.startMs && endMs === cue.endMs) return cues;

  const scale = (endMs - startMs) / (cue.endMs - cue.startMs);
  const move = (ms: number) => Math.round(startMs + (ms - cue.startMs) * scale);
  const moved: CaptionWord[] = [];
  words.forEach((word, index) => {
    // Every word after this one needs a millisecond too.
    const latestStartMs = endMs - (words.length - index);
    const start = clamp(move(word.startMs), moved.at(-1)?.endMs ?? startMs, latestStartMs);
    const end = clamp(move(word.endMs), start + 1, latestStartMs + 1);
    moved.push({ ...word, startMs: start, endMs: end });
  });
  const sorted = sortCaptionWords(moved);
  const retimed: CaptionCue = {
    ...cue,
    startMs,
    endMs,
    ...(sorted.length > 0 ? { text: joinCaptionWords(sorted), words: sorted } : {}),
  };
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
  return room && room.startMs <= heldMs ? retimeCaptionCue(cues, cueId, room) : cues;
}

/** What stands between two blanks may be a whole sentence. */
function splitUnspacedText(word: CaptionWord): CaptionWord[] {
  if (!unspacedScript.test(word.text)) return [word];
  const [first, ...others] = timeParts(word, splitAtWords(word.text));
  return [{ ...word, ...first }, ...others];
}

/** Splits a cue at the pause between words that is nearest to the time. */
export function splitCaptionCueAt(
  cues: CaptionCue[],
  cueId: string,
  sourceMs: number,
): CaptionCue[] {
  const cue = cues.find(({ id }) => id === cueId);
  const words = cue ? getCueWords(cue).flatMap(splitUnspacedText) : [];
  if (!cue || words.length < 2) return cues;
  let split = { before: 1, distance: Number.POSITIVE_INFINITY };
  for (let before = 1; before < words.length; before++) {
    const middle = (words[before - 1]!.endMs + words[before]!.startMs) / 2;
    const distance = Math.abs(middle - sourceMs);
    if (distance < split.distance) split = { before, distance };
  }
  const leftWords = sortCaptionWords(words.slice(0, split.before));
  const rightWords = sortCaptionWords(words.slice(split.before));
  const left: CaptionCue = {
    ...cue,
    endMs: words[split.before - 1]!.endMs,
    text: joinCaptionWords(leftWords),
    words: leftWords,
  };
  const right: CaptionCue = {
    ...cue,
    id: createCaptionId(),
    startMs: words[split.before]!.startMs,
    text: joinCaptionWords(rightWords),
    words: rightWords,
  };
  return sortCaptionCues(cues.flatMap((other) => (other === cue ? [left, right] : [other])));
}

/** Joins two neighbours into the first; anything else changes nothing. */
export function mergeCaptionCuePair(
  cues: CaptionCue[],
  firstId: string,
  secondId: string,
): CaptionCue[] {
  const sorted = sortCaptionCues(cues);
  const index = sorted.findIndex(({ id }) => id === firstId);
  const first = sorted[index];
  const second = sorted[index + 1];
  if (!first || second?.id !== secondId) return cues;
  const added = getCueWords(second);
  const isUnspaced = unspacedScript.test(added[0]?.text ?? '');
  const words = sortCaptionWords([
    ...getCueWords(first),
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
