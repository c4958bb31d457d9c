/** "1:05". Minutes go on beyond 59. */
export function formatPlaybackTime(seconds: number): string {
  // A media element's duration is NaN before its metadata loads, and can be Infinity.
  if (!Number.isFinite(seconds) || seconds < 0) return '0:00';
  const whole = Math.floor(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}
