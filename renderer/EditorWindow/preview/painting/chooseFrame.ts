import type { CameraFrame } from '../../../scene/camera/cameraRig';

export interface FrameMoment {
  /** Source time, now and at the last frame that was computed. */
  timeMs: number;
  lastTimeMs: number | null;
  isPlaying: boolean;
  /** After a seek, or when a paused picture has to be computed anew. */
  isSnapping: boolean;
  /** The second of the two reasons, which counts although the time stands still. */
  isRequested: boolean;
  isClassic: boolean;
}

/**
 * How the camera moves in this frame; null when nothing has to move. A paused preview keeps its
 * picture, also a camera that was still on its way.
 */
export function chooseFrame(moment: FrameMoment): Pick<CameraFrame, 'motion' | 'elapsedMs'> | null {
  const { timeMs, lastTimeMs } = moment;
  const elapsedMs = lastTimeMs === null ? undefined : timeMs - lastTimeMs;
  const hasMoved = elapsedMs === undefined || Math.abs(elapsedMs) > 0.0001;
  if (!hasMoved && !moment.isRequested) return null;
  if (moment.isSnapping || moment.isClassic) return { motion: 'snap', elapsedMs };
  if (!moment.isPlaying) return null;
  // When the time steps back without a seek, the element has only corrected its clock, and the
  // camera keeps still.
  return { motion: elapsedMs === undefined || elapsedMs > 0 ? 'glide' : 'hold', elapsedMs };
}
