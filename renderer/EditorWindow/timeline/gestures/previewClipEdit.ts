import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import { COVERING_KIND_NAMES, REGION_KINDS } from '../../../project/regionKinds';
import type { Region } from '../../../project/types';
import { type ClipEditLists, changeClipSpan } from '../../editing/clipEdits';
import {
  type CaptionItem,
  type ClipItem,
  type TimelineItem,
  TO_ITEM,
} from '../items/timelineItems';
import type { LiveBlock } from './LiveEdit';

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
): { blocks: [string, LiveBlock][]; returning: TimelineItem[] } {
  const changed = changeClipSpan(lists, clip.id, span) ?? {};
  const blocks: [string, LiveBlock][] = followMove(clip, span, captions);
  const returning: TimelineItem[] = [];
  for (const kind of COVERING_KIND_NAMES) {
    const { list } = REGION_KINDS[kind];
    const now: readonly Region[] = changed[list] ?? [];
    const after = new Map(now.map((region) => [region.id, region]));
    for (const region of lists[list]) {
      const placed = after.get(region.id);
      after.delete(region.id);
      if (placed === region) continue;
      const { startMs: start, endMs: end } = placed ?? region;
      const look = placed ? 'following' : 'removed';
      blocks.push([region.id, { span: { start, end }, look, shiftPx: 0 }]);
    }
    const toItem = TO_ITEM[kind] as (region: Region, index: number) => TimelineItem;
    returning.push(...[...after.values()].map(toItem));
  }
  return { blocks, returning };
}
