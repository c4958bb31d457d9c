import { clamp } from '../../project/clamp';
import type {
  SourceAudioTrackId,
  SourceAudioTrackSettings,
  SourceTrackLevel,
} from '../../project/types';

export const normalizeGainBoost = 1.35;

/** For the preview, whose media elements play nothing louder than 1. */
export function levelGain({ volume, normalize }: SourceTrackLevel): number {
  const gain = volume * (normalize ? normalizeGainBoost : 1);
  return Number.isFinite(gain) ? clamp(gain, 0, 1) : 1;
}

export function sourceTrackGain(
  settings: SourceAudioTrackSettings,
  trackId: SourceAudioTrackId,
): number {
  const level = settings[trackId];
  return level ? levelGain(level) : 1;
}
