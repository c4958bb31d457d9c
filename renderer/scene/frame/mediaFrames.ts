/** A time in seconds, limited to the length of the media. */
export function clampMediaTime(seconds: number, duration?: number | null): number {
  const time = Number.isFinite(seconds) ? Math.max(0, seconds) : 0;
  return duration != null && Number.isFinite(duration)
    ? Math.min(time, Math.max(0, duration))
    : time;
}

/** Where the webcam's file stands while the recording is at `currentTime`. Seconds. */
export function webcamSourceTime(input: {
  currentTime: number;
  webcamDuration?: number | null;
  /** Webcam start minus screen start. */
  timeOffsetMs?: number | null;
}): number {
  const offsetMs = Number.isFinite(input.timeOffsetMs) ? Number(input.timeOffsetMs) : 0;
  return clampMediaTime(input.currentTime - offsetMs / 1000, input.webcamDuration);
}

const HAVE_CURRENT_DATA = 2;

/** Whether a media element shows the wanted frame. */
export function isMediaFrameReady(input: {
  currentTime: number;
  targetTime: number;
  readyState: number;
  isSeeking: boolean;
  toleranceSeconds?: number;
}): boolean {
  const { toleranceSeconds = 0.12 } = input;
  return (
    input.readyState >= HAVE_CURRENT_DATA &&
    !input.isSeeking &&
    Math.abs(input.currentTime - input.targetTime) <= toleranceSeconds
  );
}
