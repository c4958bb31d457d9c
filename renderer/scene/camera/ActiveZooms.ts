import type { ZoomRegion } from '../../project/types';
import { lastSampleIndexAt } from '../cursor/interpolateCursorPosition';
import {
  type ActiveZoom,
  findActiveZoomRegion,
  listZoomChanges,
  type ZoomOptions,
} from './findActiveZoomRegion';

/**
 * The zoom in force at any time, as `findActiveZoomRegion` finds it among all. Most of the time it is the
 * same as a moment before, and isn't looked for again.
 */
export class ActiveZooms {
  private readonly changes: { timeMs: number }[];
  /** By the number of changes before; undefined until asked for, null where a zoom comes or goes. */
  private readonly resting: (ActiveZoom | null | undefined)[] = [];

  constructor(
    private readonly regions: readonly ZoomRegion[],
    private readonly options: ZoomOptions,
  ) {
    this.changes = listZoomChanges(regions, options);
  }

  at(timeMs: number): ActiveZoom {
    const count = 1 + lastSampleIndexAt(this.changes, timeMs);
    return this.restingAt(count) ?? findActiveZoomRegion(this.regions, timeMs, this.options);
  }

  private restingAt(count: number): ActiveZoom | null {
    const { regions, changes, options, resting } = this;
    if (resting[count] === undefined) {
      const startMs = changes[count - 1]?.timeMs ?? Number.NEGATIVE_INFINITY;
      const endMs = changes[count]?.timeMs ?? Number.POSITIVE_INFINITY;
      const middle = findActiveZoomRegion(regions, (startMs + endMs) / 2, options);
      resting[count] = middle.strength === 0 || middle.strength === 1 ? middle : null;
    }
    return resting[count]!;
  }
}
