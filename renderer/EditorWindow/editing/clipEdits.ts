import { getClipSourceEndMs, getClipSourceStartMs, getClipSpeed } from '../../mediaTiming/clips';
import type { ClipRegion, Region } from '../../project/types';
import type { TimelineValues } from '../document/timelineStore';
import {
  changeEach,
  cutOut,
  doSpansOverlap,
  findRoom,
  followClip,
  hideOnceMore,
  isBlur,
  isOverOthers,
  leaveGivenUp,
  leaveStretch,
  makeRoom,
  reachesOn,
  reachNewEnds,
  sourceSpanOf,
  withoutInside,
} from './overClips';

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

function replaceClip(clips: readonly ClipRegion[], changed: ClipRegion): ClipRegion[] {
  return clips.map((clip) => (clip.id === changed.id ? changed : clip));
}

interface ClipSplit {
  lists: Pick<ClipEditLists, 'clipRegions' | 'sourceAudioTrackSettingsByClip'>;
  /** The part behind the cut. */
  rightId: string;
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
  return {
    rightId: right.id,
    lists: {
      clipRegions: lists.clipRegions.flatMap((other) => (other === clip ? [left, right] : [other])),
      sourceAudioTrackSettingsByClip: shareLevels(lists.sourceAudioTrackSettingsByClip, clip.id, [
        left.id,
        right.id,
      ]),
    },
  };
}

/**
 * The new clips sound like the one that they are made of, which keeps its levels too: undo brings it
 * back, but not its levels. For the same reason an undone clip may have left some under a new id.
 */
function shareLevels(
  settings: ClipEditLists['sourceAudioTrackSettingsByClip'],
  fromId: string,
  toIds: readonly string[],
) {
  const levels = settings[fromId];
  const others = Object.entries(settings).filter(([id]) => !toIds.includes(id));
  if (!levels && others.length === Object.keys(settings).length) return settings;
  return Object.fromEntries([...others, ...(levels ? toIds.map((id) => [id, levels]) : [])]);
}

/**
 * Moves or resizes a clip. Zooms and annotations go with a moved clip, and give way where a clip is
 * shortened. Null for an unknown clip.
 */
export function changeClipSpan(
  lists: ClipEditLists,
  clipId: string,
  span: { start: number; end: number },
): Partial<ClipEditLists> | null {
  const clip = lists.clipRegions.find(({ id }) => id === clipId);
  if (!clip) return null;
  const startMs = Math.round(span.start);
  const lengthMs = clip.endMs - clip.startMs;
  // Rounded by themselves, the ends of a moved clip may go different ways.
  const isMove = Math.abs(span.end - span.start - lengthMs) < 0.1;
  const endMs = isMove ? startMs + lengthMs : Math.round(span.end);
  const shiftMs = startMs - clip.startMs;
  const sourceStartMs = isMove
    ? getClipSourceStartMs(clip)
    : Math.max(0, Math.round(getClipSourceStartMs(clip) + shiftMs * getClipSpeed(clip)));
  const changed: ClipRegion = { ...clip, startMs, endMs, sourceStartMs };
  const clipRegions = replaceClip(lists.clipRegions, changed);
  if (isMove) {
    const follow = <Kind extends Region>(regions: Kind[], kind: 'zoom' | 'annotation') =>
      followClip(regions, lists.clipRegions, clip, changed, kind);
    return {
      clipRegions,
      zoomRegions: makeRoom(
        follow(lists.zoomRegions, 'zoom'),
        lists.zoomRegions,
        lists.clipRegions.filter((other) => other !== clip),
      ),
      annotationRegions: follow(lists.annotationRegions, 'annotation'),
    };
  }
  const givenUp = cutOut(clip, changed);
  const hidden = cutOut(sourceSpanOf(clip), sourceSpanOf(changed));
  return {
    clipRegions,
    zoomRegions: leaveGivenUp(lists.zoomRegions, lists.clipRegions, clip, givenUp),
    annotationRegions: hideOnceMore(
      changeEach(lists.annotationRegions, (annotation) => {
        const reaching = reachesOn(annotation, lists.clipRegions)
          ? reachNewEnds(annotation, clip, changed)
          : annotation;
        // A blur that goes on over another clip stays over the gap, in case the clip gets its end back.
        const waits = isBlur(reaching) && isOverOthers(reaching, lists.clipRegions, clip);
        return waits ? reaching : leaveGivenUp([reaching], lists.clipRegions, clip, givenUp);
      }),
      lists.clipRegions,
      clip,
      changed,
    ),
    audioRegions: withoutInside(lists.audioRegions, givenUp),
    // Speeds belong to the recording: they go with the source that is no longer shown.
    speedRegions: withoutInside(lists.speedRegions, hidden),
  };
}

