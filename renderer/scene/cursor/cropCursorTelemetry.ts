import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { isSameCrop } from '../../project/cropRegion';
import type { CropRegion } from '../../project/types';
import { isPointerOutside } from './interpolateCursorPosition';

interface CroppedPoint {
  cx: number;
  cy: number;
  visible: boolean;
}

const EDGE_TOLERANCE = 0.000001;

/** From fractions of the captured frame to fractions of what the crop leaves of it. */
export function mapPointIntoCrop(
  point: { cx: number; cy: number },
  crop?: CropRegion | null,
): CroppedPoint {
  if (!crop) return { cx: point.cx, cy: point.cy, visible: true };
  if (crop.width <= 0 || crop.height <= 0) return { cx: point.cx, cy: point.cy, visible: false };
  const cx = (point.cx - crop.x) / crop.width;
  const cy = (point.cy - crop.y) / crop.height;
  return { cx, cy, visible: isInside(cx) && isInside(cy) };
}

function isInside(part: number): boolean {
  return part >= -EDGE_TOLERANCE && part <= 1 + EDGE_TOLERANCE;
}

interface CroppedTelemetry {
  crop: CropRegion;
  samples: readonly CursorTelemetrySample[];
}

const croppedTelemetry = new WeakMap<readonly CursorTelemetrySample[], CroppedTelemetry>();

/**
 * The telemetry in the fractions in which zooms are stated. The camera asks at every frame, so the
 * last answer for a recording is kept.
 */
export function cropCursorTelemetry(
  samples: readonly CursorTelemetrySample[],
  crop?: CropRegion | null,
): readonly CursorTelemetrySample[] {
  if (!crop || (crop.x === 0 && crop.y === 0 && crop.width === 1 && crop.height === 1)) {
    return samples;
  }
  const known = croppedTelemetry.get(samples);
  if (known && isSameCrop(known.crop, crop)) return known.samples;
  const cropped = samples.map((sample) => {
    if (isPointerOutside(sample)) return sample;
    const { cx, cy } = mapPointIntoCrop(sample, crop);
    return { ...sample, cx, cy };
  });
  croppedTelemetry.set(samples, { crop, samples: cropped });
  return cropped;
}
