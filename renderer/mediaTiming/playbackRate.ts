import { clamp } from '../project/clamp';

/** Chromium throws for rates beyond these. */
export const SLOWEST_RATE = 1 / 16;
export const FASTEST_RATE = 16;

/**
 * Sets a media element's rate. An element can't play every speed: it then runs at the nearest one,
 * and its owner keeps it in place by seeking.
 */
export function setPlaybackRate(element: { playbackRate: number }, speed: number): void {
  const rate = Number.isFinite(speed) ? clamp(speed, SLOWEST_RATE, FASTEST_RATE) : 1;
  if (Math.abs(element.playbackRate - rate) > 0.001) element.playbackRate = rate;
}
