import { clamp } from '../../project/clamp';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import type { CaptionEditTarget } from '../../scene/captions/layoutCaptions';
import { splitAtWords, timeParts } from '../../scene/captions/splitWideWords';

// All times are on the recording's clock. Functions that change nothing return the list they got.

export function normalizeCaptionText(text: string): string {
  return text.trim().replace(/\s+/g, ' ');
}

const splitWords = (text: string) => normalizeCaptionText(text).split(' ').filter(Boolean);

export function joinCaptionWords(words: readonly CaptionWord[]): string {
  return words
    .map((word, index) => (index > 0 && word.leadingSpace ? ` ${word.text}` : word.text))
    .join('')
    .trim();
}

const bySpan = (a: Span, b: Span) => a.startMs - b.startMs || a.endMs - b.endMs;

/** No blank goes before the first word. Between others there may be none, as in Japanese. */
function sortCaptionWords(words: readonly CaptionWord[]): CaptionWord[] {
  return [...words]
    .sort(bySpan)
    .map(({ leadingSpace, ...word }, index) =>
      index > 0 && leadingSpace ? { ...word, leadingSpace } : word,
    );
}

function putBlankBefore([first, ...others]: readonly CaptionWord[]): CaptionWord[] {
  return first ? [{ ...first, leadingSpace: true }, ...others] : [];
}

/** Scripts without blanks between words. */
const unspacedScript =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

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
  const words = splitWords(text);
  const start = Math.max(0, Math.round(fromMs));
  const end = Math.max(start + 1, Math.round(toMs));
  const edge = (index: number) => Math.round(start + ((end - start) * index) / words.length);
  return words.map((word, index) => {
    const startMs = clamp(edge(index), start, end - 1);
    return {
      text: word,
      startMs,
      endMs: clamp(edge(index + 1), startMs + 1, end),
      ...(index > 0 ? { leadingSpace: true } : {}),
    };
  });
}

/** The cue's words, each with a time inside it, also when only its text is known. */
export function getCueWords(cue: CaptionCue): CaptionWord[] {
  const timed = (cue.words ?? []).filter((word) => normalizeCaptionText(word.text ?? ''));
  const words = timed.length > 0 ? timed : distributeWordTimings(cue.text, cue.startMs, cue.endMs);
  return words.map(({ text, startMs, endMs, leadingSpace }) => {
    const start = clamp(Math.round(startMs), cue.startMs, cue.endMs - 1);
    return {
      text: normalizeCaptionText(text),
      startMs: start,
      endMs: clamp(Math.round(endMs), start + 1, cue.endMs),
      ...(leadingSpace ? { leadingSpace: true } : {}),
    };
  });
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

/** Replaces the words of a target, which may reach over several cues, with a new text. */
export function applyCaptionTextEdit(
  cues: CaptionCue[],
  target: Pick<CaptionEditTarget, 'words'>,
  text: string,
): CaptionCue[] {
  const newWords = splitWords(text);
  if (newWords.length === 0 || target.words.length === 0) return cues;
  const targetByCue = new Map<string, CaptionEditTarget['words']>();
  for (const word of target.words) {
    targetByCue.set(word.cueId, [...(targetByCue.get(word.cueId) ?? []), word]);
  }
  const touched = cues.filter((cue) => targetByCue.has(cue.id));
  const stretches = touched.map((cue): Span => {
    const words = targetByCue.get(cue.id)!;
    return {
      startMs: Math.min(...words.map((word) => word.startMs)),
      endMs: Math.max(...words.map((word) => word.endMs)),
    };
  });
  const shares = shareWords(
    newWords.length,
    stretches.map((stretch) => stretch.endMs - stretch.startMs),
  );

  const edited = new Map<CaptionCue, CaptionCue>();
  let handedOut = 0;
  touched.forEach((cue, index) => {
    const own = newWords.slice(handedOut, handedOut + shares[index]!);
    handedOut += own.length;
    const replaced = new Set(targetByCue.get(cue.id)!.map((word) => word.cueWordIndex));
    const { startMs, endMs } = stretches[index]!;
    const before = getCueWords(cue);
    const added = distributeWordTimings(own.join(' '), startMs, endMs);
    const hasBlankBefore = before[Math.min(...replaced)]?.leadingSpace;
    const words = sortCaptionWords([
      ...before.filter((_, wordIndex) => !replaced.has(wordIndex)),
      ...(hasBlankBefore ? putBlankBefore(added) : added),
    ]);
    const { words: timedBefore, ...rest } = cue;
    edited.set(cue, {
      ...rest,
      text: joinCaptionWords(words),
      ...(timedBefore?.length && words.length > 0 ? { words } : {}),
    });
  });
  return edited.size === 0 ? cues : cues.map((cue) => edited.get(cue) ?? cue);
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
