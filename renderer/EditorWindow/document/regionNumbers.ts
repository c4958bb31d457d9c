import { nextRegionIdNumber } from '../../mediaTiming/regionIds';
import type { TimelineValues } from './timelineStore';
import { type Cell, cell } from './valueStore';

/**
 * The numbers in the ids of the next new regions, such as "zoom-3", so that no id is given twice.
 */
export interface RegionNumbers {
  readonly nextZoomIdRef: Cell<number>;
  readonly nextClipIdRef: Cell<number>;
  readonly nextAudioIdRef: Cell<number>;
  readonly nextAnnotationIdRef: Cell<number>;
  readonly nextAnnotationZIndexRef: Cell<number>;
}

export const createRegionNumbers = (): RegionNumbers => ({
  nextZoomIdRef: cell(1),
  nextClipIdRef: cell(1),
  nextAudioIdRef: cell(1),
  nextAnnotationIdRef: cell(1),
  nextAnnotationZIndexRef: cell(1),
});

/** Makes new regions continue the numbers of the present ones. */
export function continueRegionNumbers(
  numbers: RegionNumbers,
  regions: Pick<
    TimelineValues,
    'zoomRegions' | 'clipRegions' | 'annotationRegions' | 'audioRegions' | 'cutOffRegions'
  >,
): void {
  const next = (kind: string, ...lists: readonly { id: string }[][]) =>
    nextRegionIdNumber(
      kind,
      lists.flat().map((region) => region.id),
    );
  // What was cut off may return under its name.
  const { cutOffRegions: cutOff } = regions;
  numbers.nextZoomIdRef.current = next('zoom', regions.zoomRegions, cutOff.zoomRegions);
  numbers.nextClipIdRef.current = next('clip', regions.clipRegions);
  numbers.nextAnnotationIdRef.current = next(
    'annotation',
    regions.annotationRegions,
    cutOff.annotationRegions,
  );
  numbers.nextAudioIdRef.current = next('audio', regions.audioRegions, cutOff.audioRegions);
  numbers.nextAnnotationZIndexRef.current = regions.annotationRegions.reduce(
    (zIndex, region) => Math.max(zIndex, region.zIndex + 1),
    1,
  );
}
