/** Milliseconds; null when the text is no time. Hours, minutes and fraction may be left out. */
export function parseCueTime(text: string): number | null {
  const match = /^(?:(?:(\d+):(?=\d\d:))?(\d*):)?(\d{1,2})(?:[.,](\d{1,3}))?$/.exec(text.trim());
  if (!match) return null;
  const [, hours, minutes, seconds, fraction = ''] = match;
  const wholeSeconds = 3600 * Number(hours ?? 0) + 60 * Number(minutes ?? 0) + Number(seconds);
  return 1000 * wholeSeconds + Number(fraction.padEnd(3, '0'));
}
