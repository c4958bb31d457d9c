/*
 * Reads crops stored as fractions of the source picture, turns them into source pixels, and
 * carries places over from one crop to another. The check for a full crop and the pixel rectangle
 * both normalize their input first, so they also take a missing or partial crop.
 * `changeCropOfPlace` doesn't: it divides by the sides of `to` as given, so neither may be 0.
 */
import { clamp } from './clamp';
import { readNumber, readRecord } from './readValue';
import type { AnnotationRegion, CropRegion } from './types';

/** Source pixels, not rounded. */
interface CropSourceRect {
  sx: number;
  sy: number;
  sw: number;
  sh: number;
}

const SMALLEST_SIDE = 0.01;

export function normalizeCropRegion(value?: unknown): CropRegion {
  const crop = readRecord(value);
  const x = readNumber(crop.x, 0, 1 - SMALLEST_SIDE, 0);
  const y = readNumber(crop.y, 0, 1 - SMALLEST_SIDE, 0);
  // With x = 0.25 the width has a limit of 0.75, which is also its default, so the region ends
  // inside the source.
  return {
    x,
    y,
    width: readNumber(crop.width, SMALLEST_SIDE, 1 - x, 1 - x),
    height: readNumber(crop.height, SMALLEST_SIDE, 1 - y, 1 - y),
  };
}

export function isFullCropRegion(crop?: Partial<CropRegion> | null): boolean {
  const { x, y, width, height } = normalizeCropRegion(crop);
  return x <= 0 && y <= 0 && width >= 1 && height >= 1;
}

export function getCropSourceRect(
  crop: Partial<CropRegion> | null | undefined,
  sourceWidth: number,
  sourceHeight: number,
): CropSourceRect {
  const { x, y, width, height } = normalizeCropRegion(crop);
  const fullWidth = Math.max(1, sourceWidth);
  const fullHeight = Math.max(1, sourceHeight);
  // Stays a pixel short of the edge, so that `sw` can be at least 1: in a source 50 wide, x = 0.99
  // gives 49 instead of 49.5.
  const sx = clamp(x * fullWidth, 0, fullWidth - 1);
  const sy = clamp(y * fullHeight, 0, fullHeight - 1);
  return {
    sx,
    sy,
    sw: clamp(width * fullWidth, 1, fullWidth - sx),
    sh: clamp(height * fullHeight, 1, fullHeight - sy),
  };
}

/** Where something lies, in percent of a picture. */
export type PicturePlace = Pick<AnnotationRegion, 'position' | 'size'>;

export const isSameCrop = (a: CropRegion, b: CropRegion) =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

/** The same place of the recording, in percent of the picture that another crop shows. */
export function changeCropOfPlace(
  { position, size }: PicturePlace,
  from: CropRegion,
  to: CropRegion,
): PicturePlace {
  // Equal crops skip the arithmetic and its rounding. Otherwise, going from the full picture to a
  // crop with x = 0.25 and width 0.5, a position of 50 becomes (-25 + 50) / 0.5 = 50, and a width
  // of 20 becomes 40. Results below 0 or above 100 are kept: they lie outside the new crop.
  if (isSameCrop(from, to)) return { position, size };
  return {
    position: {
      x: (100 * (from.x - to.x) + position.x * from.width) / to.width,
      y: (100 * (from.y - to.y) + position.y * from.height) / to.height,
    },
    size: {
      width: (size.width * from.width) / to.width,
      height: (size.height * from.height) / to.height,
    },
  };
}
