import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
import type { TimelineItem } from '../items/timelineItems';

/** How a block is drawn while something is dragged. */
export interface LiveBlock {
  span: TimelineSpan;
  /** "refused" will go back to where it was, "removed" will be gone. */
  look: 'held' | 'refused' | 'following' | 'removed';
  /** Down to the track that it would change to. */
  shiftPx: number;
}

/** An edit that the pointer is making; nothing of it is in the document yet. */
export interface LiveEdit {
  /** By the id of the block. */
  blocks: ReadonlyMap<string, LiveBlock>;
  /** Blocks that come with the edit, such as those over footage that is pulled out again. */
  returning: readonly TimelineItem[];
  /** Where a clip that floats over the others would come down. */
  landing: TimelineSpan | null;
  /** Told beside the pointer. */
  told: { span: TimelineSpan; px: number } | null;
}
