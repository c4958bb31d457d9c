/** Pages have the same clock as the main process, but what a page sends may be any number. */
export function clampEpochMs(value: unknown, now = Date.now()): number {
  return typeof value === 'number' && Number.isFinite(value)
    ? Math.min(now, Math.max(0, Math.round(value)))
    : now;
}
