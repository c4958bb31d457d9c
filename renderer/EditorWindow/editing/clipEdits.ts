import { getClipSourceEndMs, getClipSourceStartMs, getClipSpeed } from '../../mediaTiming/clips';
import { createPartNames } from '../../mediaTiming/regionIds';
import { toClipSourceMs } from '../../mediaTiming/timeMapping';
import type { ClipRegion, Region } from '../../project/types';
import type { TimelineValues } from '../document/timelineStore';
import {
  type ClipChange,
  hideOnceMore,
  keepCutOff,
  keepSounds,
  layBack,
  layBackSounds,
  reachOn,
} from './cutOffRegions';
import {
  changeEach,
  cutOut,
  doSpansOverlap,
  findRoom,
  followClip,
  isBlur,
  isOverOthers,
  leaveGivenUp,
  leaveStretch,
  makeRoom,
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
  | 'cutOffRegions'
  | 'sourceAudioTrackSettingsByClip'
>;

function replaceClip(clips: readonly ClipRegion[], changed: ClipRegion): ClipRegion[] {
  return clips.map((clip) => (clip.id === changed.id ? changed : clip));
}

/** What was cut off may return under its own name, so nothing else may have that. */
const createIds = (lists: ClipEditLists, field: 'zoomRegions' | 'annotationRegions') =>
  createPartNames([...lists[field], ...lists.cutOffRegions[field]]);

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

/** Zooms and annotations go with a moved clip. */
function moveClip(lists: ClipEditLists, clip: ClipRegion, changed: ClipRegion) {
  const { clipRegions, zoomRegions, annotationRegions } = lists;
  const follow = <Kind extends Region>(regions: Kind[], createId: (region: Region) => string) =>
    followClip(regions, clipRegions, clip, changed, createId);
  const zooms = follow(zoomRegions, createIds(lists, 'zoomRegions'));
  return {
    zoomRegions: makeRoom(zooms, zoomRegions, clipRegions, clip),
    annotationRegions: follow(annotationRegions, createIds(lists, 'annotationRegions')),
  };
}

/** What lies over a clip goes with the footage that is cut off, and comes back with it. */
function trimClip(lists: ClipEditLists, clip: ClipRegion, changed: ClipRegion) {
  const { clipRegions, zoomRegions, annotationRegions, audioRegions, cutOffRegions } = lists;
  const change: ClipChange = { clips: clipRegions, clip, changed };
  const givenUp = cutOut(clip, changed);
  const createAnnotationId = createIds(lists, 'annotationRegions');

  const zoomsLeft = leaveGivenUp(zoomRegions, clipRegions, clip, givenUp);
  const zooms = layBack(
    zoomsLeft,
    keepCutOff(cutOffRegions.zoomRegions, zoomRegions, zoomsLeft, change),
    change,
    createIds(lists, 'zoomRegions'),
  );
  const annotationsLeft = leaveGivenUp(
    reachOn(annotationRegions, cutOffRegions.annotationRegions, change),
    clipRegions,
    clip,
    givenUp,
  );
  const annotations = layBack(
    annotationsLeft,
    keepCutOff(cutOffRegions.annotationRegions, annotationRegions, annotationsLeft, change),
    change,
    createAnnotationId,
  );
  const soundsLeft = withoutInside(audioRegions, givenUp);
  const sounds = layBackSounds(
    soundsLeft,
    keepSounds(cutOffRegions.audioRegions, audioRegions, soundsLeft, clip),
    change,
  );
  return {
    zoomRegions: zooms.regions,
    annotationRegions: hideOnceMore(annotations.regions, change, createAnnotationId),
    audioRegions: sounds.regions,
    cutOffRegions: {
      zoomRegions: zooms.kept,
      annotationRegions: annotations.kept,
      audioRegions: sounds.kept,
    },
    // Speeds belong to the recording: they go with the source that is no longer shown.
    speedRegions: withoutInside(
      lists.speedRegions,
      cutOut(sourceSpanOf(clip), sourceSpanOf(changed)),
    ),
  };
}

/** Moves or resizes a clip. Null for an unknown clip. */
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
  const sourceStartMs = isMove
    ? getClipSourceStartMs(clip)
    : Math.max(0, Math.round(toClipSourceMs(clip, startMs)));
  const changed: ClipRegion = { ...clip, startMs, endMs, sourceStartMs };
  return {
    clipRegions: replaceClip(lists.clipRegions, changed),
    ...(isMove ? moveClip(lists, clip, changed) : trimClip(lists, clip, changed)),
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
  const { clipRegions, zoomRegions, annotationRegions, audioRegions, cutOffRegions } = lists;
  const change = { clips: clipRegions, clip, changed: null };
  const zoomsLeft = leaveGivenUp(zoomRegions, clipRegions, clip, [clip]);
  const annotationsLeft = leaveGivenUp(annotationRegions, clipRegions, clip, [clip]);
  const soundsLeft = withoutInside(audioRegions, [clip]);
  const kept = cutOffRegions;
  return {
    clipRegions: clipRegions.filter((other) => other !== clip),
    zoomRegions: zoomsLeft,
    annotationRegions: annotationsLeft,
    audioRegions: soundsLeft,
    cutOffRegions: {
      zoomRegions: keepCutOff(kept.zoomRegions, zoomRegions, zoomsLeft, change),
      annotationRegions: keepCutOff(
        kept.annotationRegions,
        annotationRegions,
        annotationsLeft,
        change,
      ),
      audioRegions: keepSounds(kept.audioRegions, audioRegions, soundsLeft, clip),
    },
    speedRegions: withoutInside(lists.speedRegions, [sourceSpanOf(clip)]),
  };
}
