import { MIN_ITEM_MS } from '../../mediaTiming/TimelineSpan';
import type { AnnotationRegion, ClipRegion, Span, ZoomRegion } from '../../project/types';

// What becomes of the regions that lie over a clip when it is moved, shortened or deleted.

/** Touching ends don't overlap. */
export function doSpansOverlap(a: Span, b: Span): boolean {
  return a.startMs < b.endMs && b.startMs < a.endMs;
}

/** The same list when the change leaves all regions as they are; null removes one. */
export function changeEach<Region>(
  regions: Region[],
  change: (region: Region) => Region | null,
): Region[] {
  const changed = regions.map(change);
  return changed.every((region, index) => region === regions[index])
    ? regions
    : changed.filter((region) => region !== null);
}

/** Without the regions that lie wholly on a stretch: music may go on under the whole edit. */
export function withoutInside<Region extends Span>(
  regions: Region[],
  stretches: readonly Span[],
): Region[] {
  const isInside = ({ startMs, endMs }: Region) =>
    stretches.some((stretch) => stretch.startMs <= startMs && endMs <= stretch.endMs);
  return changeEach(regions, (region) => (isInside(region) ? null : region));
}

/** What a region keeps outside of a stretch; all of it when it goes on behind the stretch. */
function leaveStretch<Region extends Span>(region: Region, stretch: Span): Region {
  const beginsThere = stretch.startMs <= region.startMs;
  const endsThere = region.endMs <= stretch.endMs;
  if (!doSpansOverlap(region, stretch) || beginsThere === endsThere) return region;
  return beginsThere
    ? { ...region, startMs: stretch.endMs }
    : { ...region, endMs: stretch.startMs };
}

/** What lay over the stretches gives way; only what has no place left is removed. */
export function giveWay<Region extends Span>(
  regions: Region[],
  stretches: readonly Span[],
): Region[] {
  return changeEach(withoutInside(regions, stretches), (region) => {
    const left = stretches.reduce(leaveStretch<Region>, region);
    return left === region || left.endMs - left.startMs >= MIN_ITEM_MS ? left : null;
  });
}

export const isOverOthers = (region: Span, clips: readonly ClipRegion[], clip: ClipRegion) =>
  clips.some((other) => other !== clip && doSpansOverlap(region, other));

/**
 * Whether something is to reach on wherever its clips go: a blur still has to hide what it hid, and what
 * lies over the whole film is meant for all of it.
 */
export const reachesOn = (annotation: AnnotationRegion, clips: readonly ClipRegion[]) =>
  annotation.type === 'blur' ||
  clips.every(({ startMs, endMs }) => annotation.startMs <= startMs && endMs <= annotation.endMs);

/** The region from the first to the last of some stretches. */
function reachOver<Region extends Span>(region: Region, stretches: readonly Span[]): Region {
  const startMs = Math.min(...stretches.map((stretch) => stretch.startMs));
  const endMs = Math.max(...stretches.map((stretch) => stretch.endMs));
  return startMs === region.startMs && endMs === region.endMs
    ? region
    : { ...region, startMs, endMs };
}

/** What a clip shows anew is covered, too, by what reached to the end that was drawn out. */
export function reachNewEnds<Region extends Span>(
  region: Region,
  clip: ClipRegion,
  changed: ClipRegion,
): Region {
  if (!doSpansOverlap(region, clip)) return region;
  return reachOver(region, [
    region,
    {
      startMs: region.startMs <= clip.startMs ? changed.startMs : region.startMs,
      endMs: region.endMs >= clip.endMs ? changed.endMs : region.endMs,
    },
  ]);
}

/** Whether no other clip has come between a moved clip and its neighbours. */
const keepsOrder = (clips: readonly ClipRegion[], clip: ClipRegion, moved: ClipRegion) =>
  clips.every(
    ({ startMs }) => startMs === clip.startMs || startMs < clip.startMs === startMs < moved.startMs,
  );

/**
 * What lies over a moved clip goes with it. What reaches over a cut is drawn out or shortened with the
 * gap between the clips; when another clip comes between them, it stays with the one that has more of
 * it, unless it `reachesOn` to both.
 */
export function followClip<Region extends Span>(
  regions: Region[],
  clips: readonly ClipRegion[],
  clip: ClipRegion,
  moved: ClipRegion,
  doesReachOn: (region: Region) => boolean = () => false,
): Region[] {
  const shiftMs = moved.startMs - clip.startMs;
  const staysBesideNeighbours = keepsOrder(clips, clip, moved);
  return changeEach(regions, (region) => {
    // What reached into a gap gives way to the clip that comes there.
    if (!doSpansOverlap(region, clip)) return leaveStretch(region, moved);
    const over = {
      startMs: Math.max(region.startMs, clip.startMs),
      endMs: Math.min(region.endMs, clip.endMs),
    };
    const beginsThere = over.startMs === region.startMs;
    const endsThere = over.endMs === region.endMs;
    if (!isOverOthers(region, clips, clip)) {
      const startMs = Math.max(0, region.startMs + shiftMs);
      return { ...region, startMs, endMs: region.endMs + shiftMs };
    }
    const isInside = !beginsThere && !endsThere;
    const shifted = { startMs: over.startMs + shiftMs, endMs: over.endMs + shiftMs };
    if ((isInside || !staysBesideNeighbours) && doesReachOn(region)) {
      return reachOver(region, [leaveStretch(region, clip), shifted]);
    }
    if (isInside) return region;
    if (!staysBesideNeighbours) {
      const isMostlyOver = 2 * (over.endMs - over.startMs) >= region.endMs - region.startMs;
      return isMostlyOver ? { ...region, ...shifted } : leaveStretch(region, clip);
    }
    return {
      ...region,
      startMs: region.startMs + (beginsThere ? shiftMs : 0),
      endMs: region.endMs + (endsThere ? shiftMs : 0),
    };
  });
}

/** There is one zoom at a time: those that lay in a gap give way to what has come there. */
export function makeRoom(zooms: ZoomRegion[], before: ReadonlySet<ZoomRegion>): ZoomRegion[] {
  const moved = zooms.filter((zoom) => !before.has(zoom));
  const collides = (zoom: ZoomRegion) =>
    before.has(zoom) && moved.some((other) => doSpansOverlap(zoom, other));
  return changeEach(zooms, (zoom) => (collides(zoom) ? null : zoom));
}
