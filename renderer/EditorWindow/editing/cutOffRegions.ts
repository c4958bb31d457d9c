import { toClipSourceMs, toClipTimelineMs } from '../../mediaTiming/timeMapping';
import type {
  AnnotationRegion,
  AudioRegion,
  ClipRegion,
  CutOffRegions,
  Region,
  Span,
} from '../../project/types';
import { findFreeTrack } from './addAudioFromFile';
import {
  changeEach,
  cutOut,
  doSpansOverlap,
  findCommon,
  isBlur,
  isKin,
  isLongEnough,
  isSame,
  reachOver,
  sourceSpanOf,
} from './overClips';

// What lay over footage that was cut off is kept in source time, whatever becomes of the clips. It lies
// over the footage again as soon as one of them shows it.

/** A clip before and after one of its ends was dragged, among all clips as they were before. */
export interface ClipChange {
  clips: readonly ClipRegion[];
  clip: ClipRegion;
  changed: ClipRegion;
}

/** A blur is rounded so that it hides every picture that it hid. */
const roundEnds = <Kind extends Region>(region: Kind, startMs: number, endMs: number): Kind => ({
  ...region,
  startMs: isBlur(region) ? Math.floor(startMs) : Math.round(startMs),
  endMs: isBlur(region) ? Math.ceil(endMs) : Math.round(endMs),
});

/** The footage of a clip that lies under a region. */
const findCovered = <Kind extends Region>(region: Kind, clip: ClipRegion): Kind[] =>
  findCommon(region, clip).map(({ startMs, endMs }) =>
    roundEnds(region, toClipSourceMs(clip, startMs), toClipSourceMs(clip, endMs)),
  );

/** Where a region in source time lies over the footage of a clip. */
const findOverClip = <Kind extends Region>(region: Kind, clip: ClipRegion): Kind[] =>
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
const findHidden = <Kind extends Region>(region: Kind, shown: Span): Kind[] =>
  cutOut(region, {
    startMs: shown.startMs + TOUCHING_MS,
    endMs: shown.endMs - TOUCHING_MS,
  }).map((span) => ({ ...region, ...span }));

