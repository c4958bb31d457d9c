import { clamp } from '../../project/clamp';
import type { SourceTrackLevel } from '../../project/types';

/** What a level makes of a sound; `measureGain` tells what the sound lacks to be as loud as others. */
export function levelGain(
  { volume, normalize }: SourceTrackLevel = { volume: 1, normalize: false },
  measureGain: () => number,
): number {
  const gain = Number.isFinite(volume) ? clamp(volume, 0, 1) : 1;
  return normalize ? gain * measureGain() : gain;
}
