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

/**
 * The part of a region that lies outside of a stretch. A region that goes on behind the stretch
 * stays as it is.
 */
function leaveStretch<Region extends Span>(region: Region, stretch: Span): Region {
  const beginsThere = stretch.startMs <= region.startMs;
  const endsThere = region.endMs <= stretch.endMs;
  if (!doSpansOverlap(region, stretch) || beginsThere === endsThere) return region;
  return beginsThere
    ? { ...region, startMs: stretch.endMs }
    : { ...region, endMs: stretch.startMs };
}

/**
 * Shortens or moves the regions that lay over the stretches. A region is removed only when no place
 * is left for it.
 */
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
 * Whether an annotation has to cover all of its clips, wherever they are moved. A blur must go on
 * hiding what it hid, and an annotation over the whole film is meant for all of it.
 */
export const reachesOn = (annotation: AnnotationRegion, clips: readonly ClipRegion[]) =>
  annotation.type === 'blur' ||
  clips.every(({ startMs, endMs }) => annotation.startMs <= startMs && endMs <= annotation.endMs);

/** The region, with its start and end changed so that it covers all of the stretches. */
function reachOver<Region extends Span>(region: Region, stretches: readonly Span[]): Region {
  const startMs = Math.min(...stretches.map((stretch) => stretch.startMs));
  const endMs = Math.max(...stretches.map((stretch) => stretch.endMs));
  return startMs === region.startMs && endMs === region.endMs
    ? region
    : { ...region, startMs, endMs };
}

/**
 * When a clip is made longer at one end, a region that reached to this end is made longer as well,
 * so that it also covers what the clip shows now.
 */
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
 * Moves the regions over a moved clip along with it. A region over a cut gets longer or shorter
 * with the gap between the clips. When another clip comes between them, the region stays with the
 * clip that has more of it, unless `doesReachOn` says that it has to cover both.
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
    // A region that reached into a gap gives way to the clip that is moved there.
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

/** Zooms can't overlap, so zooms that lay in a gap give way to those that were moved there. */
export function makeRoom(zooms: ZoomRegion[], before: ReadonlySet<ZoomRegion>): ZoomRegion[] {
  const moved = zooms.filter((zoom) => !before.has(zoom));
  const collides = (zoom: ZoomRegion) =>
    before.has(zoom) && moved.some((other) => doSpansOverlap(zoom, other));
  return changeEach(zooms, (zoom) => (collides(zoom) ? null : zoom));
}