/** Parts of one region that touch become one, and all of them take the look that it had last. */
function keepParts<Kind extends Region>(kept: Kind[], parts: readonly Kind[]): Kind[] {
  if (parts.length === 0) return kept;
  const byId = new Map<string, Kind[]>();
  for (const part of [...kept, ...parts]) {
    const others = byId.get(part.id) ?? [];
    const isApart = (other: Kind) => !touches(other, part);
    byId.set(part.id, [
      ...others.filter(isApart).map(({ startMs, endMs }): Kind => ({ ...part, startMs, endMs })),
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

/** Keeps what lay over the footage that a clip doesn't show any more: all of it after its removal. */
export function keepCutOff<Kind extends Region>(
  kept: Kind[],
  before: readonly Kind[],
  after: readonly Kind[],
  { clips, clip, changed }: Omit<ClipChange, 'changed'> & { changed: ClipRegion | null },
): Kind[] {
  const hidden = changed ? findFootage(clip, changed) : [sourceSpanOf(clip)];
  const isAtCut = (span: Span) => hidden.some((stretch) => touches(span, stretch));
  const neighbours = clips.filter((other) => other !== clip && isAtCut(sourceSpanOf(other)));
  const leftById = new Map(after.map((region) => [region.id, region]));
  const parts = before.flatMap((region) => {
    const left = leftById.get(region.id);
    const [shown] = left && changed ? findCovered(left, changed) : [];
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

/** Annotations may overlap, zooms may not. */
const isZoom = (region: Region) => 'focus' in region;

/** Where a part of a region can be laid: what is there stays, and a blur needn't hide anything twice. */
const findFree = <Kind extends Region>(regions: readonly Kind[], part: Kind): Kind[] =>
  regions
    .filter((other) => doSpansOverlap(other, part) && (isZoom(other) || isSame(other, part)))
    .reduce<Span[]>((spans, other) => spans.flatMap((span) => cutOut(span, other)), [part])
    .map((span) => ({ ...part, ...span }));

/**
 * Lays a part of a region over the timeline again: as a part of what is left of the region, else by itself.
 * Null when it would only flash.
 */
function layAgain<Kind extends Region>(
  regions: Kind[],
  part: Kind,
  clips: readonly ClipRegion[],
  createId: (region: Region) => string,
): Kind[] | null {
  const gapTo = ({ startMs, endMs }: Kind) => Math.max(startMs - part.endMs, part.startMs - endMs);
  const pieces = regions
    .filter((region) => isKin(region, part))
    .sort((a, b) => gapTo(a) - gapTo(b));
  const left = pieces.find(({ id }) => id === part.id) ?? pieces[0];
  const laid: Kind = { ...(left ?? part), startMs: part.startMs, endMs: part.endMs };
  const isTaken = (whole: Kind, piece: Kind) =>
    isZoom(whole) && regions.some((other) => other !== piece && doSpansOverlap(other, whole));
  const canJoin = (piece: Kind) =>
    meet(laid, piece, clips) && !isTaken(reachOver(piece, [piece, laid]), piece);
  const piece = pieces.find(canJoin);
  if (piece) {
    return changeEach(regions, (region) =>
      region === piece ? reachOver(piece, [piece, laid]) : region,
    );
  }
  if (!isLongEnough(laid, laid)) return null;
  return [...regions, left ? { ...laid, id: createId(part) } : laid];
}

const findRevealed = ({ clip, changed }: ClipChange) => findFootage(changed, clip);

/** Lays what was kept over the footage that a clip shows again. */
export function layBack<Kind extends Region>(
  regions: Kind[],
  kept: Kind[],
  change: ClipChange,
  createId: (region: Region) => string,
): { regions: Kind[]; kept: Kind[] } {
  const { clips, clip, changed } = change;
  const revealed = findRevealed(change);
  const now = clips.map((each) => (each === clip ? changed : each));
  let all = regions;
  const stillKept = changeEach(kept, (part) => {
    if (!revealed.some((stretch) => touches(part, stretch))) return part;
    const hidden = findHidden(part, sourceSpanOf(changed));
    const isBack =
      part.endMs - part.startMs > TOUCHING_MS &&
      revealed.some((stretch) => doSpansOverlap(part, stretch));
    if (!isBack) return hidden;
    const free = findOverClip(part, changed).flatMap((laid) => findFree(all, laid));
    let isWaiting = false;
    for (const span of free) {
      const next = layAgain(all, span, now, createId);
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
export function reachOn(
  annotations: AnnotationRegion[],
  kept: readonly AnnotationRegion[],
  change: ClipChange,
): AnnotationRegion[] {
  const { clips, clip, changed } = change;
  const atCut = kept.filter((part) =>
    findRevealed(change).some((stretch) => touches(part, stretch)),
  );
  /** Where another clip shows the next footage, it shows what lies over it, too. */
  const isShown = (span: Span) =>
    clips.some((other) => other !== clip && doSpansOverlap(span, sourceSpanOf(other)));
  const isOverAll = ({ startMs, endMs }: Span) =>
    clips.every((each) => startMs <= each.startMs && each.endMs <= endMs);
  const isKnown = (annotation: AnnotationRegion) => atCut.some((part) => isKin(part, annotation));
  const { startMs, endMs } = sourceSpanOf(clip);
  const reachesStart =
    changed.startMs < clip.startMs &&
    !isShown({ startMs: startMs - 2 * TOUCHING_MS, endMs: startMs - TOUCHING_MS });
  const reachesEnd =
    changed.endMs > clip.endMs &&
    !isShown({ startMs: endMs + TOUCHING_MS, endMs: endMs + 2 * TOUCHING_MS });
  return changeEach(annotations, (annotation) => {
    const isMeant = isBlur(annotation) || isOverAll(annotation);
    if (!isMeant || !doSpansOverlap(annotation, clip) || isKnown(annotation)) return annotation;
    const { startMs, endMs } = annotation;
    return reachOver(annotation, [
      annotation,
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
export function hideOnceMore(
  annotations: AnnotationRegion[],
  change: ClipChange,
  createId: (region: Region) => string,
): AnnotationRegion[] {
  const { clips, clip, changed } = change;
  const revealed = findRevealed(change);
  const now = clips.map((each) => (each === clip ? changed : each));
  return now
    .filter(
      (other) =>
        other !== changed &&
        revealed.some((stretch) => doSpansOverlap(stretch, sourceSpanOf(other))),
    )
    .flatMap((other) => annotations.filter(isBlur).flatMap((blur) => findCovered(blur, other)))
    .flatMap((part) =>
      revealed
        .flatMap((stretch) => findCommon(part, stretch))
        .map((span) => ({ ...part, ...span })),
    )
    .flatMap((part) => findOverClip(part, changed))
    .reduce(
      (laid, blur) =>
        findFree(laid, blur).reduce((all, free) => layAgain(all, free, now, createId) ?? all, laid),
      annotations,
    );
}

/** A sound isn't cut, so it is kept as long as it is. */
export const keepSounds = (
  kept: AudioRegion[],
  before: readonly AudioRegion[],
  after: readonly AudioRegion[],
  clip: ClipRegion,
): AudioRegion[] => [
  ...kept,
  ...before
    .filter((sound) => !after.includes(sound))
    .map((sound) => {
      const startMs = Math.round(toClipSourceMs(clip, sound.startMs));
      return { ...sound, startMs, endMs: startMs + sound.endMs - sound.startMs };
    }),
];

/** Sounds come back when there is room for all of them over the footage. */
export function layBackSounds(
  sounds: AudioRegion[],
  kept: AudioRegion[],
  { clip, changed }: ClipChange,
): { regions: AudioRegion[]; kept: AudioRegion[] } {
  const revealed = cutOut(changed, clip);
  let all = sounds;
  const stillKept = changeEach(kept, (sound) => {
    const startMs = Math.round(toClipTimelineMs(changed, sound.startMs));
    const laid = { ...sound, startMs, endMs: startMs + sound.endMs - sound.startMs };
    const isBack =
      changed.startMs <= laid.startMs &&
      laid.endMs <= changed.endMs &&
      revealed.some((stretch) => doSpansOverlap(laid, stretch));
    if (!isBack) return sound;
    const trackIndex = findFreeTrack(all, laid, laid.trackIndex) ?? findFreeTrack(all, laid)!;
    all = [...all, { ...laid, trackIndex }];
    return null;
  });
  return { regions: all, kept: stillKept };
}

/**
 * What is kept once the user has changed a list by hand. Of a region that was removed, nothing returns. One
 * that was placed anew ends where it was put, but a blur goes on hiding what it hid.
 */
export function forgetCutOff(
  { cutOffRegions, clipRegions }: { cutOffRegions: CutOffRegions; clipRegions: ClipRegion[] },
  before: readonly Region[],
  after: readonly Region[],
): CutOffRegions {
  const afterById = new Map(after.map((region) => [region.id, region]));
  const changed = before.filter((region) => afterById.get(region.id) !== region);
  const findFootageUnder = (region: Region) =>
    clipRegions.flatMap((clip) => findCovered(region, clip));
  /** Of a region that a move has parted, the piece beside what was cut off. */
  const findPiece = (part: Region) => {
    const belongs = (region: Region) => isKin(region, part);
    if (!changed.some(belongs)) return undefined;
    const pieces = before.filter(belongs);
    return (
      pieces.find((piece) => findFootageUnder(piece).some((span) => touches(span, part))) ??
      pieces.find(({ id }) => id === part.id)
    );
  };
  const forgetIn = <Kind extends Region>(kept: Kind[]) =>
    changeEach(kept, (part) => {
      const region = findPiece(part);
      if (!region) return part;
      const placed = afterById.get(region.id);
      if (!placed) return null;
      // The piece that has given the part its name may be gone.
      if (region === placed) return region.id === part.id ? part : { ...part, id: region.id };
      const [covered] = findFootageUnder(region);
      const end = covered && part.startMs < covered.startMs ? 'startMs' : 'endMs';
      return isBlur(placed) || placed[end] === region[end] ? part : null;
    });
  const zoomRegions = forgetIn(cutOffRegions.zoomRegions);
  const annotationRegions = forgetIn(cutOffRegions.annotationRegions);
  const isSame =
    zoomRegions === cutOffRegions.zoomRegions &&
    annotationRegions === cutOffRegions.annotationRegions;
  return isSame ? cutOffRegions : { ...cutOffRegions, zoomRegions, annotationRegions };
}
