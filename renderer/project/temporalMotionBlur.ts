import { clamp } from './clamp';

/** For `renderTemporalMotionBlurFrame`, which no export calls yet. */
export interface TemporalMotionBlurConfig {
  /** Odd, so that one sample lies on the frame's own time. */
  sampleCount: number;
  /** The share of the frame's duration that the samples cover. */
  shutterFraction: number;
  weightCurvePower: number;
}

interface TemporalMotionBlurSample {
  offsetUs: number;
  weight: number;
}

const MIN_MOTION_BLUR_SAMPLES = 3;
const MAX_MOTION_BLUR_SAMPLES = 61;
const MIN_SHUTTER_FRACTION = 0.18;
const MAX_SHUTTER_FRACTION = 3;

export function normalizeMotionBlurSampleCount(count: number): number {
  const clamped = clamp(Math.round(count), MIN_MOTION_BLUR_SAMPLES, MAX_MOTION_BLUR_SAMPLES);
  return clamped % 2 === 0 ? clamped + 1 : clamped;
}

/** Null when the amount is too small to see. */
export function getTemporalMotionBlurConfig(
  amount: number,
  overrides: { sampleCount?: number; shutterFraction?: number } = {},
): TemporalMotionBlurConfig | null {
  const strength = Number.isFinite(amount) ? Math.max(0, amount) : 0;
  if (strength < 0.001) return null;
  const ratio = Math.min(1, strength / 2);
  const { sampleCount, shutterFraction } = overrides;
  return {
    sampleCount:
      sampleCount !== undefined && Number.isFinite(sampleCount)
        ? normalizeMotionBlurSampleCount(sampleCount)
        : 3 + 2 * Math.round(ratio),
    shutterFraction:
      shutterFraction !== undefined && Number.isFinite(shutterFraction)
        ? clamp(shutterFraction, MIN_SHUTTER_FRACTION, MAX_SHUTTER_FRACTION)
        : 0.24 + 0.38 * ratio,
    weightCurvePower: 1.2 + 0.9 * ratio,
  };
}

/** The moments of one output frame that are drawn and added up, the middle one the strongest. */
export function getTemporalMotionBlurSamples(
  frameDurationUs: number,
  config: TemporalMotionBlurConfig,
): TemporalMotionBlurSample[] {
  const count = Math.max(1, Math.floor(config.sampleCount));
  if (count === 1) return [{ offsetUs: 0, weight: 1 }];
  const spanUs =
    Math.max(1, frameDurationUs) * clamp(config.shutterFraction, 0, MAX_SHUTTER_FRACTION);
  const middle = (count - 1) / 2;
  const weights = Array.from({ length: count }, (_, index) => {
    const distance = Math.abs(index - middle) / Math.max(1, middle);
    const bell = Math.max(0, Math.cos((distance * Math.PI) / 2));
    return 0.22 + 0.78 * bell ** config.weightCurvePower;
  });
  const total = weights.reduce((sum, weight) => sum + weight, 0) || 1;
  return weights.map((weight, index) => ({
    offsetUs: -spanUs / 2 + (index * spanUs) / (count - 1),
    weight: weight / total,
  }));
}
