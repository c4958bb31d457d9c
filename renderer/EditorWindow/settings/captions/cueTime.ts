/** "1:05.250" */
export function formatCueTime(ms: number): string {
  const time = Math.max(0, Math.round(ms));
  const minutes = Math.floor(time / 60_000);
  const seconds = Math.floor((time % 60_000) / 1000);
  return `${minutes}:${String(seconds).padStart(2, '0')}.${String(time % 1000).padStart(3, '0')}`;
}

/** Milliseconds; null when the text is no time. Minutes and fraction may be left out. */
export function parseCueTime(text: string): number | null {
  const match = /^(?:(\d*):)?(\d{1,2})(?:\.(\d{1,3}))?$/.exec(text.trim());
  if (!match) return null;
  const [, minutes, seconds, fraction = ''] = match;
  return 1000 * (60 * Number(minutes ?? 0) + Number(seconds)) + Number(fraction.padEnd(3, '0'));
}
