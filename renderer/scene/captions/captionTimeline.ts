import type { CaptionCue, Span } from '../../project/types';
import type { FilmCaption } from './filmCaptions';

/** Between two cues with a shorter pause the caption stays on the screen. */
const LONGEST_BRIDGED_PAUSE_MS = 500;

/** The index of the first of the ascending numbers that is at least (or above) the value. */
export function firstIndexReaching(ascending: ArrayLike<number>, value: number): number {
  let low = 0;
  let high = ascending.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (ascending[middle]! < value) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** A time during which captions are shown without a pause. */
export interface ShownStretch extends Span {
  /** In time order. */
  cues: FilmCaption[];
  isLast: boolean;
}

/** With their ends for searching. */
interface ShownStretches {
  stretches: ShownStretch[];
  ends: number[];
}

/** Cue lists are replaced, never changed. */
const shownStretches = new WeakMap<readonly CaptionCue[], ShownStretches>();

export function sortCuesByStart<Cue extends CaptionCue>(cues: readonly Cue[]): Cue[] {
  return cues.toSorted((a, b) => a.startMs - b.startMs);
}

function findShownStretches(cues: readonly FilmCaption[]): ShownStretches {
  const known = shownStretches.get(cues);
  if (known) return known;
  const stretches: ShownStretch[] = [];
  // One that was just added has no text.
  const shown = cues.filter(({ text }) => text !== '');
  for (const cue of sortCuesByStart(shown)) {
    const { startMs, endMs } = cue;
    const last = stretches.at(-1);
    if (last && startMs - last.endMs < LONGEST_BRIDGED_PAUSE_MS) {
      last.endMs = Math.max(last.endMs, endMs);
      last.cues.push(cue);
    } else {
      if (last) last.isLast = false;
      stretches.push({ startMs, endMs, cues: [cue], isLast: true });
    }
  }
  const found = { stretches, ends: stretches.map(({ endMs }) => endMs) };
  shownStretches.set(cues, found);
  return found;
}

export function listShownStretches(cues: readonly FilmCaption[]): readonly ShownStretch[] {
  return findShownStretches(cues).stretches;
}

/** The stretch of speech in which a caption shows at this time, both ends included. */
export function findShownStretch(
  cues: readonly FilmCaption[],
  timeMs: number,
): ShownStretch | null {
  const { stretches, ends } = findShownStretches(cues);
  const stretch = stretches[firstIndexReaching(ends, timeMs)];
  return stretch && stretch.startMs <= timeMs ? stretch : null;
}
