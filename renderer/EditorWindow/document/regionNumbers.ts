import { nextRegionIdNumber } from '../../project/regionIds';
import {
  type KindCounter,
  type KindList,
  type NumberedKindName,
  REGION_KIND_NAMES,
  REGION_KINDS,
} from '../../project/regionKinds';
import type { Region } from '../../project/types';
import type { TimelineValues } from './timelineStore';
import { type Cell, cell } from './valueStore';

/**
 * The numbers in the ids of the next new regions, such as "zoom-3", so that no id is given twice.
 */
export type RegionNumbers = Readonly<Record<KindCounter | 'nextAnnotationZIndexRef', Cell<number>>>;

export const createRegionNumbers = (): RegionNumbers =>
  Object.fromEntries(
    [...Object.values(REGION_KINDS).map(({ counter }) => counter), 'nextAnnotationZIndexRef']
      .filter((name) => name !== null)
      .map((name) => [name, cell(1)]),
  ) as RegionNumbers;

/** Names a new region. */
export const takeRegionId = (numbers: RegionNumbers, kind: NumberedKindName) =>
  `${kind}-${numbers[REGION_KINDS[kind].counter].current++}`;

/** Makes new regions continue the numbers of the present ones. */
export function continueRegionNumbers(
  numbers: RegionNumbers,
  regions: Pick<TimelineValues, KindList | 'cutOffRegions'>,
): void {
  // What was cut off may return, with its name and its layer.
  const cutOff: Partial<Record<KindList, Region[]>> = regions.cutOffRegions;
  for (const name of REGION_KIND_NAMES) {
    const { counter, list } = REGION_KINDS[name];
    const taken = [...regions[list], ...(cutOff[list] ?? [])].map(({ id }) => id);
    if (counter) numbers[counter].current = nextRegionIdNumber(name, taken);
  }
  numbers.nextAnnotationZIndexRef.current = [
    ...regions.annotationRegions,
    ...regions.cutOffRegions.annotationRegions,
  ].reduce((zIndex, region) => Math.max(zIndex, region.zIndex + 1), 1);
}
