import { toClipSourceMs, toClipTimelineMs } from '../../mediaTiming/timeMapping';
import { originOf } from '../../project/regionIds';
import type { ClipRegion, Region, Span } from '../../project/types';
import { putOnFreeTrack } from './findFreeTrack';
import {
  type ClipChange,
  changeEach,
  cutOut,
  doSpansOverlap,
  findCommon,
  isBlur,
  isKin,
  isLongEnough,
  isSame,
  leaveGivenUp,
  listClipsAfter,
  reachOver,
  sourceSpanOf,
  withoutInside,
} from './overClips';

// What lay over footage that was cut off is kept in source time, whatever becomes of the clips. It lies
// over the footage again as soon as one of them shows it.

/** The regions of one kind that lie over clips, and what was cut off of them. */
export interface Covering {
  regions: Region[];
  kept: Region[];
}

/** A blur is rounded so that it hides every picture that it hid. */
const roundEnds = (region: Region, startMs: number, endMs: number): Region => ({
  ...region,
  startMs: isBlur(region) ? Math.floor(startMs) : Math.round(startMs),
  endMs: isBlur(region) ? Math.ceil(endMs) : Math.round(endMs),
});

/** The footage of a clip that lies under a region. */
const findCovered = (region: Region, clip: ClipRegion): Region[] =>
  findCommon(region, clip).map(({ startMs, endMs }) =>
    roundEnds(region, toClipSourceMs(clip, startMs), toClipSourceMs(clip, endMs)),
  );

/** Where a region in source time lies over the footage of a clip. */
const findOverClip = (region: Region, clip: ClipRegion): Region[] =>
  findCommon(region, sourceSpanOf(clip)).flatMap(({ startMs, endMs }) => {
    const laid = roundEnds(region, toClipTimelineMs(clip, startMs), toClipTimelineMs(clip, endMs));
    return findCommon(laid, clip).map((span) => ({ ...laid, ...span }));
  });

/** Rounding may leave as much between two spans that touch. */
const TOUCHING_MS = 1;

const touches = (a: Span, b: Span) =>
  a.startMs <= b.endMs + TOUCHING_MS && b.startMs <= a.endMs + TOUCHING_MS;

/**
 * The parts of a region in source time that aren't shown. A millisecond beside the cut belongs to them:
 * it tells that a region ended there.
 */
const findHidden = (region: Region, shown: Span): Region[] =>
  cutOut(region, {
    startMs: shown.startMs + TOUCHING_MS,
    endMs: shown.endMs - TOUCHING_MS,
  }).map((span) => ({ ...region, ...span }));

/** Parts of one region that touch become one, and all of them take the look that it had last. */
function keepParts(kept: Region[], parts: readonly Region[]): Region[] {
  if (parts.length === 0) return kept;
  const byId = new Map<string, Region[]>();
  for (const part of [...kept, ...parts]) {
    const others = byId.get(part.id) ?? [];
    const isApart = (other: Region) => !touches(other, part);
    byId.set(part.id, [
      ...others.filter(isApart).map(({ startMs, endMs }): Region => ({ ...part, startMs, endMs })),
      reachOver(part, [part, ...others.filter((other) => !isApart(other))]),
    ]);
  }
  return [...byId.values()].flat();
}

/** What a clip shows and another one, made of it, doesn't. */
const findFootage = (clip: ClipRegion, other: ClipRegion): Span[] =>
  cutOut(clip, other).map(({ startMs, endMs }) => ({
    startMs: toClipSourceMs(clip, startMs),
    endMs: toClipSourceMs(clip, endMs),
  }));

/** Keeps what lay over the footage that a clip doesn't show any more. */
function keepCutOff(
  { regions, kept }: Covering,
  after: readonly Region[],
  { clips, clip, changed }: ClipChange,
): Region[] {
  const hidden = findFootage(clip, changed);
  const isAtCut = (span: Span) => hidden.some((stretch) => touches(span, stretch));
  const neighbours = clips.filter((other) => other !== clip && isAtCut(sourceSpanOf(other)));
  const leftById = new Map(after.map((region) => [region.id, region]));
  const parts = regions.flatMap((region) => {
    const left = leftById.get(region.id);
    const [shown] = left ? findCovered(left, changed) : [];
    return [
      ...findCovered(region, clip).flatMap((part) => (shown ? findHidden(part, shown) : part)),
      ...neighbours
        .flatMap((other) => findCovered(region, other))
        .flatMap((part) => (left ? findHidden(part, part) : part)),
    ];
  });
  return keepParts(kept, parts.filter(isAtCut));
}

