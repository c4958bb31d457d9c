import type { EditorRegions } from './editFields';
import { isFiniteNumber, isRecord, type UnknownRecord } from './readValue';
import { type KindList, MOST_REGIONS, MOST_ZOOMS_AND_CUTS, REGION_KINDS } from './regionKinds';

/**
 * What a project may hold at most. Far beyond what anyone edits; a file that was damaged, or made to do
 * harm, would otherwise bring the editor to a halt.
 */

/** Four days. */
const LONGEST_MS = 4 * 24 * 60 * 60 * 1000;
const SLOWEST = 0.01;
const FASTEST = 1000;

const lists: Record<Exclude<keyof EditorRegions, 'cutOffRegions'>, number> = {
  // What the clips leave out: before the first, between them and behind the last.
  trimRegions: MOST_ZOOMS_AND_CUTS + 1,
  speedRegions: MOST_REGIONS,
  ...(Object.fromEntries(
    Object.values(REGION_KINDS).map(({ list, most }) => [list, most]),
  ) as Record<KindList, number>),
};

const TIMES = ['startMs', 'endMs', 'sourceStartMs'] as const;

function isUsable(region: UnknownRecord): boolean {
  const { speed } = region;
  // A speed of 0 or less is allowed: it stands for the normal speed.
  const hasSpeed = !isFiniteNumber(speed) || speed <= 0 || (SLOWEST <= speed && speed <= FASTEST);
  return (
    hasSpeed &&
    TIMES.every((field) => !isFiniteNumber(region[field]) || region[field] <= LONGEST_MS)
  );
}

/** The stored edit without the regions that are too many or too far; the same one when none is. */
export function trimToLimits(stored: UnknownRecord): UnknownRecord {
  const trimmed = Object.entries(lists).flatMap(([field, most]): [string, unknown][] => {
    const list = stored[field];
    if (!Array.isArray(list)) return [];
    const kept = list.filter((entry) => !isRecord(entry) || isUsable(entry)).slice(0, most);
    return kept.length === list.length ? [] : [[field, kept]];
  });
  const { cutOffRegions } = stored;
  if (isRecord(cutOffRegions)) {
    const kept = trimToLimits(cutOffRegions);
    if (kept !== cutOffRegions) trimmed.push(['cutOffRegions', kept]);
  }
  return trimmed.length === 0 ? stored : { ...stored, ...Object.fromEntries(trimmed) };
}
