import { clamp } from '../../project/clamp';
import type {
  SourceAudioTrackId,
  SourceAudioTrackSettings,
  SourceTrackLevel,
} from '../../project/types';

export const normalizeGainBoost = 1.35;

/** A media element plays nothing louder than 1; the export has room above it. */
export function levelGain({ volume, normalize }: SourceTrackLevel, loudest: 1 | 2): number {
  const gain = volume * (normalize ? normalizeGainBoost : 1);
  return Number.isFinite(gain) ? clamp(gain, 0, loudest) : 1;
}

export function sourceTrackGain(
  settings: SourceAudioTrackSettings,
  trackId: SourceAudioTrackId,
  loudest: 1 | 2,
): number {
  const level = settings[trackId];
  return level ? levelGain(level, loudest) : 1;
}
