import { getClipSourceEndMs, getClipSourceStartMs, getClipSpeed } from '../../mediaTiming/clips';
import { toClipSourceMs } from '../../mediaTiming/timeMapping';
import { createPartNames } from '../../project/regionIds';
import {
  COVERING_KIND_NAMES,
  type CoveringKindName,
  type CoveringList,
  REGION_KINDS,
} from '../../project/regionKinds';
import type { ClipRegion, Region } from '../../project/types';
import type { TimelineValues } from '../document/timelineStore';
import { type Covering, followTrim, followTrimWhole, nameCutOff } from './cutOffRegions';
import {
  type ClipChange,
  changeEach,
  cutOut,
  doSpansOverlap,
  findRoom,
  followClip,
  isBlur,
  isOverOthers,
  leaveStretch,
  listClipsAfter,
  sourceSpanOf,
  withoutInside,
} from './overClips';

/** The lists that a clip command reads; what it changes comes back as a part of them. */
export type ClipEditLists = Pick<
  TimelineValues,
  CoveringList | 'clipRegions' | 'speedRegions' | 'cutOffRegions' | 'sourceAudioTrackSettingsByClip'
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

type CoveringKind = (typeof REGION_KINDS)[CoveringKindName];

/** Changes what lies over the clips, kind by kind. */
function changeCovering(
  lists: ClipEditLists,
  { clip, changed }: Pick<ClipChange, 'clip' | 'changed'>,
  follow: (covering: Covering, change: ClipChange, kind: CoveringKind) => Covering,
): Partial<ClipEditLists> {
  const cutOffRegions = { ...lists.cutOffRegions };
  const edited: Partial<ClipEditLists> = { cutOffRegions };
  for (const name of COVERING_KIND_NAMES) {
    const kind = REGION_KINDS[name];
    const covering = { regions: lists[kind.list], kept: lists.cutOffRegions[kind.list] };
    const change: ClipChange = {
      clips: lists.clipRegions,
      clip,
      changed,
      mayOverlap: kind.mayOverlap !== 'no',
      // What was cut off may return under its own name, so nothing else may have that.
      namePart: createPartNames([...covering.regions, ...covering.kept]),
    };
    const followed = follow(covering, change, kind);
    Object.assign(edited, { [kind.list]: followed.regions });
    Object.assign(cutOffRegions, {
      [kind.list]: nameCutOff(followed, listClipsAfter(change)),
    });
  }
  return edited;
}

function moveClip(lists: ClipEditLists, clip: ClipRegion, changed: ClipRegion) {
  return changeCovering(lists, { clip, changed }, (covering, change, { overClips }) =>
    overClips === 'whole'
      ? covering
      : { ...covering, regions: followClip(covering.regions, change) },
  );
}

function trimClip(lists: ClipEditLists, clip: ClipRegion, changed: ClipRegion) {
  return {
    ...changeCovering(lists, { clip, changed }, (covering, change, { overClips }) =>
      (overClips === 'whole' ? followTrimWhole : followTrim)(covering, change),
    ),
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
  | { status: 'changed'; lists: Partial<ClipEditLists> }
  | { status: 'overlaps-clip' }
  | { status: 'overlaps-zoom' };

/** Null for an unknown clip or a speed that isn't above 0. */
export function changeClipSpeed(
  lists: ClipEditLists,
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
  const follow = (region: Region): Region => {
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
  let collides = false;
  const covering = changeCovering(
    lists,
    { clip, changed },
    ({ regions, kept }, { mayOverlap }, kind) => {
      if (kind.overClips === 'whole') return { regions, kept };
      const followed = changeEach(regions, follow);
      collides ||=
        !mayOverlap &&
        followed.some(
          (region, index) =>
            region !== regions[index] &&
            followed.some((other) => other !== region && doSpansOverlap(region, other)),
        );
      return { regions: followed, kept };
    },
  );
  if (collides) return { status: 'overlaps-zoom' };
  return {
    status: 'changed',
    lists: { ...covering, clipRegions: replaceClip(lists.clipRegions, changed) },
  };
}

/** Removes a clip with what lies over it and leaves a gap. Null for an unknown clip. */
export function deleteClip(lists: ClipEditLists, clipId: string): Partial<ClipEditLists> | null {
  const clip = lists.clipRegions.find(({ id }) => id === clipId);
  if (!clip) return null;
  return {
    ...trimClip(lists, clip, { ...clip, endMs: clip.startMs }),
    clipRegions: lists.clipRegions.filter((other) => other !== clip),
  };
}
