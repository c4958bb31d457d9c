import { enablePreservesPitch } from '../../mediaTiming/mediaTime';
import { setPlaybackRate } from '../../mediaTiming/playbackRate';
import type { Span, SpeedRegion, TrimRegion } from '../../project/types';
import { createFastForward } from './fastForward';
import type { PreviewCells } from './previewCells';

export interface PlaybackControllerOptions extends PreviewCells {
  video: HTMLVideoElement;
  onPlayStateChange(isPlaying: boolean): void;
  /** Source seconds. */
  onTimeUpdate(seconds: number): void;
  /** Monotonic milliseconds. */
  now?(): number;
}

export interface PlaybackController {
  dispose(): void;
  handlePlay(): void;
  handlePause(): void;
  handleSeeking(): void;
  handleSeeked(): void;
  handleTimeUpdate(): void;
}

const REPORT_INTERVAL_MS = 30;
/** A media element rounds the position that it is given. */
const POSITION_TOLERANCE_MS = 1;

function findRegionAt<Region extends Span>(
  regions: readonly Region[],
  timeMs: number,
): Region | undefined {
  return regions.find(({ startMs, endMs }) => startMs <= timeMs && timeMs < endMs);
}

export function speedAt(regions: readonly SpeedRegion[], timeMs: number): number {
  return findRegionAt(regions, timeMs)?.speed ?? 1;
}

/**
 * Follows the preview's media element, which is the editor's clock: jumps over what was cut, plays
 * each stretch at its speed and reports the position. It works in source time only.
 */
export function createPlaybackController(options: PlaybackControllerOptions): PlaybackController {
  const { video, currentTimeRef, isPlayingRef, isSeekingRef, timeUpdateAnimationRef } = options;
  const now = options.now ?? (() => performance.now());
  let frameCallback: number | null = null;
  let lastReportMs = Number.NEGATIVE_INFINITY;
  const fastForward = createFastForward(now);
  enablePreservesPitch(video);

  function report(seconds: number): void {
    currentTimeRef.current = 1000 * seconds;
    options.onTimeUpdate(seconds);
  }

  function reportNowAndThen(seconds: number): void {
    currentTimeRef.current = 1000 * seconds;
    if (now() - lastReportMs < REPORT_INTERVAL_MS) return;
    lastReportMs = now();
    options.onTimeUpdate(seconds);
  }

  /** Where playback goes on, in seconds, when the element stands in a removed stretch. */
  function findWayOutOfTrim(): number | null {
    const positionMs = 1000 * video.currentTime;
    const trim: TrimRegion | undefined = findRegionAt(options.trimRegionsRef.current, positionMs);
    if (!trim) return null;
    const duration = Number.isFinite(video.duration) ? video.duration : Number.POSITIVE_INFINITY;
    const target = Math.min(trim.endMs / 1000, duration);
    return Math.abs(1000 * target - positionMs) <= POSITION_TOLERANCE_MS ? null : target;
  }

  /** The presented frame's time, unless that frame only fills the rest of a removed stretch. */
  function shownPosition(mediaTime: number | undefined): number {
    const isKept =
      mediaTime !== undefined &&
      Number.isFinite(mediaTime) &&
      !findRegionAt(options.trimRegionsRef.current, 1000 * mediaTime);
    return isKept ? mediaTime : video.currentTime;
  }

  function leaveTrim(target: number): void {
    video.currentTime = target;
    report(target);
    if (target >= video.duration) video.pause();
  }

  function tick(mediaTime?: number): void {
    // The presented frame may still lie inside the removed stretch after a jump to its end, so the
    // element's own position decides.
    const wayOut = video.paused || video.ended ? null : findWayOutOfTrim();
    if (wayOut !== null) {
      leaveTrim(wayOut);
    } else {
      const seconds = shownPosition(mediaTime);
      const stretch = findRegionAt(options.speedRegionsRef.current, 1000 * seconds);
      enablePreservesPitch(video);
      setPlaybackRate(video, stretch?.speed ?? 1);
      reportNowAndThen(seconds);
      const aheadMs = fastForward.findPosition(1000 * video.currentTime, stretch);
      if (aheadMs !== null) video.currentTime = aheadMs / 1000;
    }
    schedule();
  }

  function schedule(): void {
    if (video.paused || video.ended) return;
    if (video.requestVideoFrameCallback) {
      frameCallback = video.requestVideoFrameCallback((_now, { mediaTime }) => {
        frameCallback = null;
        tick(mediaTime);
      });
      return;
    }
    timeUpdateAnimationRef.current = requestAnimationFrame(() => {
      timeUpdateAnimationRef.current = null;
      tick();
    });
  }

  function cancel(): void {
    if (frameCallback !== null) video.cancelVideoFrameCallback?.(frameCallback);
    if (timeUpdateAnimationRef.current !== null) {
      cancelAnimationFrame(timeUpdateAnimationRef.current);
    }
    frameCallback = null;
    timeUpdateAnimationRef.current = null;
    fastForward.reset();
  }

  return {
    dispose: cancel,
    handlePlay() {
      if (!options.allowPlaybackRef.current) {
        // Media keys and the like must not start the preview behind the editor's back.
        video.pause();
        return;
      }
      isPlayingRef.current = true;
      options.onPlayStateChange(true);
      cancel();
      schedule();
    },
    handlePause() {
      isPlayingRef.current = false;
      options.onPlayStateChange(false);
      cancel();
      report(video.currentTime);
    },
    handleSeeking() {
      isSeekingRef.current = true;
      options.shouldSnapPausedFrameRef.current = true;
      report(video.currentTime);
    },
    handleSeeked() {
      isSeekingRef.current = false;
      const wayOut = findWayOutOfTrim();
      if (wayOut === null) report(video.currentTime);
      else leaveTrim(wayOut);
    },
    /** On a busy machine pictures fail to come, while the sound plays on into what was cut. */
    handleTimeUpdate() {
      const wayOut = video.paused || video.seeking ? null : findWayOutOfTrim();
      if (wayOut !== null) leaveTrim(wayOut);
    },
  };
}
