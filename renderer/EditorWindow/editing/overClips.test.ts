/*
 * Drives 300 seeded chains of up to ten random clip edits and checks after each applied edit that
 * the zooms, texts and blurs still cover the same footage. Each chain carries one set of lists
 * along: an edit returns only the lists it changed, and these are laid over the previous state.
 * Cover is compared in recording time, so moving a clip or changing its speed doesn't by itself
 * count as a difference. The text collected on the way names the seed and the clip positions after
 * each edit, so that a failing chain can be replayed.
 */
import { expect, test } from 'vitest';
import {
  getClipSourceEndMs,
  getClipSourceStartMs,
  getClipSpeed,
  sortByStartMs,
} from '../../mediaTiming/clips';
import type { ClipRegion, Span } from '../../project/types';
import { EMPTY_TIMELINE } from '../document/timelineStore';
import { type ClipEditLists, changeClipSpan, changeClipSpeed, splitClipAt } from './clipEdits';
import { createAnnotation, createZoom } from './regionEdits';

const RECORDING_MS = 60_000;

function createEdit(): ClipEditLists {
  const over = { start: 20_000, end: 26_000 };
  return {
    clipRegions: [{ id: 'clip-1', startMs: 0, endMs: RECORDING_MS, speed: 1 }],
    zoomRegions: [createZoom('zoom-1', over, { cx: 0.5, cy: 0.5 })],
    annotationRegions: [
      createAnnotation('annotation-1', over, 1, 0),
      { ...createAnnotation('annotation-2', over, 2, 1), type: 'blur' },
    ],
    speedRegions: [],
    audioRegions: [],
    cutOffRegions: EMPTY_TIMELINE.cutOffRegions,
    sourceAudioTrackSettingsByClip: {},
  };
}

/** Always the same numbers for a seed, each below the given one. */
function createRandom(seed: number) {
  let state = (seed * 2_654_435_761) % 2 ** 32;
  return (below: number) => {
    // The product stays below 2 ** 53, so every step is exact integer arithmetic.
    state = (state * 1_664_525 + 1_013_904_223) % 2 ** 32;
    return Math.floor((below * state) / 2 ** 32);
  };
}

/** Splits, moves, trims or speeds up a clip, as the timeline allows it; null where it can't be done. */
function changeSomeClip(
  edit: ClipEditLists,
  random: (below: number) => number,
  createClipId: () => string,
): Partial<ClipEditLists> | null | undefined {
  // Each draw advances the shared state, so adding or reordering draws gives every seed another
  // chain.
  const clip = edit.clipRegions[random(edit.clipRegions.length)]!;
  const { id, startMs, endMs } = clip;
  const others = edit.clipRegions.filter((other) => other !== clip);
  const changeSpan = (start: number, end: number) => {
    const isFree = others.every((other) => other.endMs <= start || end <= other.startMs);
    return isFree && end - start >= 100 ? changeClipSpan(edit, id, { start, end }) : null;
  };
  const speed = getClipSpeed(clip);
  // The earliest start for which there is still footage. A clip at 10000 with source start 4000
  // and speed 2 has 4000 / 2 = 2000 ms in reserve, which gives 8000. Rounding up keeps it from
  // reaching before the recording.
  const firstMs = Math.max(0, Math.ceil(startMs - getClipSourceStartMs(clip) / speed));
  const lastMs = Math.floor(endMs + (RECORDING_MS - getClipSourceEndMs(clip)) / speed);
  const filmEndMs = Math.max(...edit.clipRegions.map((each) => each.endMs));
  switch (random(5)) {
    case 0:
      return splitClipAt(edit, startMs + random(endMs - startMs), createClipId)?.lists;
    // Half of the moves go behind the last clip, touching it or 500 ms away; the others try any
    // start and come to nothing where another clip is in the way.
    case 1: {
      const start = random(2) ? filmEndMs + random(2) * 500 : random(filmEndMs);
      return changeSpan(start, start + endMs - startMs);
    }
    case 2: {
      const changed = changeClipSpeed(edit, id, [0.5, 1, 2, 3][random(4)]!);
      return changed?.status === 'changed' ? changed.lists : null;
    }
    // Shifts the start by -1000 to 2999 ms, so trimming is more frequent than extending.
    case 3:
      return changeSpan(Math.max(firstMs, startMs + random(4000) - 1000), endMs);
    default:
      return changeSpan(startMs, Math.min(lastMs, endMs + random(4000) - 3000));
  }
}

