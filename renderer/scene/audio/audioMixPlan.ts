import type { SourceAudioTrackId } from '../../project/types';
import { sourceAudioTrackKind, splitSourceAudioPaths } from './sourceAudioPaths';

/** Which files make up a recording's sound, for the preview and the export alike. */
interface AudioMixPlan {
  /** The list of sound files names the recording itself, so its own track is part of the mix. */
  hasEmbeddedSourceAudio: boolean;
  /** The files beside the recording that sound. */
  playbackPaths: string[];
  muteEmbeddedPreview: boolean;
  includeEmbeddedInExport: boolean;
  /**
   * The track whose level applies to the recording's own sound. Beside a microphone file, that
   * sound is the system's.
   */
  embeddedTrackId: SourceAudioTrackId;
}

export function buildAudioMixPlan(
  video: string | null | undefined,
  sidecarPaths: readonly string[],
): AudioMixPlan {
  const { hasEmbeddedSourceAudio, externalAudioPaths } = splitSourceAudioPaths(video, sidecarPaths);
  const findFirst = (kind: SourceAudioTrackId) =>
    externalAudioPaths.find((path) => sourceAudioTrackKind(path) === kind);
  const [system, mic, mixed] = [findFirst('system'), findFirst('mic'), findFirst('mixed')];
  const separate = [system, mic].filter((path) => path !== undefined);
  const includeEmbeddedInExport = !system && !mixed;
  return {
    hasEmbeddedSourceAudio,
    playbackPaths: separate.length > 0 || !mixed ? separate : [mixed],
    muteEmbeddedPreview: separate.length > 0 && !includeEmbeddedInExport,
    includeEmbeddedInExport,
    embeddedTrackId: separate.length > 0 ? 'system' : 'mixed',
  };
}
