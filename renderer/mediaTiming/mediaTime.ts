import { clamp } from '../project/clamp';

// Seconds, unless a name says milliseconds.

/** The rate at which a media element catches up with where it should be. */
export function getDriftCorrectedPlaybackRate({
  basePlaybackRate,
  currentTime,
  targetTime,
  toleranceSeconds = 0.015,
  correctionWindowSeconds = 2,
  maxAdjustment = 0.08,
}: {
  basePlaybackRate: number;
  currentTime: number;
  targetTime: number;
  toleranceSeconds?: number;
  correctionWindowSeconds?: number;
  maxAdjustment?: number;
}): number {
  const baseRate = Number.isFinite(basePlaybackRate) && basePlaybackRate > 0 ? basePlaybackRate : 1;
  const drift = targetTime - currentTime;
  if (!Number.isFinite(drift) || Math.abs(drift) <= toleranceSeconds) return baseRate;
  const window = correctionWindowSeconds > 0 ? correctionWindowSeconds : 2;
  const limit = Math.max(0, maxAdjustment);
  return Math.max(0.1, baseRate + clamp(drift / window, -limit, limit));
}

/**
 * How much later than its video a sidecar starts. Without a recorded delay, a file that is a little
 * shorter is taken to have started that much later.
 */
export function getCompanionAudioStartDelaySeconds(
  videoDuration: number,
  sidecarDuration: number,
  recordedDelayMs?: number | null,
): number {
  if (typeof recordedDelayMs === 'number' && recordedDelayMs >= 0) {
    const delay = recordedDelayMs / 1000;
    // A delay of nearly the whole recording must be wrong, since the file would never be heard.
    const isWrong = delay >= videoDuration - 0.01 || delay > Math.max(5, 0.9 * videoDuration);
    return videoDuration > 0 && isWrong ? 0 : delay;
  }
  if (!Number.isFinite(videoDuration) || !Number.isFinite(sidecarDuration)) return 0;
  const difference = Math.max(0, videoDuration) - Math.max(0, sidecarDuration);
  return difference > 0.025 && difference <= 0.5 ? difference : 0;
}

/** Speed regions and drift correction change the rate; voices must keep their pitch. */
export function enablePreservesPitch(element: HTMLMediaElement): void {
  const target: HTMLMediaElement & {
    mozPreservesPitch?: boolean;
    webkitPreservesPitch?: boolean;
  } = element;
  target.preservesPitch = true;
  target.mozPreservesPitch = true;
  target.webkitPreservesPitch = true;
}

/**
 * Chooses between a file's two durations: the one of its stream, unless the container clearly holds
 * more.
 */
export function resolveMediaDurationSeconds({
  duration,
  streamDuration,
}: {
  duration?: number | null;
  streamDuration?: number | null;
}): number {
  const usable = (value?: number | null) =>
    value && Number.isFinite(value) && value > 0 ? value : 0;
  const container = usable(duration);
  const stream = usable(streamDuration);
  if (!container || !stream) return container || stream;
  return container - stream > Math.max(2, 0.1 * container) ? container : stream;
}

/** How long a recording has run without its pauses. */
export function computeRecordingElapsedMs({
  startTimeMs,
  endTimeMs,
  accumulatedPausedDurationMs = 0,
  pauseStartedAtMs = null,
}: {
  startTimeMs: number;
  endTimeMs: number;
  accumulatedPausedDurationMs?: number;
  pauseStartedAtMs?: number | null;
}): number {
  if (!Number.isFinite(startTimeMs) || !Number.isFinite(endTimeMs)) return 0;
  const start = Math.max(0, startTimeMs);
  const end = Math.max(start, endTimeMs);
  const runningPause =
    pauseStartedAtMs !== null && Number.isFinite(pauseStartedAtMs)
      ? Math.max(0, end - pauseStartedAtMs)
      : 0;
  return Math.max(0, end - start - Math.max(0, accumulatedPausedDurationMs) - runningPause);
}
