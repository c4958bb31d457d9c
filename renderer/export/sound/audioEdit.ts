import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import type { Film } from '../../mediaTiming/film';
import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import type { AudioRegion, SourceAudioTrackSettings } from '../../project/types';

/** What the sound of an export depends on: a part of every export's configuration. */
export interface AudioEdit {
  /** The recording. */
  videoUrl: string;
  /** Fits the recording. */
  film: Film;
  /** Timeline time. */
  audioRegions?: readonly AudioRegion[];
  /** The recording's separate sound files, and by how much each starts after the recording. */
  sourceAudioFallbackPaths?: readonly string[];
  sourceAudioFallbackStartDelayMsByPath?: Readonly<Record<string, number>>;
  /** The levels of the recording's own sounds, by clip, and those of all other clips. */
  sourceAudioTrackSettingsByClip?: Record<string, SourceAudioTrackSettings>;
  defaultSourceAudioTrackSettings?: SourceAudioTrackSettings;
}

/** What has to be known of the recording to plan its sound. */
export type AudioSource = Pick<VideoSourceMetadata, 'hasAudio' | 'duration' | 'streamDuration'> &
  Partial<VideoSourceMetadata>;

export function getSourceDurationMs(source: AudioSource): number {
  return Math.round(1000 * resolveMediaDurationSeconds(source));
}
