import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import type { ZoomFocus } from '../../project/types';
import { interpolateCursorPosition } from '../cursor/interpolateCursorPosition';
import { clampFocusForScale } from './zoomFocus';

/** The edge of the visible window, as a share of it, in which the cursor makes the camera follow. */
const snapToEdgesRatio = 0.25;

const NO_ZOOM_BELOW = 0.01;
const FULL_ZOOM_FROM = 0.99;
const BACKWARDS_TOLERANCE_MS = 0.5;

/** Each renderer has its own: following depends on the frames it has drawn before. */
export interface CursorFollowCameraState {
  /** The zoom that was followed last. */
  regionId: string | null;
  initialized: boolean;
  lastTimeMs: number;
  focusX: number;
  focusY: number;
  wasZoomed: boolean;
  reachedFullZoom: boolean;
  frozenFocusX: number;
  frozenFocusY: number;
}

export function createCursorFollowCameraState(): CursorFollowCameraState {
  return {
    regionId: null,
    initialized: false,
    lastTimeMs: 0,
    focusX: 0.5,
    focusY: 0.5,
    wasZoomed: false,
    reachedFullZoom: false,
    frozenFocusX: 0.5,
    frozenFocusY: 0.5,
  };
}

/** The next zoom starts from its own focus, not from where the last one ended. */
export function endCursorFollow(state: CursorFollowCameraState): void {
  state.initialized = false;
  state.wasZoomed = false;
  state.reachedFullZoom = false;
}

/** Moves the focus to the cursor on each axis on which it has left the middle of the window. */
export function followCursorFocus(
  focus: ZoomFocus,
  cursor: ZoomFocus,
  scale: number,
  ratio: number,
): ZoomFocus {
  const half = 1 / (2 * Math.max(1, scale));
  const margin = Number.isFinite(ratio) ? Math.min(0.49, Math.max(0, ratio)) : snapToEdgesRatio;
  const reach = half - 2 * half * margin;
  return clampFocusForScale(
    {
      cx: Math.abs(cursor.cx - focus.cx) > reach ? cursor.cx : focus.cx,
      cy: Math.abs(cursor.cy - focus.cy) > reach ? cursor.cy : focus.cy,
    },
    scale,
  );
}

interface CursorFollowInput {
  cursorTelemetry: readonly CursorTelemetrySample[];
  timeMs: number;
  scale: number;
  strength: number;
  regionId: string;
  /** The focus that is stored with the zoom, from which following the cursor starts. */
  focus: ZoomFocus;
}

export function stepCursorFollow(
  state: CursorFollowCameraState,
  { cursorTelemetry, timeMs, scale, strength, regionId, focus }: CursorFollowInput,
): ZoomFocus {
  const start = clampFocusForScale(focus, scale);
  if (strength < NO_ZOOM_BELOW) {
    endCursorFollow(state);
    return start;
  }
  const cursor = interpolateCursorPosition(cursorTelemetry, timeMs);
  if (!cursor) return state.initialized ? { cx: state.focusX, cy: state.focusY } : start;

  const isBackwards = timeMs + BACKWARDS_TOLERANCE_MS < state.lastTimeMs;
  const isFullZoom = strength >= FULL_ZOOM_FROM;
  // Connected zooms stay at full strength, and the camera goes on following from one to the next.
  const isNewZoom = state.regionId !== regionId && !isFullZoom;
  state.regionId = regionId;
  if (!state.initialized || !state.wasZoomed || isBackwards || isNewZoom) {
    state.initialized = true;
    state.wasZoomed = true;
    state.reachedFullZoom = isFullZoom;
    return remember(state, timeMs, start);
  }
  if (isFullZoom) state.reachedFullZoom = true;
  if (state.reachedFullZoom && !isFullZoom) {
    // While zooming out, the camera doesn't follow the cursor, which would make the picture swing.
    state.lastTimeMs = timeMs;
    return { cx: state.frozenFocusX, cy: state.frozenFocusY };
  }
  const current = { cx: state.focusX, cy: state.focusY };
  return remember(state, timeMs, followCursorFocus(current, cursor, scale, snapToEdgesRatio));
}

function remember(state: CursorFollowCameraState, timeMs: number, focus: ZoomFocus): ZoomFocus {
  state.lastTimeMs = timeMs;
  state.focusX = focus.cx;
  state.focusY = focus.cy;
  state.frozenFocusX = focus.cx;
  state.frozenFocusY = focus.cy;
  return focus;
}