type ClipSpeedChange =
  | {
      status: 'changed';
      lists: Pick<ClipEditLists, 'clipRegions' | 'zoomRegions' | 'annotationRegions'>;
    }
  | { status: 'overlaps-clip' }
  | { status: 'overlaps-zoom' };

/** Null for an unknown clip or a speed that isn't above 0. */
export function changeClipSpeed(
  lists: Pick<ClipEditLists, 'clipRegions' | 'zoomRegions' | 'annotationRegions'>,
  clipId: string | null,
  speed: number,
): ClipSpeedChange | null {
  const clip = lists.clipRegions.find(({ id }) => id === clipId);
  if (!clip || !Number.isFinite(speed) || speed <= 0) return null;
  const stretch = getClipSpeed(clip) / speed;
  const scale = (timelineMs: number, round = Math.round) =>
    round(clip.startMs + (timelineMs - clip.startMs) * stretch);
  const endMs = Math.max(clip.startMs + 1, scale(clip.endMs));

  if (endMs > findRoom(lists.clipRegions, clip).endMs) return { status: 'overlaps-clip' };

  const changed: ClipRegion = { ...clip, speed, endMs };
  /** Regions stay over the moments that they were laid over, on both sides of a cut. */
  const follow = <Kind extends Region>(region: Kind): Kind => {
    if (!doSpansOverlap(region, clip)) {
      // Over another clip, it only reaches into the gap that a slower clip fills.
      return isOverOthers(region, lists.clipRegions, clip) ? leaveStretch(region, changed) : region;
    }
    const [roundStart, roundEnd] = isBlur(region) ? [Math.floor, Math.ceil] : [];
    const startMs =
      region.startMs < clip.startMs ? region.startMs : scale(region.startMs, roundStart);
    const endsBehind = lists.clipRegions.some(
      (other) => other.startMs >= clip.endMs && doSpansOverlap(region, other),
    );
    // The gap behind a slower clip gets shorter, not longer.
    const latestEndMs = Math.max(region.endMs, endMs);
    const scaledEndMs = endsBehind
      ? latestEndMs
      : Math.min(scale(region.endMs, roundEnd), latestEndMs);
    return { ...region, startMs, endMs: Math.max(startMs + 1, scaledEndMs) };
  };
  const zoomRegions = lists.zoomRegions.map(follow);
  const collides = zoomRegions.some(
    (zoom, index) =>
      zoom !== lists.zoomRegions[index] &&
      zoomRegions.some((other) => other !== zoom && doSpansOverlap(zoom, other)),
  );
  if (collides) return { status: 'overlaps-zoom' };
  return {
    status: 'changed',
    lists: {
      clipRegions: replaceClip(lists.clipRegions, changed),
      zoomRegions,
      annotationRegions: changeEach(lists.annotationRegions, follow),
    },
  };
}

/** Removes a clip with what lies over it and leaves a gap. Null for an unknown clip. */
export function deleteClip(lists: ClipEditLists, clipId: string): Partial<ClipEditLists> | null {
  const clip = lists.clipRegions.find(({ id }) => id === clipId);
  if (!clip) return null;
  return {
    clipRegions: lists.clipRegions.filter((other) => other !== clip),
    zoomRegions: leaveGivenUp(lists.zoomRegions, lists.clipRegions, clip, [clip]),
    annotationRegions: leaveGivenUp(lists.annotationRegions, lists.clipRegions, clip, [clip]),
    audioRegions: withoutInside(lists.audioRegions, [clip]),
    speedRegions: withoutInside(lists.speedRegions, [sourceSpanOf(clip)]),
  };
}
