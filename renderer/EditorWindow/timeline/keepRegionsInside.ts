import { COVERING_KIND_NAMES, REGION_KINDS } from '../../project/regionKinds';
import type { Region } from '../../project/types';
import type { EditorStores } from '../document/editorStores';
import { putOnFreeTrack } from '../editing/findFreeTrack';
import { changeEach } from '../editing/overClips';
import type { TimelineDocument } from './createTimelineDocument';
import { clampRegionSpan } from './placement/spans';

/** The same list when all regions lie inside. */
function pullInside(regions: Region[], totalMs: number, hasTracks: boolean): Region[] {
  // A short region that lies inside keeps its length: made longer, it could run into the next one.
  const isInside = ({ endMs }: Region) => endMs <= totalMs;
  const placed = regions.filter(isInside);
  return changeEach(regions, (region) => {
    if (isInside(region)) return region;
    const { start, end } = clampRegionSpan({ start: region.startMs, end: region.endMs }, totalMs);
    const pulled = { ...region, startMs: start, endMs: end };
    // Those that were pulled back to the same place need a track each.
    placed.push(hasTracks ? putOnFreeTrack(pulled, placed) : pulled);
    return placed.at(-1)!;
  });
}

/** Annotations may lie anywhere. */
const KINDS = COVERING_KIND_NAMES.map((name) => REGION_KINDS[name]).filter(
  ({ mayOverlap }) => mayOverlap !== 'yes',
);

/**
 * Pulls zooms and sounds back when the timeline gets shorter than they reach. Returns the way to
 * stop.
 */
export function keepRegionsInside({
  stores: { timeline, ui },
  document,
  makeOwnChange,
}: {
  stores: Pick<EditorStores, 'timeline' | 'ui'>;
  document: TimelineDocument;
  makeOwnChange(change: () => void): void;
}): () => void {
  const update = () => {
    const totalMs = document.getTotalMs();
    const state = timeline.getState();
    // Before the clips are known the end isn't either, and nothing may be cut off.
    if (state.clipRegions.length === 0 || totalMs === 0) return;
    const pulled = KINDS.flatMap(({ list, mayOverlap }) => {
      const inside = pullInside(state[list], totalMs, mayOverlap === 'on other tracks');
      return inside === state[list] ? [] : [[list, inside]];
    });
    if (pulled.length > 0) timeline.setState(Object.fromEntries(pulled));
  };
  const stopWatching = [
    timeline.subscribe((now, before) => {
      const hasChanged = KINDS.some(({ list }) => now[list] !== before[list]);
      if (hasChanged || now.clipRegions !== before.clipRegions) update();
    }),
    ui.subscribe((now, before) => {
      if (now.duration !== before.duration) makeOwnChange(update);
    }),
  ];
  makeOwnChange(update);
  return () => {
    for (const stop of stopWatching) stop();
  };
}
