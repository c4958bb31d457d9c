import {
  enablePreservesPitch,
  getDriftCorrectedPlaybackRate,
} from '../../../mediaTiming/mediaTime';
import { setPlaybackRate } from '../../../mediaTiming/playbackRate';

const JUMP_SECONDS = 0.25;
export const PLAYING_DRIFT_SECONDS = 0.35;
const PAUSED_DRIFT_SECONDS = 0.01;

interface RecordingMoment {
  /** Where the video should stand. Seconds, like all times here. */
  target: number;
  /** The time that the target follows, now and when it was last asked for. */
  time: number;
  lastTime: number | null;
  isPlaying: boolean;
  /** How fast that time passes. */
  speed: number;
}

/**
 * Keeps a video in step that runs beside the recording: the webcam, or a moving wallpaper. It plays
 * freely, catches up by a change of speed that nobody sees, and is only moved after a jump.
 */
export function followRecording(video: HTMLVideoElement, moment: RecordingMoment): void {
  const { target, time, lastTime, isPlaying, speed } = moment;
  enablePreservesPitch(video);
  const rate = getDriftCorrectedPlaybackRate({
    basePlaybackRate: speed,
    currentTime: video.currentTime,
    targetTime: target,
    toleranceSeconds: 0.02,
    correctionWindowSeconds: 1.5,
    maxAdjustment: 0.12,
  });
  setPlaybackRate(video, rate);

  const hasJumped = lastTime === null || Math.abs(time - lastTime) > JUMP_SECONDS;
  const allowedDrift = isPlaying ? PLAYING_DRIFT_SECONDS : PAUSED_DRIFT_SECONDS;
  const isAstray = hasJumped || Math.abs(video.currentTime - target) > allowedDrift;
  if (isAstray && !video.seeking && video.currentTime !== target) video.currentTime = target;

  if (!isPlaying) {
    if (!video.paused) video.pause();
  } else if (video.paused) {
    // Refused while another seek or pause is under way; the next call tries again.
    video.play().catch(() => {});
  }
}
