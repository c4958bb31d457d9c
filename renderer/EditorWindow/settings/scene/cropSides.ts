/*
 * Converts between a crop rectangle, in fractions of the recording, and the percent cut off each
 * side. `cropSide` returns a new region and limits the cut so that a strip of the recording
 * remains.
 */
import type { CropRegion } from '../../../project/types';

export type CropSide = 'top' | 'bottom' | 'left' | 'right';

/**
 * The least width or height that a cut leaves, as a fraction: 5%.
 */
const SMALLEST_SIDE = 0.05;

/** Whole percent of the recording that are cut off each side. */
export function getCropInsets({ x, y, width, height }: CropRegion): Record<CropSide, number> {
  const toPercent = (part: number) => Math.round(100 * part);
  return {
    top: toPercent(y),
    bottom: toPercent(1 - y - height),
    left: toPercent(x),
    right: toPercent(1 - x - width),
  };
}

/** Moves one side; the opposite one stays. */
export function cropSide(crop: CropRegion, side: CropSide, percent: number): CropRegion {
  const inset = percent / 100;
  const { x, y, width, height } = crop;
  switch (side) {
    case 'top': {
      // Moving the top changes `y` and `height` together so that their sum, the bottom edge,
      // holds. With `y` 0 and `height` 0.5, a cut of 50 stops at 0.45 and leaves 0.05.
      const top = Math.min(inset, y + height - SMALLEST_SIDE);
      return { ...crop, y: top, height: y + height - top };
    }
    case 'left': {
      const left = Math.min(inset, x + width - SMALLEST_SIDE);
      return { ...crop, x: left, width: x + width - left };
    }
    case 'bottom':
      // Here the origin stays and just the length changes: with `y` 0.1, a cut of 20 gives a
      // height of 0.7.
      return { ...crop, height: Math.max(SMALLEST_SIDE, 1 - y - inset) };
    case 'right':
      return { ...crop, width: Math.max(SMALLEST_SIDE, 1 - x - inset) };
  }
}
