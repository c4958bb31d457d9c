import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import type { ZoomFocus, ZoomRegion } from '../../project/types';
import { ZOOM_DEPTH_SCALES } from '../../project/zoomDefaults';
import { findActiveZoomRegion, type ZoomDurations } from './findActiveZoomRegion';
import { type CursorFollowCameraState, endCursorFollow, stepCursorFollow } from './followCursor';
import { defaultZoomFocus } from './zoomFocus';

interface ZoomState {
  /** The full scale of the active zoom, 1 without one. */
  scale: number;
  /** Fractions of the visible video. */
  focus: ZoomFocus;
  /** How strongly the zoom is felt, 0 to 1. */
  progress: number;
}

export interface ZoomStateInput extends ZoomDurations {
  /** On the same clock as `timeMs` and the telemetry: source time. */
  zoomRegions: readonly ZoomRegion[];
  timeMs: number;
  connectZooms?: boolean;
  zoomClassicMode?: boolean;
  /** As fractions of the visible video: pass it through `cropCursorTelemetry`. */
  cursorTelemetry?: readonly CursorTelemetrySample[];
  /** The renderer's own; the only thing that is changed here. */
  cursorFollowCamera: CursorFollowCameraState;
}

export function computeZoomState(input: ZoomStateInput): ZoomState {
  const { timeMs, cursorTelemetry = [], cursorFollowCamera } = input;
  const { region, strength } = findActiveZoomRegion(input.zoomRegions, timeMs, input);
  if (!region || strength <= 0) {
    endCursorFollow(cursorFollowCamera);
    return { scale: 1, focus: defaultZoomFocus, progress: 0 };
  }
  const scale = ZOOM_DEPTH_SCALES[region.depth];
  const isFollowing =
    !input.zoomClassicMode && region.mode !== 'manual' && cursorTelemetry.length > 0;
  const focus = isFollowing
    ? stepCursorFollow(cursorFollowCamera, {
        cursorTelemetry,
        timeMs,
        scale,
        strength,
        regionId: region.id,
        focus: region.focus,
      })
    : region.focus;
  return { scale, focus, progress: strength };
}

const REPLAY_STEP_MS = 1000 / 30;
const LONGEST_REPLAY_MS = 30_000;

/**
 * Which part of the video a zoom shows depends on the way the cursor has taken since it began. After
 * a jump that way is gone over again, so that a paused frame shows what playing up to it shows.
 */
export function replayCursorFollow(input: ZoomStateInput): void {
  endCursorFollow(input.cursorFollowCamera);
  if (input.zoomClassicMode || !input.cursorTelemetry?.length) return;
  const { timeMs, zoomRegions } = input;
  const earliestMs = timeMs - LONGEST_REPLAY_MS;
  let fromMs = timeMs;
  while (fromMs > earliestMs && findActiveZoomRegion(zoomRegions, fromMs, input).region) {
    fromMs -= REPLAY_STEP_MS;
  }
  for (; fromMs < timeMs; fromMs += REPLAY_STEP_MS) {
    computeZoomState({ ...input, timeMs: fromMs });
  }
}
