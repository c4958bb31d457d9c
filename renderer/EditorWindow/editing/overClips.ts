import { getClipSourceEndMs, getClipSourceStartMs, sortByStartMs } from '../../mediaTiming/clips';
import { MIN_ITEM_MS } from '../../mediaTiming/TimelineSpan';
import { originOf } from '../../project/regionIds';
import type { ClipRegion, Region, Span } from '../../project/types';
import { isDeepEqual } from '../document/isDeepEqual';

// What becomes of the regions that lie over a clip when it is moved, shortened or deleted.

/** A change of one clip, and what the regions of one kind need to know to follow it. */
export interface ClipChange {
  /** All clips as they were before. */
  clips: readonly ClipRegion[];
  clip: ClipRegion;
  /** Of no length when the clip is deleted. */
  changed: ClipRegion;
  mayOverlap: boolean;
  /** Names a new part of a region. */
  namePart(region: Region): string;
}

export const listClipsAfter = ({ clips, clip, changed }: ClipChange) =>
  clips.map((each) => (each === clip ? changed : each));

/** Touching ends don't overlap. */
export function doSpansOverlap(a: Span, b: Span): boolean {
  return a.startMs < b.endMs && b.startMs < a.endMs;
}

export function sourceSpanOf(clip: ClipRegion): Span {
  return { startMs: getClipSourceStartMs(clip), endMs: getClipSourceEndMs(clip) };
}

export function findCommon(a: Span, b: Span): Span[] {
  const common = { startMs: Math.max(a.startMs, b.startMs), endMs: Math.min(a.endMs, b.endMs) };
  return common.startMs < common.endMs ? [common] : [];
}

/** The parts of a span that another one doesn't cover. */
export const cutOut = (span: Span, cover: Span): Span[] => [
  ...findCommon(span, { startMs: Number.NEGATIVE_INFINITY, endMs: cover.startMs }),
  ...findCommon(span, { startMs: cover.endMs, endMs: Number.POSITIVE_INFINITY }),
];

/** The same list when the change leaves all regions as they are; null removes one, a list parts it. */
export function changeEach<Kind extends Span>(
  regions: Kind[],
  change: (region: Kind) => Kind | Kind[] | null,
): Kind[] {
  const changed = regions.flatMap((region) => change(region) ?? []);
  const isSame =
    changed.length === regions.length &&
    changed.every((region, index) => region === regions[index]);
  return isSame ? regions : changed;
}

/** Without the regions that lie wholly on a stretch: music may go on under the whole edit. */
export function withoutInside<Kind extends Span>(
  regions: Kind[],
  stretches: readonly Span[],
): Kind[] {
  const isInside = ({ startMs, endMs }: Span) =>
    stretches.some((stretch) => stretch.startMs <= startMs && endMs <= stretch.endMs);
  return changeEach(regions, (region) => (isInside(region) ? null : region));
}

/**
 * The part of a region that lies outside of a stretch. A region that goes on behind the stretch
 * stays as it is.
 */
export function leaveStretch<Region extends Span>(region: Region, stretch: Span): Region {
  const beginsThere = stretch.startMs <= region.startMs;
  const endsThere = region.endMs <= stretch.endMs;
  if (!doSpansOverlap(region, stretch) || beginsThere === endsThere) return region;
  return beginsThere
    ? { ...region, startMs: stretch.endMs }
    : { ...region, endMs: stretch.startMs };
}

/** A blur hides something: not one picture of what it covers may be seen without it. */
export const isBlur = (region: Region) => 'type' in region && region.type === 'blur';

/** The short rest of anything but a blur would only flash. */
export const isLongEnough = (region: Region, { startMs, endMs }: Span) =>
  endMs - startMs >= (isBlur(region) ? 1 : MIN_ITEM_MS);

/**
 * Shortens or moves the regions that lay over the stretches. A region is removed only when no place
 * is left for it.
 */
function giveWay(regions: Region[], stretches: readonly Span[]): Region[] {
  return changeEach(withoutInside(regions, stretches), (region) => {
    const left = stretches.reduce(leaveStretch<Region>, region);
    return left === region || isLongEnough(region, left) ? left : null;
  });
}

/** A clip, or any block, with the gaps on both sides of it. */
export function findRoom(clips: readonly Region[], clip: Region): Span {
  const before = clips.filter((other) => other.id !== clip.id && other.endMs <= clip.startMs);
  const behind = clips.filter((other) => other.id !== clip.id && other.startMs >= clip.endMs);
  return {
    startMs: Math.max(0, ...before.map(({ endMs }) => endMs)),
    endMs: Math.min(...behind.map(({ startMs }) => startMs)),
  };
}

/**
 * Takes the regions over a clip off the parts that it gives up. One that reached from there into the
 * gap would be left with nothing but the gap.
 */
export function leaveGivenUp(regions: Region[], { clips, clip, changed }: ClipChange): Region[] {
  const room = findRoom(clips, clip);
  const bare = cutOut(clip, changed).map(({ startMs, endMs }) => ({
    startMs: startMs === clip.startMs ? room.startMs : startMs,
    endMs: endMs === clip.endMs ? room.endMs : endMs,
  }));
  return changeEach(regions, (region) =>
    doSpansOverlap(region, clip) ? giveWay([region], bare) : region,
  );
}