/** The footage of a clip that lies under the regions, in ms of the recording. */
const findCovered = (regions: readonly Span[], clip: ClipRegion): Span[] =>
  regions
    .filter(({ startMs, endMs }) => startMs < clip.endMs && clip.startMs < endMs)
    .map((region) => {
      // With a clip at 10000, source start 4000 and speed 2, film time 11000 becomes 4000 + 1000 *
      // 2 = 6000.
      const toSourceMs = (ms: number) =>
        getClipSourceStartMs(clip) + (ms - clip.startMs) * getClipSpeed(clip);
      return {
        startMs: toSourceMs(Math.max(region.startMs, clip.startMs)),
        endMs: toSourceMs(Math.min(region.endMs, clip.endMs)),
      };
    });

/** The longest stretch of what is shown that lies in the first spans and not in the others. */
function findLongestRest(spans: readonly Span[], others: readonly Span[], shown: Span): number {
  // Nothing begins or ends between two neighbouring edges, so the middle speaks for the whole
  // piece. If the clip shows no common footage, no edges remain and the result is 0.
  const edges = [shown, ...spans, ...others]
    .flatMap(({ startMs, endMs }) => [startMs, endMs])
    .filter((ms) => shown.startMs <= ms && ms <= shown.endMs)
    .sort((a, b) => a - b);
  const isIn = (list: readonly Span[], ms: number) =>
    list.some(({ startMs, endMs }) => startMs < ms && ms < endMs);
  const rests = edges.slice(1).map((end, index) => {
    const start = edges[index]!;
    const middle = (start + end) / 2;
    return isIn(spans, middle) && !isIn(others, middle) ? end - start : 0;
  });
  return Math.max(0, ...rests);
}

const kinds = {
  zoom: (edit: ClipEditLists) => edit.zoomRegions,
  text: (edit: ClipEditLists) => edit.annotationRegions.filter(({ type }) => type === 'text'),
  blur: (edit: ClipEditLists) => edit.annotationRegions.filter(({ type }) => type === 'blur'),
};

/** What each clip shows before and after a change has to be covered alike. */
function checkCover(before: ClipEditLists, after: ClipEditLists, told: string) {
  for (const clip of after.clipRegions) {
    const old = before.clipRegions.find(({ id }) => id === clip.id);
    if (!old) continue;
    // Only footage shown both before and after counts: what was trimmed off may lose its regions.
    const shown = {
      startMs: Math.max(getClipSourceStartMs(old), getClipSourceStartMs(clip)),
      endMs: Math.min(getClipSourceEndMs(old), getClipSourceEndMs(clip)),
    };
    for (const [kind, list] of Object.entries(kinds)) {
      const covered = findCovered(list(before), old);
      const stillCovered = findCovered(list(after), clip);
      // Dividing by the speed gives the time on screen: 150 ms of footage at speed 3 lasts 50 ms,
      // which a zoom may lose but a blur may not.
      const lostMs = findLongestRest(covered, stillCovered, shown) / getClipSpeed(clip);
      const addedMs = findLongestRest(stillCovered, covered, shown) / getClipSpeed(clip);
      // A rest that would only flash may go, but not of what is hidden.
      expect(lostMs, `${kind} lost over ${told}`).toBeLessThanOrEqual(kind === 'blur' ? 1 : 100);
      expect(addedMs, `${kind} added over ${told}`).toBeLessThanOrEqual(2);
    }
  }
}

test('zooms, texts and blurs cover the same footage whatever is done to the clips', () => {
  for (let seed = 1; seed <= 300; seed++) {
    const random = createRandom(seed);
    let clips = 1;
    let edit = createEdit();
    let told = `chain ${seed}`;
    for (let step = 0; step < 10; step++) {
      const changed = changeSomeClip(edit, random, () => `clip-${++clips}`);
      if (!changed) continue;
      const before = edit;
      edit = { ...edit, ...changed };
      told += `; ${edit.clipRegions.map(({ id, startMs, endMs }) => `${id} ${startMs}-${endMs}`)}`;
      checkCover(before, edit, told);
      const zooms = sortByStartMs(edit.zoomRegions);
      // Touching zooms pass, and the last one is compared with its own end.
      const hasOverlap = zooms.some(
        ({ endMs }, index) => endMs > (zooms[index + 1]?.startMs ?? endMs),
      );
      expect(hasOverlap, told).toBe(false);
    }
  }
});
