import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { type ClipEditLists, changeClipSpan } from '../../editing/clipEdits';
import type { CaptionItem, ClipItem } from '../items/timelineItems';
import type { LiveBlock } from './LiveEdit';

const KINDS = ['zoomRegions', 'annotationRegions', 'audioRegions'] as const;

/** What becomes of the other blocks when a clip is dropped: the edit itself is asked. */
export function previewClipMove(
  lists: ClipEditLists,
  clip: ClipItem,
  span: TimelineSpan,
  captions: readonly CaptionItem[],
): [string, LiveBlock][] {
  const changed = changeClipSpan(lists, clip.id, span) ?? {};
  const regions = KINDS.flatMap((kind) => {
    const after = new Map(changed[kind]?.map((region) => [region.id, region]));
    return lists[kind].flatMap((region): [string, LiveBlock][] => {
      const now = after.get(region.id);
      if (now === region) return [];
      const { startMs: start, endMs: end } = now ?? region;
      const look = now ? 'following' : 'removed';
      return [[region.id, { span: { start, end }, look, shiftPx: 0 }]];
    });
  });
  const shift = Math.round(span.start) - clip.span.start;
  const spoken = captions
    .filter(({ span: { start, end } }) => clip.span.start <= start && end <= clip.span.end)
    .map(({ id, span: { start, end } }): [string, LiveBlock] => [
      id,
      { span: { start: start + shift, end: end + shift }, look: 'following', shiftPx: 0 },
    ]);
  return [...regions, ...spoken];
}