/** Whether nothing but a gap lies between two regions. */
function meet(a: Span, b: Span, clips: readonly ClipRegion[]): boolean {
  const both = reachOver(a, [a, b]);
  return clips.every((clip) =>
    findCommon(both, clip)
      .flatMap((span) => cutOut(span, a))
      .flatMap((span) => cutOut(span, b))
      .every(({ startMs, endMs }) => endMs - startMs <= TOUCHING_MS),
  );
}

/** Where a part of a region can be laid: what is there stays, and a blur needn't hide anything twice. */
const findFree = (regions: readonly Region[], part: Region, { mayOverlap }: ClipChange): Region[] =>
  regions
    .filter((other) => doSpansOverlap(other, part) && (!mayOverlap || isSame(other, part)))
    .reduce<Span[]>((spans, other) => spans.flatMap((span) => cutOut(span, other)), [part])
    .map((span) => ({ ...part, ...span }));

/**
 * Lays a part of a region over the timeline again: as a part of what is left of the region, else by itself.
 * Null when it would only flash.
 */
function layAgain(regions: Region[], part: Region, change: ClipChange): Region[] | null {
  const gapTo = ({ startMs, endMs }: Region) =>
    Math.max(startMs - part.endMs, part.startMs - endMs);
  const origin = originOf(part.id);
  const pieces = regions
    .filter(({ id }) => originOf(id) === origin)
    .sort((a, b) => gapTo(a) - gapTo(b));
  const left = pieces.find(({ id }) => id === part.id);
  const laid: Region = { ...(left ?? part), startMs: part.startMs, endMs: part.endMs };
  const isTaken = (whole: Region, piece: Region) =>
    !change.mayOverlap && regions.some((other) => other !== piece && doSpansOverlap(other, whole));
  const piece = pieces.find(
    (each) =>
      meet(laid, each, listClipsAfter(change)) && !isTaken(reachOver(each, [each, laid]), each),
  );
  if (piece) {
    return changeEach(regions, (region) =>
      region === piece ? reachOver(piece, [piece, laid]) : region,
    );
  }
  if (!isLongEnough(laid, laid)) return null;
  return [...regions, left ? { ...laid, id: change.namePart(part) } : laid];
}

const findRevealed = ({ clip, changed }: ClipChange) => findFootage(changed, clip);

/** Lays what was kept over the footage that a clip shows again. */
function layBack({ regions, kept }: Covering, change: ClipChange): Covering {
  const { changed } = change;
  const revealed = findRevealed(change);
  let all = regions;
  const stillKept = changeEach(kept, (part) => {
    if (!revealed.some((stretch) => touches(part, stretch))) return part;
    const hidden = findHidden(part, sourceSpanOf(changed));
    const isBack =
      part.endMs - part.startMs > TOUCHING_MS &&
      revealed.some((stretch) => doSpansOverlap(part, stretch));
    if (!isBack) return hidden;
    let isWaiting = false;
    for (const free of findOverClip(part, changed).flatMap((laid) => findFree(all, laid, change))) {
      const next = layAgain(all, free, change);
      all = next ?? all;
      isWaiting ||= next === null;
    }
    return isWaiting && hidden.length > 0 ? part : hidden;
  });
  return { regions: all, kept: stillKept };
}

/**
 * Draws annotations out with the end of a clip. Where nobody knows what lay over the footage, a blur is to
 * hide it as well, and an annotation over the whole film is meant for all of it.
 */
function reachOn({ regions, kept }: Covering, change: ClipChange): Region[] {
  const { clips, clip, changed } = change;
  const atCut = kept.filter((part) =>
    findRevealed(change).some((stretch) => touches(part, stretch)),
  );
  /** Where another clip shows the next footage, it shows what lies over it, too. */
  const isShown = (span: Span) =>
    clips.some((other) => other !== clip && doSpansOverlap(span, sourceSpanOf(other)));
  const isOverAll = ({ startMs, endMs }: Span) =>
    change.mayOverlap && clips.every((each) => startMs <= each.startMs && each.endMs <= endMs);
  const isKnown = (region: Region) => atCut.some((part) => isKin(part, region));
  const { startMs, endMs } = sourceSpanOf(clip);
  const reachesStart =
    changed.startMs < clip.startMs &&
    !isShown({ startMs: startMs - 2 * TOUCHING_MS, endMs: startMs - TOUCHING_MS });
  const reachesEnd =
    changed.endMs > clip.endMs &&
    !isShown({ startMs: endMs + TOUCHING_MS, endMs: endMs + 2 * TOUCHING_MS });
  return changeEach(regions, (region) => {
    const isMeant = isBlur(region) || isOverAll(region);
    if (!isMeant || !doSpansOverlap(region, clip) || isKnown(region)) return region;
    const { startMs, endMs } = region;
    return reachOver(region, [
      region,
      {
        startMs: reachesStart && startMs <= clip.startMs ? changed.startMs : startMs,
        endMs: reachesEnd && endMs >= clip.endMs ? changed.endMs : endMs,
      },
    ]);
  });
}

