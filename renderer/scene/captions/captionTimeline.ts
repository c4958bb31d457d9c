import type { CaptionCue, Span } from '../../project/types';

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

/** The stretches during which captions are shown, pauses bridged, with their ends for searching. */
interface ShownStretches {
  stretches: Span[];
  ends: number[];
}

/** Cue lists are replaced, never changed. */
const shownStretches = new WeakMap<readonly CaptionCue[], ShownStretches>();

export function sortCuesByStart<Cue extends CaptionCue>(cues: readonly Cue[]): Cue[] {
  return cues.toSorted((a, b) => a.startMs - b.startMs);
}

function findShownStretches(cues: readonly CaptionCue[]): ShownStretches {
  const known = shownStretches.get(cues);
  if (known) return known;
  const stretches: Span[] = [];
  // One that was just added has no text.
  const shown = cues.filter(({ text }) => text !== '');
  for (const { startMs, endMs } of sortCuesByStart(shown)) {
    const last = stretches.at(-1);
    if (last && startMs - last.endMs < LONGEST_BRIDGED_PAUSE_MS) {
      last.endMs = Math.max(last.endMs, endMs);
    } else {
      stretches.push({ startMs, endMs });
    }
  }
  const found = { stretches, ends: stretches.map(({ endMs }) => endMs) };
  shownStretches.set(cues, found);
  return found;
}

/** The stretch of speech in which a caption shows at this time, both ends included. */
export function findShownStretch(cues: readonly CaptionCue[], timeMs: number): Span | null {
  const { stretches, ends } = findShownStretches(cues);
  const stretch = stretches[firstIndexReaching(ends, timeMs)];
  return stretch && stretch.startMs <= timeMs ? stretch : null;
}
