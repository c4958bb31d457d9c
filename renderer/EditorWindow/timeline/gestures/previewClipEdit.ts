import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { type ClipEditLists, changeClipSpan } from '../../editing/clipEdits';
import { annotationRowId, audioRowId, ZOOM_ROW } from '../items/rowIds';
import type { CaptionItem, ClipItem } from '../items/timelineItems';
import type { LiveBlock, ReturningBlock } from './LiveEdit';

const KINDS = ['zoomRegions', 'annotationRegions', 'audioRegions'] as const;

type EditedRegion = ClipEditLists[(typeof KINDS)[number]][number];

const toReturning = (region: EditedRegion): ReturningBlock => {
  const { id, startMs: start, endMs: end } = region;
  const span = { start, end };
  if ('focus' in region) return { id, span, variant: 'zoom', rowId: ZOOM_ROW };
  return 'audioPath' in region
    ? { id, span, variant: 'audio', rowId: audioRowId(region.trackIndex) }
    : { id, span, variant: 'annotation', rowId: annotationRowId(region.trackIndex) };
};

/** Captions lie in the recording, so they go where the clip goes. */
function followMove(
  clip: ClipItem,
  span: TimelineSpan,
  captions: readonly CaptionItem[],
): [string, LiveBlock][] {
  const shift = Math.round(span.start) - clip.span.start;
  if (shift !== Math.round(span.end) - clip.span.end) return [];
  return captions
    .filter(({ span: { start, end } }) => clip.span.start <= start && end <= clip.span.end)
    .map(({ id, span: { start, end } }) => [
      id,
      { span: { start: start + shift, end: end + shift }, look: 'following', shiftPx: 0 },
    ]);
}

/** What becomes of the other blocks when a clip is dropped: the edit itself is asked. */
export function previewClipEdit(
  lists: ClipEditLists,
  clip: ClipItem,
  span: TimelineSpan,
  captions: readonly CaptionItem[],
): { blocks: [string, LiveBlock][]; returning: ReturningBlock[] } {
  const changed = changeClipSpan(lists, clip.id, span) ?? {};
  const blocks = KINDS.flatMap((kind) => {
    const after = new Map(changed[kind]?.map((region) => [region.id, region]));
    return lists[kind].flatMap((region): [string, LiveBlock][] => {
      const now = after.get(region.id);
      if (now === region) return [];
      const { startMs: start, endMs: end } = now ?? region;
      const look = now ? 'following' : 'removed';
      return [[region.id, { span: { start, end }, look, shiftPx: 0 }]];
    });
  });
  const returning = KINDS.flatMap((kind) => {
    const known = new Set(lists[kind].map(({ id }) => id));
    const regions: EditedRegion[] = changed[kind] ?? [];
    return regions.filter(({ id }) => !known.has(id)).map(toReturning);
  });
  return { blocks: [...blocks, ...followMove(clip, span, captions)], returning };
}
