import type { CursorTelemetrySample, CursorType } from '../../../bridge/records/recording';
import { lastSampleIndexAt } from './interpolateCursorPosition';

/**
 * What drawing a frame needs from the telemetry, prepared once: a long recording isn't searched
 * again for each frame.
 */
interface TelemetryIndex {
  clicks: CursorTelemetrySample[];
  /** The moments at which the cursor took another shape. */
  typeChanges: { timeMs: number; type: CursorType }[];
}

/** Telemetry lists are replaced, never changed. */
const indexes = new WeakMap<readonly CursorTelemetrySample[], TelemetryIndex>();

const CLICKS: readonly (string | undefined)[] = [
  'click',
  'double-click',
  'right-click',
  'middle-click',
];

export function isClickSample(sample: CursorTelemetrySample): boolean {
  return CLICKS.includes(sample.interactionType);
}

function indexOf(samples: readonly CursorTelemetrySample[]): TelemetryIndex {
  let index = indexes.get(samples);
  if (!index) {
    index = buildIndex(samples);
    indexes.set(samples, index);
  }
  return index;
}

function buildIndex(samples: readonly CursorTelemetrySample[]): TelemetryIndex {
  const index: TelemetryIndex = { clicks: [], typeChanges: [] };
  for (const sample of samples) {
    if (isClickSample(sample)) {
      index.clicks.push(sample);
    } else if (sample.cursorType && sample.cursorType !== index.typeChanges.at(-1)?.type) {
      index.typeChanges.push({ timeMs: sample.timeMs, type: sample.cursorType });
    }
  }
  return index;
}

export function latestClickAt(
  samples: readonly CursorTelemetrySample[],
  timeMs: number,
): CursorTelemetrySample | null {
  const { clicks } = indexOf(samples);
  return clicks[lastSampleIndexAt(clicks, timeMs)] ?? null;
}

export function nextClickAfter(
  samples: readonly CursorTelemetrySample[],
  timeMs: number,
): CursorTelemetrySample | null {
  const { clicks } = indexOf(samples);
  return clicks[lastSampleIndexAt(clicks, timeMs) + 1] ?? null;
}

/** A click reports the shape of what it has opened, so it counts only when nothing else does. */
export function cursorTypeAt(
  samples: readonly CursorTelemetrySample[],
  timeMs: number,
): CursorType {
  const { typeChanges } = indexOf(samples);
  return (
    typeChanges[lastSampleIndexAt(typeChanges, timeMs)]?.type ??
    samples[lastSampleIndexAt(samples, timeMs)]?.cursorType ??
    'arrow'
  );
}
