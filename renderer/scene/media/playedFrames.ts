import { gapsBetween } from '../../mediaTiming/clips';
import { collectPlayedStretches, type PlayedStretch } from '../../mediaTiming/timeMapping';
import type { Span, SpeedRegion } from '../../project/types';

/** What an export plays of a recording of this length. */
export function playStretchesOf(
  durationSeconds: number,
  trimRegions: readonly Span[] = [],
  speedRegions: readonly SpeedRegion[] = [],
): PlayedStretch[] {
  return collectPlayedStretches(gapsBetween(trimRegions, 1000 * durationSeconds), speedRegions);
}

export function getOutputDurationMs(stretches: readonly PlayedStretch[]): number {
  const last = stretches.at(-1);
  return last ? last.outputStartMs + (last.endMs - last.startMs) / last.speed : 0;
}

export interface PlayedFrame {
  /** In the output. */
  index: number;
  sourceMs: number;
  stretch: PlayedStretch;
}

/** Less than this part of a frame counts as none: a length of 4.0000001 s has no extra frame. */
const ROUNDING = 0.001;

/**
 * The frames of the output. They are counted through, not for each stretch anew: a hundred cuts would
 * otherwise leave the picture seconds behind the sound.
 */
export function* listPlayedFrames(
  stretches: readonly PlayedStretch[],
  frameRate: number,
): Generator<PlayedFrame> {
  const frameMs = 1000 / frameRate;
  let index = 0;
  for (const stretch of stretches) {
    const outputEndMs = getOutputDurationMs([stretch]);
    for (; (index + ROUNDING) * frameMs < outputEndMs; index++) {
      const playedMs = Math.max(0, index * frameMs - stretch.outputStartMs) * stretch.speed;
      yield { index, sourceMs: stretch.startMs + playedMs, stretch };
    }
  }
}
