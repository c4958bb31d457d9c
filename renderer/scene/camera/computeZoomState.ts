import type { ZoomFocus } from '../../project/types';
import { ZOOM_DEPTH_SCALES } from '../../project/zoomDefaults';
import type { ActiveZoom } from './findActiveZoomRegion';
import {
  type CursorFollowCameraState,
  type CursorMoment,
  endCursorFollow,
  stepCursorFollow,
} from './followCursor';
import { defaultZoomFocus } from './zoomFocus';

export interface ZoomState {
  /** The full scale of the active zoom, 1 without one. */
  scale: number;
  /** Fractions of the visible video. */
  focus: ZoomFocus;
  /** How strongly the zoom is felt, 0 to 1. */
  progress: number;
}

interface ZoomStateInput extends CursorMoment {
  active: ActiveZoom;
  /** The only thing that is changed here. */
  cursorFollowCamera: CursorFollowCameraState;
}

export function computeZoomState(input: ZoomStateInput): ZoomState {
  const { active, cursorTelemetry, cursorFollowCamera } = input;
  const { region, strength: progress } = active;
  if (!region || progress <= 0) {
    endCursorFollow(cursorFollowCamera);
    return { scale: 1, focus: defaultZoomFocus, progress: 0 };
  }
  const scale = ZOOM_DEPTH_SCALES[region.depth];
  const isFollowing = region.mode !== 'manual' && cursorTelemetry.length > 0;
  const focus = isFollowing
    ? stepCursorFollow(cursorFollowCamera, input, region, scale, progress)
    : region.focus;
  return { scale, focus, progress };
}
