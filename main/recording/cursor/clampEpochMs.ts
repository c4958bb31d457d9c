/** A page goes by the same clock as the main process, but what it sends may be anything. */
export function clampEpochMs(value: unknown, now = Date.now()): number {
  return typeof value === 'number' && Number.isFinite(value)
    ? Math.min(now, Math.max(0, Math.round(value)))
    : now;
}
