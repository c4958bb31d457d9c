import type { ProjectLink } from '../../../bridge/records/cloud';
import {
  type InstructionsDocument,
  isSpoken,
  voiceoverVersion,
} from '../../../bridge/records/cloudDocuments';
import { getClipSourceEndMs, getClipSourceStartMs } from '../../mediaTiming/clips';
import type { AudioRegion, ClipRegion, Span } from '../../project/types';
import type { TimelineValues } from '../document/timelineStore';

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
  return findNarrationIds(regions, link).length > 0;
}

/** Whether the service has spoken the script as it stands, and the timeline never had that. */
export function isVoiceoverNew(
  link: ProjectLink,
  instructions: InstructionsDocument | null,
): boolean {
  return isSpoken(instructions) && voiceoverVersion(instructions) !== link.voiceover;
}

/** A track that no other added sound uses. */
export function nextNarrationTrackIndex(regions: readonly AudioRegion[]): number {
  return Math.max(-1, ...regions.map(({ trackIndex }) => trackIndex ?? 0)) + 1;
}

const sourceSpanOf = (clip: ClipRegion): Span => ({
  startMs: getClipSourceStartMs(clip),
  endMs: getClipSourceEndMs(clip),
});

const isWithin = (clip: ClipRegion, spans: readonly Span[] = []) => {
  const { startMs, endMs } = sourceSpanOf(clip);
  const middleMs = (startMs + endMs) / 2;
  return spans.some((span) => span.startMs <= middleMs && middleMs < span.endMs);
};

type Tracks = Pick<TimelineValues, 'clipRegions' | 'audioRegions'>;

/**
 * The clips that a voiceover has muted. When its sound was deleted by hand, they are still told by
 * that everything is muted; later the user may have muted some for reasons of their own.
 */
export function findVoiceoverMutedClips(link: ProjectLink | null, tracks: Tracks): string[] {
  const { clipRegions, audioRegions } = tracks;
  // Another account has placed the voiceover, and only its link knows more.
  if (!link) {
    const isSilent = hasVoiceover(null, audioRegions) && clipRegions.every(({ muted }) => muted);
    return isSilent ? clipRegions.map(({ id }) => id) : [];
  }
  if (link.mutedClipIds.length === 0) return [];
  const isDeletedByHand =
    link.narrationAudioRegionIds.length > 0 && clipRegions.every(({ muted }) => muted);
  if (!hasVoiceover(link, audioRegions) && !isDeletedByHand) return [];
  return clipRegions
    .filter((clip) => clip.muted && !isWithin(clip, link.mutedBefore))
    .map(({ id }) => id);
}

/** What a link has to remember of its voiceover muting every clip that isn't muted yet. */
export function rememberMuting(
  link: ProjectLink,
  tracks: Tracks,
): Pick<ProjectLink, 'mutedClipIds' | 'mutedBefore'> {
  const known = findVoiceoverMutedClips(link, tracks);
  const isOwn = ({ id, muted }: ClipRegion) => !muted || known.includes(id);
  const { clipRegions } = tracks;
  return {
    mutedClipIds: clipRegions.filter(isOwn).map(({ id }) => id),
    mutedBefore: clipRegions.filter((clip) => !isOwn(clip)).map(sourceSpanOf),
  };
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
