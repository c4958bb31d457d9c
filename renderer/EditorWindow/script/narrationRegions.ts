import type { ProjectLink } from '../../../bridge/records/cloud';
import type { AudioRegion, ClipRegion } from '../../project/types';

const NARRATION_REGION_ID_PREFIX = 'quillary-narration-';

export function createNarrationRegion(
  audioPath: string,
  endMs: number,
  trackIndex: number,
): AudioRegion {
  return {
    id: NARRATION_REGION_ID_PREFIX + crypto.randomUUID(),
    startMs: 0,
    endMs,
    audioPath,
    volume: 1,
    normalize: false,
    trackIndex,
  };
}

/** The sounds on the timeline that the service has made. */
export function findNarrationIds(
  regions: readonly AudioRegion[],
  link: ProjectLink | null,
): string[] {
  return regions
    .map(({ id }) => id)
    .filter(
      (id) =>
        id.startsWith(NARRATION_REGION_ID_PREFIX) || link?.narrationAudioRegionIds.includes(id),
    );
}

export function hasVoiceover(link: ProjectLink | null, regions: readonly AudioRegion[]): boolean {
  return regions.some(({ id }) => link?.narrationAudioRegionIds.includes(id));
}

/** A track that no other added sound uses. */
export function nextNarrationTrackIndex(regions: readonly AudioRegion[]): number {
  return Math.max(-1, ...regions.map(({ trackIndex }) => trackIndex ?? 0)) + 1;
}

/**
 * The clips that a voiceover has muted, also after its sound was deleted by hand. A clip that is cut
 * in two leaves a part with a new name, so that those count that the user had not muted before.
 */
export function findVoiceoverMutedClips(
  link: ProjectLink | null,
  clips: readonly ClipRegion[],
): string[] {
  const muted = clips.filter((clip) => clip.muted).map(({ id }) => id);
  if (!muted.some((id) => link?.mutedClipIds.includes(id))) return [];
  return muted.filter((id) => !link?.clipIdsMutedBefore?.includes(id));
}

export function muteClips(
  clips: readonly ClipRegion[],
  isMuted: boolean,
  ids: readonly string[] = clips.map(({ id }) => id),
): ClipRegion[] {
  return clips.map((clip) =>
    ids.includes(clip.id) && Boolean(clip.muted) !== isMuted ? { ...clip, muted: isMuted } : clip,
  );
}