/**
 * A clip that is made longer may show footage that another one shows already. What a blur hides there, it
 * hides here, too.
 */
function hideOnceMore(regions: Region[], change: ClipChange): Region[] {
  const { clips, clip, changed } = change;
  const revealed = findRevealed(change);
  return clips
    .filter(
      (other) =>
        other !== clip && revealed.some((stretch) => doSpansOverlap(stretch, sourceSpanOf(other))),
    )
    .flatMap((other) => regions.filter(isBlur).flatMap((blur) => findCovered(blur, other)))
    .flatMap((part) =>
      revealed
        .flatMap((stretch) => findCommon(part, stretch))
        .map((span) => ({ ...part, ...span })),
    )
    .flatMap((part) => findOverClip(part, changed))
    .reduce(
      (laid, blur) =>
        findFree(laid, blur, change).reduce(
          (all, free) => layAgain(all, free, change) ?? all,
          laid,
        ),
      regions,
    );
}

/** What lies over a clip goes with the footage that is cut off, and comes back with it. */
export function followTrim(covering: Covering, change: ClipChange): Covering {
  const left = leaveGivenUp(reachOn(covering, change), change);
  const kept = keepCutOff(covering, left, change);
  const back = layBack({ regions: left, kept }, change);
  return { ...back, regions: hideOnceMore(back.regions, change) };
}

const moveTo = (region: Region, ms: number): Region => {
  const startMs = Math.round(ms);
  return { ...region, startMs, endMs: startMs + region.endMs - region.startMs };
};

/**
 * What isn't parted, such as a sound, is kept as long as it is. It comes back when there is room for all of it
 * over the footage.
 */
export function followTrimWhole({ regions, kept }: Covering, change: ClipChange): Covering {
  const { clip, changed } = change;
  let all = withoutInside(regions, cutOut(clip, changed));
  const gone = regions
    .filter((region) => !all.includes(region))
    .map((region) => moveTo(region, toClipSourceMs(clip, region.startMs)));
  const revealed = cutOut(changed, clip);
  const stillKept = changeEach([...kept, ...gone], (region) => {
    const laid = moveTo(region, toClipTimelineMs(changed, region.startMs));
    const isBack =
      changed.startMs <= laid.startMs &&
      laid.endMs <= changed.endMs &&
      revealed.some((stretch) => doSpansOverlap(laid, stretch));
    if (isBack) all = [...all, putOnFreeTrack(laid, all)];
    return isBack ? null : region;
  });
  return { regions: all, kept: stillKept };
}

/**
 * Gives what was cut off the name of the part beside it. It goes with that part when the user removes or changes
 * it.
 */
export function nameCutOff({ regions, kept }: Covering, clips: readonly ClipRegion[]): Region[] {
  const origins = new Set(kept.map(({ id }) => originOf(id)));
  const kin = regions.filter(({ id }) => origins.has(originOf(id)));
  return changeEach(kept, (part) => {
    const isBeside = (region: Region) =>
      clips.some((clip) => findCovered(region, clip).some((span) => touches(span, part)));
    const pieces = kin.filter((region) => isKin(region, part));
    const isNamed = pieces.some((piece) => piece.id === part.id && isBeside(piece));
    const beside = isNamed ? undefined : pieces.find(isBeside);
    return beside ? { ...part, id: beside.id } : part;
  });
}

/**
 * What is kept once the user has changed a list by hand. Of a region that was removed, nothing returns. One
 * that was placed anew ends where it was put, but a blur goes on hiding what it hid.
 */
export function forgetCutOff(
  { regions, kept }: Covering,
  after: readonly Region[],
  clips: readonly ClipRegion[],
): Region[] {
  const beforeById = new Map(regions.map((region) => [region.id, region]));
  const afterById = new Map(after.map((region) => [region.id, region]));
  return changeEach(kept, (part) => {
    const region = beforeById.get(part.id);
    const placed = afterById.get(part.id);
    if (!region || region === placed) return part;
    if (!placed) return null;
    const [covered] = clips.flatMap((clip) => findCovered(region, clip));
    const end = covered && part.startMs < covered.startMs ? 'startMs' : 'endMs';
    return isBlur(placed) || placed[end] === region[end] ? part : null;
  });
}
