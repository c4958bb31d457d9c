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
    'zoomRegions' | 'clipRegions' | 'annotationRegions' | 'audioRegions'
  >,
): void {
  const next = (kind: string, list: readonly { id: string }[]) =>
    nextRegionIdNumber(
      kind,
      list.map((region) => region.id),
    );
  numbers.nextZoomIdRef.current = next('zoom', regions.zoomRegions);
  numbers.nextClipIdRef.current = next('clip', regions.clipRegions);
  numbers.nextAnnotationIdRef.current = next('annotation', regions.annotationRegions);
  numbers.nextAudioIdRef.current = next('audio', regions.audioRegions);
  numbers.nextAnnotationZIndexRef.current = regions.annotationRegions.reduce(
    (zIndex, region) => Math.max(zIndex, region.zIndex + 1),
    1,
  );
}
