/** A stretch of the timeline in milliseconds, as the timeline's gestures give it. */
export interface TimelineSpan {
  start: number;
  end: number;
}
