import { getClipSourceEndMs, getClipSourceStartMs, getClipSpeed } from '../../mediaTiming/clips';
import type { AudioRegion, ClipRegion, Span, ZoomRegion } from '../../project/types';
import type { TimelineValues } from '../document/timelineStore';

/** The lists that a clip command reads; what it changes comes back as a part of them. */
export type ClipEditLists = Pick<
  TimelineValues,
  | 'clipRegions'
  | 'zoomRegions'
  | 'annotationRegions'
  | 'speedRegions'
  | 'audioRegions'
  | 'sourceAudioTrackSettingsByClip'
>;

/** Touching ends don't overlap. */
export function doSpansOverlap(a: Span, b: Span): boolean {
  return a.startMs < b.endMs && b.startMs < a.endMs;
}

const isEmpty = (span: Span) => span.endMs <= span.startMs;

function replaceClip(clips: readonly ClipRegion[], changed: ClipRegion): ClipRegion[] {
  return clips.map((clip) => (clip.id === changed.id ? changed : clip));
}

/** Without the regions that lie on a stretch; the same list when there are none. */
function withoutOverlapping<Region extends Span>(
  regions: Region[],
  stretches: readonly Span[],
): Region[] {
  const isFree = (region: Region) => !stretches.some((stretch) => doSpansOverlap(region, stretch));
  return regions.every(isFree) ? regions : regions.filter(isFree);
}

/** A sound that goes on beyond a stretch stays: music may lie under the whole edit. */
function withoutSoundsInside(sounds: AudioRegion[], stretches: readonly Span[]): AudioRegion[] {
  const goesOn = (sound: Span) =>
    !stretches.some(({ startMs, endMs }) => startMs <= sound.startMs && sound.endMs <= endMs);
  return sounds.every(goesOn) ? sounds : sounds.filter(goesOn);
}

export interface ClipSplit {
  lists: Pick<ClipEditLists, 'clipRegions' | 'sourceAudioTrackSettingsByClip'>;
  splitId: string;
  leftId: string;
}

/** Null when no clip lies around the time. */
export function splitClipAt(
  lists: Pick<ClipEditLists, 'clipRegions' | 'sourceAudioTrackSettingsByClip'>,
  timelineMs: number,
  createClipId: () => string,
): ClipSplit | null {
  const cutMs = Math.round(timelineMs);
  const clip = lists.clipRegions.find(({ startMs, endMs }) => startMs < cutMs && cutMs < endMs);
  if (!clip) return null;
  const left: ClipRegion = { ...clip, id: createClipId(), endMs: cutMs };
  const right: ClipRegion = {
    ...clip,
    id: createClipId(),
    startMs: cutMs,
    sourceStartMs: getClipSourceEndMs(left),
  };
  const levels = lists.sourceAudioTrackSettingsByClip[clip.id];
  return {
    splitId: clip.id,
    leftId: left.id,
    lists: {
      clipRegions: lists.clipRegions.flatMap((other) => (other === clip ? [left, right] : [other])),
      // The old clip keeps its levels too: undo brings it back, but not its levels.
      sourceAudioTrackSettingsByClip: levels
        ? { ...lists.sourceAudioTrackSettingsByClip, [left.id]: levels, [right.id]: levels }
        : lists.sourceAudioTrackSettingsByClip,
    },
  };
}

/**
 * Moves or resizes a clip. Zooms go with a moved clip; what lies on the part of the timeline that
 * the clip gives up is removed. Null for an unknown clip.
 */
export function changeClipSpan(
  lists: ClipEditLists,
  clipId: string,
  span: { start: number; end: number },
): Partial<ClipEditLists> | null {
  const clip = lists.clipRegions.find(({ id }) => id === clipId);
  if (!clip) return null;
  const startMs = Math.round(span.start);
  const endMs = Math.round(span.end);
  const shiftMs = startMs - clip.startMs;
  const isMove = endMs - clip.endMs === shiftMs;
  const sourceStartMs = isMove
    ? getClipSourceStartMs(clip)
    : Math.max(0, Math.round(getClipSourceStartMs(clip) + shiftMs * getClipSpeed(clip)));
  const changed: ClipRegion = { ...clip, startMs, endMs, sourceStartMs };

  const zoomRegions =
    isMove && shiftMs !== 0
      ? lists.zoomRegions.map((zoom) =>
          doSpansOverlap(zoom, clip) ? shiftZoom(zoom, shiftMs) : zoom,
        )
      : lists.zoomRegions;
  // Only the clip's own old place is given up, wherever it goes: other clips may lie in between.
  const givenUp = cutOut(clip, changed);
  const hidden = cutOut(sourceSpanOf(clip), sourceSpanOf(changed));
  return {
    clipRegions: replaceClip(lists.clipRegions, changed),
    zoomRegions: withoutOverlapping(zoomRegions, givenUp),
    annotationRegions: withoutOverlapping(lists.annotationRegions, givenUp),
    audioRegions: withoutSoundsInside(lists.audioRegions, givenUp),
    // Speeds belong to the recording: they go with the source that is no longer shown.
    speedRegions: withoutOverlapping(lists.speedRegions, hidden),
  };
}

