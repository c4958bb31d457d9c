export interface FrameMoment {
  /** Source time, now and at the last frame that was computed. */
  timeMs: number;
  lastTimeMs: number | null;
  isPlaying: boolean;
  /** After a seek. */
  isSnapping: boolean;
}

/** Whether the time has moved on, so that another frame has to be computed. */
export function isFrameDue({ timeMs, lastTimeMs, isPlaying, isSnapping }: FrameMoment): boolean {
  if (lastTimeMs === null) return true;
  // When the time steps back without a seek, the element has only corrected its clock.
  if (isPlaying && !isSnapping) return timeMs - lastTimeMs > 0.0001;
  return Math.abs(timeMs - lastTimeMs) > 0.0001;
}
