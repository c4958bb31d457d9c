import type { FilmStretch } from '../../../mediaTiming/film';
import { FASTEST_RATE } from '../../../mediaTiming/playbackRate';

/** How far the position may differ from the expected one. Milliseconds of the recording. */
const TOLERANCE_MS = 100;

/** Moves a playing element on where a speed is beyond its fastest rate. */
interface FastForward {
  /** To be asked at every frame; null while the element gets there by itself. Source time. */
  findPosition(positionMs: number, stretch: FilmStretch | null): number | null;
  /** Playback stops, or starts anew. */
  reset(): void;
}

export function createFastForward(now: () => number): FastForward {
  let last: { atMs: number; positionMs: number } | null = null;
  return {
    findPosition(positionMs, stretch) {
      if (!stretch || stretch.speed <= FASTEST_RATE) {
        last = null;
        return null;
      }
      const atMs = now();
      const expectedMs = last
        ? last.positionMs + (atMs - last.atMs) * stretch.speed
        : Number.NEGATIVE_INFINITY;
      // False when the user has moved the playhead elsewhere meanwhile.
      const isOnItsWay =
        last !== null &&
        last.positionMs - TOLERANCE_MS <= positionMs &&
        positionMs <= expectedMs + TOLERANCE_MS;
      const targetMs = isOnItsWay ? Math.min(expectedMs, stretch.endMs) : positionMs;
      last = { atMs, positionMs: targetMs };
      return targetMs > positionMs + TOLERANCE_MS ? targetMs : null;
    },
    reset() {
      last = null;
    },
  };
}
