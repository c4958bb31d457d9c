/** The shortest block that an edit leaves on the timeline. */
export const MIN_ITEM_MS = 100;

/** A stretch of the timeline in milliseconds, as the timeline's gestures give it. */
export interface TimelineSpan {
  start: number;
  end: number;
}
