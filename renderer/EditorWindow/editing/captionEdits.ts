import type { Film } from '../../mediaTiming/film';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import { findShownWords, findWordsInOrder, hasSameTime } from '../../scene/captions/filmCaptions';
import { splitAtWords } from '../../scene/captions/splitWideWords';
import { unspacedScript } from '../../scene/lineBreaks';
import {
  bySpan,
  getCueWords,
  joinCaptionWords,
  keepWordsShown,
  moveWords,
  partSharedTimes,
  timeCueWords,
  trimCaptionWords,
} from './captionWordTimes';

// All times are on the recording's clock. Functions that change nothing return the list they got.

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

function putBlankBefore([first, ...others]: readonly CaptionWord[]): CaptionWord[] {
  return first ? [{ ...first, leadingSpace: true }, ...others] : [];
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
