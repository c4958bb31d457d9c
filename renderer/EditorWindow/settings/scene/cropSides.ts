import type { CropRegion } from '../../../projectPersistence/types';

export type CropSide = 'top' | 'bottom' | 'left' | 'right';

const SMALLEST_SIDE = 0.05;

/** Whole percent of the recording that is cut off a side. */
export function getCropInset({ x, y, width, height }: CropRegion, side: CropSide): number {
  const insets = { top: y, bottom: 1 - y - height, left: x, right: 1 - x - width };
  return Math.round(100 * insets[side]);
}

/** Moves one side; the opposite one stays. */
export function cropSide(crop: CropRegion, side: CropSide, percent: number): CropRegion {
  const inset = percent / 100;
  const { x, y, width, height } = crop;
  switch (side) {
    case 'top': {
      const top = Math.min(inset, y + height - SMALLEST_SIDE);
      return { ...crop, y: top, height: y + height - top };
    }
    case 'left': {
      const left = Math.min(inset, x + width - SMALLEST_SIDE);
      return { ...crop, x: left, width: x + width - left };
    }
    case 'bottom':
      return { ...crop, height: Math.max(SMALLEST_SIDE, 1 - y - inset) };
    case 'right':
      return { ...crop, width: Math.max(SMALLEST_SIDE, 1 - x - inset) };
  }
}
