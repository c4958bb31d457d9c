import { say, spokenLocale } from '../../../locales/say';
import { getClipSourceEndMs, getClipSourceStartMs, getClipSpeed } from '../../../mediaTiming/clips';
import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import {
  type KindList,
  REGION_KIND_NAMES,
  REGION_KINDS,
  type RegionKindName,
} from '../../../project/regionKinds';
import type {
  AnnotationRegion,
  AnnotationType,
  AudioRegion,
  CaptionCue,
  ClipRegion,
  Region,
  ZoomMode,
  ZoomRegion,
} from '../../../project/types';
import { isDeepEqual } from '../../document/isDeepEqual';
import type { TimelineValues } from '../../document/timelineStore';
import {
  annotationItemLabel,
  audioItemLabel,
  captionItemLabel,
  formatSpeedBadge,
} from './blockTexts';
import {
  annotationRowId,
  audioRowId,
  CAPTION_ROW,
  CLIP_ROW,
  compareRowIds,
  ZOOM_ROW,
} from './rowIds';

interface ItemBase {
  id: string;
  rowId: string;
  /** Timeline milliseconds. */
  span: TimelineSpan;
  label: string;
}

export interface ZoomItem extends ItemBase {
  variant: 'zoom';
  zoomDepth: number;
  zoomMode: ZoomMode;
}

export interface ClipItem extends ItemBase {
  variant: 'clip';
  /** The part of the recording that it shows. */
  sourceSpan: TimelineSpan;
  speed: number;
  showSourceAudio: boolean;
  muted: boolean;
}

export interface AnnotationItem extends ItemBase {
  variant: 'annotation';
  type: AnnotationType;
}

export interface AudioItem extends ItemBase {
  variant: 'audio';
  audioPath: string;
  audioGain: number;
  audioNormalize: boolean;
}

export interface CaptionItem extends ItemBase {
  variant: 'caption';
}

/** One block of the timeline. */
export type TimelineItem = ZoomItem | ClipItem | AnnotationItem | AudioItem | CaptionItem;

const spanOf = ({ startMs, endMs }: Region): TimelineSpan => ({ start: startMs, end: endMs });

const toZoomItem = (zoom: ZoomRegion, index: number): ZoomItem => ({
  variant: 'zoom',
  id: zoom.id,
  rowId: ZOOM_ROW,
  span: spanOf(zoom),
  label: say('timeline.zoom.label', { index: index + 1 }),
  zoomDepth: zoom.depth,
  zoomMode: zoom.mode ?? 'auto',
});

const toClipItem = (clip: ClipRegion, index: number): ClipItem => {
  const speed = getClipSpeed(clip);
  return {
    variant: 'clip',
    id: clip.id,
    rowId: CLIP_ROW,
    span: spanOf(clip),
    label: [say('timeline.clip.label', { index: index + 1 }), formatSpeedBadge(speed)]
      .filter(Boolean)
      .join(' '),
    sourceSpan: { start: getClipSourceStartMs(clip), end: getClipSourceEndMs(clip) },
    speed,
    showSourceAudio: clip.showSourceAudio ?? true,
    muted: clip.muted ?? false,
  };
};

const toAnnotationItem = (annotation: AnnotationRegion): AnnotationItem => ({
  variant: 'annotation',
  id: annotation.id,
  rowId: annotationRowId(annotation.trackIndex ?? 0),
  span: spanOf(annotation),
  label: annotationItemLabel(annotation),
  type: annotation.type,
});

const toAudioItem = (audio: AudioRegion): AudioItem => ({
  variant: 'audio',
  id: audio.id,
  rowId: audioRowId(audio.trackIndex ?? 0),
  span: spanOf(audio),
  label: audioItemLabel(audio),
  audioPath: audio.audioPath,
  audioGain: audio.volume,
  audioNormalize: audio.normalize ?? false,
});

const toCaptionItem = (cue: CaptionCue): CaptionItem => ({
  variant: 'caption',
  id: cue.id,
  rowId: CAPTION_ROW,
  span: spanOf(cue),
  label: captionItemLabel(cue),
});

/** The block of a region of each kind. */
export const TO_ITEM: {
  [Kind in RegionKindName]: (
    region: TimelineValues[(typeof REGION_KINDS)[Kind]['list']][number],
    index: number,
  ) => Extract<TimelineItem, { variant: Kind }>;
} = {
  zoom: toZoomItem,
  clip: toClipItem,
  annotation: toAnnotationItem,
  audio: toAudioItem,
  caption: toCaptionItem,
};

/** The blocks of every kind. A list stays the same one until its regions change. */
export type TimelineItems = {
  [Kind in RegionKindName as (typeof REGION_KINDS)[Kind]['blocks']]: readonly ReturnType<
    (typeof TO_ITEM)[Kind]
  >[];
};

/** Blocks that stay what they were stay the same objects, and needn't be drawn again. */
function createListReader<Kind extends Region, Item extends TimelineItem>(
  toItem: (region: Kind, index: number) => Item,
) {
  let latest: readonly Kind[] = [];
  let language = spokenLocale();
  let items: readonly Item[] = [];
  return (regions: readonly Kind[]) => {
    if (regions === latest && language === spokenLocale()) return items;
    const before = items;
    items = regions.map((region, index) => {
      const item = toItem(region, index);
      const old = before[index];
      return old && isDeepEqual(old, item) ? old : item;
    });
    latest = regions;
    language = spokenLocale();
    return items;
  };
}

/** Reads the captions in timeline time, too. */
export function createTimelineItemsReader(): (
  regions: { [List in KindList]: readonly TimelineValues[List][number][] },
) => TimelineItems {
  const readers = REGION_KIND_NAMES.map((kind) => ({
    ...REGION_KINDS[kind],
    read: createListReader(TO_ITEM[kind] as (region: Region, index: number) => TimelineItem),
  }));
  return (regions) =>
    Object.fromEntries(
      readers.map(({ blocks, list, read }) => [blocks, read(regions[list])]),
    ) as unknown as TimelineItems;
}

/** Row by row as they are shown, and each row from its start. */
export function listBlocks(items: TimelineItems): TimelineItem[] {
  const byPlace = (a: TimelineItem, b: TimelineItem) =>
    compareRowIds(a.rowId, b.rowId) || a.span.start - b.span.start;
  const { clips, zooms, captions, ...others } = items;
  const rows: (readonly TimelineItem[])[] = [clips, zooms, captions, ...Object.values(others)];
  return rows.flatMap((list) => list.toSorted(byPlace));
}
