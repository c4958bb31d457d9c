import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import type { ZoomFocus } from '../../project/types';

/** The index of the last sample at or before the time, -1 before the first. */
export function lastSampleIndexAt(samples: readonly { timeMs: number }[], timeMs: number): number {
  let low = -1;
  let high = samples.length;
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (samples[middle]!.timeMs <= timeMs) low = middle;
    else high = middle;
  }
  return low;
}

/** Where the recorded cursor was; null without samples. */
export function interpolateCursorPosition(
  samples: readonly CursorTelemetrySample[],
  timeMs: number,
): ZoomFocus | null {
  if (samples.length === 0) return null;
  const index = lastSampleIndexAt(samples, timeMs);
  const before = samples[Math.max(0, index)]!;
  const after = samples[Math.min(samples.length - 1, index + 1)]!;
  const span = after.timeMs - before.timeMs;
  const part = span > 0 ? (timeMs - before.timeMs) / span : 0;
  return {
    cx: before.cx + (after.cx - before.cx) * part,
    cy: before.cy + (after.cy - before.cy) * part,
  };
}