function shiftZoom(zoom: ZoomRegion, byMs: number): ZoomRegion {
  return { ...zoom, startMs: zoom.startMs + byMs, endMs: zoom.endMs + byMs };
}

function sourceSpanOf(clip: ClipRegion): Span {
  return { startMs: getClipSourceStartMs(clip), endMs: getClipSourceEndMs(clip) };
}

/** The parts of a span that another one doesn't cover. */
function cutOut(span: Span, cover: Span): Span[] {
  return [
    { startMs: span.startMs, endMs: Math.min(cover.startMs, span.endMs) },
    { startMs: Math.max(cover.endMs, span.startMs), endMs: span.endMs },
  ].filter((part) => !isEmpty(part));
}

export type ClipSpeedChange =
  | { status: 'changed'; lists: Pick<ClipEditLists, 'clipRegions' | 'zoomRegions'> }
  | { status: 'overlaps-clip' }
  | { status: 'overlaps-zoom' };

/** Null for an unknown clip or a speed that isn't above 0. */
export function changeClipSpeed(
  lists: Pick<ClipEditLists, 'clipRegions' | 'zoomRegions'>,
  clipId: string | null,
  speed: number,
): ClipSpeedChange | null {
  const clip = lists.clipRegions.find(({ id }) => id === clipId);
  if (!clip || !Number.isFinite(speed) || speed <= 0) return null;
  const stretch = getClipSpeed(clip) / speed;
  const scale = (timelineMs: number) =>
    Math.round(clip.startMs + (timelineMs - clip.startMs) * stretch);
  const endMs = Math.round(
    clip.startMs + (Math.max(0, clip.endMs - clip.startMs) * getClipSpeed(clip)) / speed,
  );

  const nextStartMs = Math.min(
    ...lists.clipRegions
      .filter((other) => other !== clip && other.startMs >= clip.endMs)
      .map((other) => other.startMs),
  );
  if (endMs > nextStartMs) return { status: 'overlaps-clip' };

  const changedZooms = new Set<ZoomRegion>();
  const zoomRegions = lists.zoomRegions.map((zoom) => {
    if (zoom.startMs < clip.startMs || zoom.startMs >= clip.endMs) return zoom;
    const changed = { ...zoom, startMs: scale(zoom.startMs), endMs: scale(zoom.endMs) };
    changedZooms.add(changed);
    return changed;
  });
  const collides = [...changedZooms].some((zoom) =>
    zoomRegions.some((other) => other !== zoom && doSpansOverlap(zoom, other)),
  );
  if (collides) return { status: 'overlaps-zoom' };
  return {
    status: 'changed',
    lists: {
      clipRegions: replaceClip(lists.clipRegions, { ...clip, speed, endMs }),
      zoomRegions,
    },
  };
}

/** Removes a clip with what lies over it and leaves a gap. Null for an unknown clip. */
export function deleteClip(lists: ClipEditLists, clipId: string): Partial<ClipEditLists> | null {
  const clip = lists.clipRegions.find(({ id }) => id === clipId);
  if (!clip) return null;
  return {
    clipRegions: lists.clipRegions.filter((other) => other !== clip),
    zoomRegions: withoutOverlapping(lists.zoomRegions, [clip]),
    annotationRegions: withoutOverlapping(lists.annotationRegions, [clip]),
    audioRegions: withoutSoundsInside(lists.audioRegions, [clip]),
    speedRegions: withoutOverlapping(lists.speedRegions, [sourceSpanOf(clip)]),
  };
}
