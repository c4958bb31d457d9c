import { clamp } from '../project/clamp';

/** Chromium throws for rates beyond these. */
const SLOWEST_RATE = 1 / 16;
export const FASTEST_RATE = 16;

/**
 * The way to set a media element's rate: a speed that no element can play runs as near to it as
 * possible, and whoever follows the recording catches up by seeking.
 */
export function setPlaybackRate(element: { playbackRate: number }, speed: number): void {
  const rate = Number.isFinite(speed) ? clamp(speed, SLOWEST_RATE, FASTEST_RATE) : 1;
  if (Math.abs(element.playbackRate - rate) > 0.001) element.playbackRate = rate;
}
