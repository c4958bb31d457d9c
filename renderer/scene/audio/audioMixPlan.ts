import type { SourceAudioTrackId } from '../../project/types';
import { sourceAudioTrackKind, splitSourceAudioPaths } from './sourceAudioPaths';

/** Which files make up a recording's sound, for the preview and the export alike. */
export interface AudioMixPlan {
  /** The recording's own track is named among the files. */
  hasEmbeddedSourceAudio: boolean;
  /** The files beside the recording that sound. */
  playbackPaths: string[];
  muteEmbeddedPreview: boolean;
  includeEmbeddedInExport: boolean;
  /** Whose level the recording's own track has: beside a microphone file it is the system's sound. */
  embeddedTrackId: SourceAudioTrackId;
}

export function buildAudioMixPlan(
  video: string | null | undefined,
  companionPaths: readonly string[],
): AudioMixPlan {
  const { hasEmbeddedSourceAudio, externalAudioPaths } = splitSourceAudioPaths(
    video,
    companionPaths,
  );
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
