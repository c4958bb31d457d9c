import { type Film, findPlayedSpans, listPassages, spanOf } from '../../mediaTiming/film';
import type { CaptionCue, CaptionWord, Span } from '../../project/types';
import { groupWords } from '../../scene/captions/captionWords';
import { findShownWords } from '../../scene/captions/filmCaptions';
import { splitAtWords } from '../../scene/captions/splitWideWords';
import { unspacedScript } from '../../scene/lineBreaks';
import {
  bySpan,
  countLetters,
  getCueWords,
  joinCaptionWords,
  moveWords,
  spreadOverFilm,
  timeCueWords,
  trimCaptionWords,
} from './captionWordTimes';

// All times are on the recording's clock. Functions that change nothing return the list they got.

export function sortCaptionCues(cues: readonly CaptionCue[]): CaptionCue[] {
  return [...cues].sort(bySpan);
}

/** As much of a span as others leave around one of its moments, or after it; null for nothing. */
export function findRoomForCue(
  others: readonly Span[],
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
  if (words.length > 0) retimed.words = moveWords(words, cue, retimed, film);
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
  // Where clips are in another order, the rest may be shown elsewhere, and the block would go there.
  const elsewhere = listPassages(film).filter((passage) => !findPlayedSpans(passage, to).length);
  const others = [...cues.filter((other) => other !== cue), ...elsewhere.flat()];
  const isEdgeHeld = isStartHeld || isEndHeld;
  const heldMs = isEdgeHeld ? Math.max(from.startMs, to.startMs) : middleMs;
  const room = findRoomForCue(others, span, heldMs);
  return room ? retimeCaptionCue(cues, cueId, room, film) : cues;
}

/** What stands between two blanks may be a whole sentence. */
function splitUnspacedText(word: CaptionWord): CaptionWord[] {
  if (!unspacedScript.test(word.text)) return [word];
  const { leadingSpace: _, startsLine: __, ...time } = word;
  return splitAtWords(word.text).map((text, index) => ({ ...(index > 0 ? time : word), text }));
}

/** The words of a cue as they are shown, one after another, and those that were cut out. */
function listWordsInOrder(cue: CaptionCue, film: Film): CaptionWord[] {
  const words = timeCueWords(cue, film).flatMap(splitUnspacedText);
  const areShown = findShownWords(film, words);
  const inOrder = groupWords(words.filter((_, index) => areShown[index])).flatMap(
    ({ words: group }) =>
      group.length > 1 ? spreadOverFilm(group, film, group, countLetters) : group,
  );
  return words.map((word, index) => (areShown[index] ? inOrder.shift()! : word));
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
  const words = listWordsInOrder(cue, film);
  const splits = words.slice(1).map((_, index) => {
    const [before, behind] = [words.slice(0, index + 1), words.slice(index + 1)];
    const [{ endMs }, { startMs }] = [spanOf(before), spanOf(behind)];
    return {
      left: { ...cue, endMs, words: before },
      right: { ...cue, startMs, words: behind },
      distance: Math.abs((endMs + startMs) / 2 - sourceMs),
    };
  });
  const [nearest] = splits
    .filter(({ left, right }) => left.endMs <= right.startMs)
    .sort((a, b) => a.distance - b.distance);
  if (!nearest) return cues;
  const { left, right } = nearest;
  const parts = [left, { ...right, id: createCaptionId() }].map((part) => {
    const own = trimCaptionWords(part.words);
    return { ...part, text: joinCaptionWords(own), words: own };
  });
  return sortCaptionCues(cues.flatMap((other) => (other === cue ? parts : [other])));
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
