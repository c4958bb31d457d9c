import { clamp } from '../../../project/clamp';
import { normalizeCropRegion } from '../../../project/cropRegion';
import type { CropRegion } from '../../../project/types';

/** The whole rectangle, or one of its corners. */
export type WebcamCropPart = 'move' | 'nw' | 'ne' | 'se' | 'sw';

const webcamCropMinSize = 0.08;

/** The crop after one of its parts was moved by fractions of the frame. */
export function dragWebcamCrop(
  crop: CropRegion,
  part: WebcamCropPart,
  dx: number,
  dy: number,
): CropRegion {
  const { x, y, width, height } = normalizeCropRegion(crop);
  if (part === 'move') {
    return normalizeCropRegion({
      x: clamp(x + dx, 0, 1 - width),
      y: clamp(y + dy, 0, 1 - height),
      width,
      height,
    });
  }
  let [left, top, right, bottom] = [x, y, x + width, y + height];
  if (part === 'nw' || part === 'sw') left = clamp(left + dx, 0, right - webcamCropMinSize);
  else right = clamp(right + dx, left + webcamCropMinSize, 1);
  if (part === 'nw' || part === 'ne') top = clamp(top + dy, 0, bottom - webcamCropMinSize);
  else bottom = clamp(bottom + dy, top + webcamCropMinSize, 1);
  return normalizeCropRegion({ x: left, y: top, width: right - left, height: bottom - top });
}

/** The same crop of the frame as a mirror shows it. */
export function mirrorWebcamCrop(crop: CropRegion): CropRegion {
  const { x, width, ...rows } = normalizeCropRegion(crop);
  return { ...rows, x: clamp(1 - x - width, 0, 1 - width), width };
}
