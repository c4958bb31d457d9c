import { sayNumber } from './say';

const twoDigits = (value: number) => String(value).padStart(2, '0');

/**
 * "1:05", "1:49:01", and with decimals "1:05.250", or "1:05,250" in German. What isn't a time reads as its
 * beginning.
 */
export function formatClock(ms: number, decimals = 0): string {
  const time = Number.isFinite(ms) ? Math.max(0, ms) : 0;
  const unit = 10 ** decimals;
  // Rounded before it is taken apart, so that no minute has 60 seconds; whole seconds are those that
  // have passed.
  const units = decimals === 0 ? Math.floor(time / 1000) : Math.round((time * unit) / 1000);
  const seconds = Math.floor(units / unit);
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor(seconds / 60) % 60;
  const fraction = decimals === 0 ? '' : sayNumber((units % unit) / unit, decimals).slice(1);
  return `${hours > 0 ? `${hours}:${twoDigits(minutes)}` : minutes}:${twoDigits(seconds % 60)}${fraction}`;
}
