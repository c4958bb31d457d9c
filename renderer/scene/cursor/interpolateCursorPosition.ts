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

const isAtEdge = (part: number) => part === 0 || part === 1;

/** Whether it was over another window or screen than the recorded one. */
export function isPointerOutside({ cx, cy, cursorType }: CursorTelemetrySample): boolean {
  return cursorType === 'not-allowed' && (isAtEdge(cx) || isAtEdge(cy));
}

/** Where the recorded cursor was; null without samples, and while it was outside of the picture. */
export function interpolateCursorPosition(
  samples: readonly CursorTelemetrySample[],
  timeMs: number,
): ZoomFocus | null {
  if (samples.length === 0) return null;
  const index = lastSampleIndexAt(samples, timeMs);
  const before = samples[Math.max(0, index)]!;
  if (isPointerOutside(before)) return null;
  const after = samples[Math.min(samples.length - 1, index + 1)]!;
  const span = after.timeMs - before.timeMs;
  const part = span > 0 ? (timeMs - before.timeMs) / span : 0;
  return {
    cx: before.cx + (after.cx - before.cx) * part,
    cy: before.cy + (after.cy - before.cy) * part,
  };
}