export const isOverOthers = (region: Span, clips: readonly ClipRegion[], clip: ClipRegion) =>
  clips.some((other) => other !== clip && doSpansOverlap(region, other));

/** The region, with its start and end changed so that it covers all of the stretches. */
export function reachOver<Region extends Span>(region: Region, stretches: readonly Span[]): Region {
  const startMs = Math.min(...stretches.map((stretch) => stretch.startMs));
  const endMs = Math.max(...stretches.map((stretch) => stretch.endMs));
  return startMs === region.startMs && endMs === region.endMs
    ? region
    : { ...region, startMs, endMs };
}

/**
 * Where a region lies once one of its clips was moved. `clips` holds them as they are then. A stretch goes
 * on over a cut, but not over a clip that the region didn't cover.
 */
function findMovedStretches(
  region: Span,
  clips: readonly ClipRegion[],
  moved: ClipRegion,
  shiftMs: number,
): Span[] {
  const stretches: Span[] = [];
  for (const [index, clip] of clips.entries()) {
    const byMs = clip === moved ? shiftMs : 0;
    const startMs = Math.max(clip.startMs, region.startMs + byMs);
    const endMs = Math.min(clip.endMs, region.endMs + byMs);
    if (endMs <= startMs) continue;
    const last = stretches.at(-1);
    const goesOn = last?.endMs === clips[index - 1]?.endMs && startMs === clip.startMs;
    if (last && goesOn) last.endMs = endMs;
    else stretches.push({ startMs, endMs });
  }
  return stretches;
}

/** Whether two regions are parts of one. */
export const isKin = (a: Region, b: Region) => originOf(a.id) === originOf(b.id);

/** The user may have changed one of the parts. */
export const isSame = (a: Region, b: Region) =>
  isKin(a, b) && isDeepEqual({ ...a, id: b.id, startMs: b.startMs, endMs: b.endMs }, b);

/** What a move had parted is one region again when another move brings it together. */
function joinParted(regions: Region[]): Region[] {
  const named = regions.filter(({ id }) => id !== originOf(id));
  const parted = new Set(named.map(({ id }) => originOf(id)));
  const parts = regions.filter(({ id }) => parted.has(originOf(id)));
  const findNext = (region: Region) =>
    parts.find((part) => part.startMs === region.endMs && isSame(region, part));
  const findLast = (region: Region): Region => {
    const next = findNext(region);
    return next ? findLast(next) : region;
  };
  const joined = new Set(parts.map(findNext));
  return changeEach(regions, (region) =>
    joined.has(region) ? null : reachOver(region, [region, findLast(region)]),
  );
}

/**
 * Where regions can't overlap, those that lie in a gap or reach into one give way to those that were moved
 * there with a clip.
 */
function makeRoom(
  regions: Region[],
  before: readonly Region[],
  { clips, clip }: ClipChange,
): Region[] {
  const oldById = new Map(before.map((region) => [region.id, region]));
  const isMoved = ({ id }: Region) => {
    const old = oldById.get(id);
    return !old || doSpansOverlap(old, clip);
  };
  const moved = regions.filter(isMoved);
  return changeEach(regions, (region) => {
    const collides =
      !moved.includes(region) && moved.some((other) => doSpansOverlap(region, other));
    if (!collides) return region;
    return isOverOthers(region, clips, clip) ? giveWay([region], moved) : null;
  });
}

/**
 * Moves the regions over a moved clip along with it, so that they cover the same footage as before. A
 * region over a cut gets longer or shorter with the gap there. When its clips are parted, so is the
 * region: the longest part keeps the name.
 */
export function followClip(regions: Region[], change: ClipChange): Region[] {
  const { clips, clip, changed: moved, mayOverlap, namePart } = change;
  const shiftMs = moved.startMs - clip.startMs;
  const after = sortByStartMs(listClipsAfter(change));
  const room = findRoom(after, moved);
  const followed = changeEach(regions, (region) => {
    if (!doSpansOverlap(region, clip)) {
      if (!doSpansOverlap(region, moved)) return region;
    } else if (!isOverOthers(region, clips, clip)) {
      // It may reach into a gap, and there is another one round the new place.
      const startMs = Math.max(room.startMs, region.startMs + shiftMs);
      return { ...region, startMs, endMs: Math.min(room.endMs, region.endMs + shiftMs) };
    }
    const stretches = findMovedStretches(region, after, moved, shiftMs).sort(
      (a, b) => b.endMs - b.startMs - (a.endMs - a.startMs),
    );
    const [longest, ...others] = stretches;
    // In a gap, a region covers nothing that it could stay with.
    if (!longest) return leaveStretch(region, moved);
    return [
      { ...region, ...longest },
      ...others
        .filter((stretch) => isLongEnough(region, stretch))
        .map((stretch) => ({ ...region, ...stretch, id: namePart(region) })),
    ];
  });
  const joined = joinParted(followed);
  return mayOverlap ? joined : makeRoom(joined, regions, change);
}
