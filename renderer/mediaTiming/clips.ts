import type { ClipRegion, TrimRegion } from '../project/types';

export function sortByStartMs<Region extends { startMs: number }>(
  regions: readonly Region[],
): Region[] {
  return [...regions].sort((a, b) => a.startMs - b.startMs);
}

export function getClipSpeed(clip: ClipRegion): number {
  return Number.isFinite(clip.speed) && clip.speed > 0 ? clip.speed : 1;
}

export function getClipSourceStartMs(clip: ClipRegion): number {
  return clip.sourceStartMs !== undefined && Number.isFinite(clip.sourceStartMs)
    ? clip.sourceStartMs
    : clip.startMs;
}

export function getClipSourceEndMs(clip: ClipRegion): number {
  const length = Math.max(0, clip.endMs - clip.startMs);
  return Math.round(getClipSourceStartMs(clip) + length * getClipSpeed(clip));
}

/** The stretches of the recording that no clip shows. */
export function deriveTrimRegionsFromClips(
  clips: readonly ClipRegion[],
  sourceDurationMs: number,
): TrimRegion[] {
  if (clips.length === 0) return [];
  const shown = clips
    .map((clip) => ({ startMs: getClipSourceStartMs(clip), endMs: getClipSourceEndMs(clip) }))
    .filter((span) => span.endMs > span.startMs);
  return gapsBetween(shown, sourceDurationMs).map((gap, index) => ({
    id: `trim-gap-${index + 1}`,
    ...gap,
  }));
}

/** The clips of a project from before clips existed: each lies where its source lies. */
export function deriveClipsFromTrimRegions(
  trims: readonly TrimRegion[],
  sourceDurationMs: number,
): ClipRegion[] {
  const spans =
    trims.length === 0
      ? [{ startMs: 0, endMs: sourceDurationMs }]
      : gapsBetween(trims, sourceDurationMs);
  return spans.map((span, index) => ({ id: `clip-${index + 1}`, ...span, speed: 1 }));
}

/** The stretches from 0 to the total that no span covers. */
function gapsBetween(
  spans: readonly { startMs: number; endMs: number }[],
  totalMs: number,
): { startMs: number; endMs: number }[] {
  const gaps: { startMs: number; endMs: number }[] = [];
  let cursor = 0;
  for (const span of sortByStartMs(spans)) {
    if (span.startMs > cursor) gaps.push({ startMs: cursor, endMs: span.startMs });
    cursor = Math.max(cursor, span.endMs);
  }
  if (cursor < totalMs) gaps.push({ startMs: cursor, endMs: totalMs });
  return gaps;
}

/**
 * A video's length is often known only after a while. The clip that the editor made over the whole
 * video grows with it, until any edit makes it the user's own. Null when nothing is to change.
 */
export function extendAutoFullTrackClip(
  clips: readonly ClipRegion[],
  autoClipId: string | null,
  rememberedEndMs: number | null,
  durationMs: number,
): ClipRegion[] | null {
  const [clip] = clips;
  const canGrow =
    autoClipId !== null &&
    rememberedEndMs !== null &&
    Number.isFinite(rememberedEndMs) &&
    Number.isFinite(durationMs) &&
    durationMs > rememberedEndMs;
  if (!canGrow || !clip || clips.length !== 1) return null;
  const isUntouched =
    clip.id === autoClipId &&
    clip.startMs === 0 &&
    clip.speed === 1 &&
    clip.endMs === rememberedEndMs;
  return isUntouched ? [{ ...clip, endMs: durationMs }] : null;
}
