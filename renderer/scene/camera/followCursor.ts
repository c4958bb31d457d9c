import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import type { ZoomFocus, ZoomRegion } from '../../project/types';
import { interpolateCursorPosition } from '../cursor/interpolateCursorPosition';
import { nextClickAfter } from '../cursor/telemetryIndex';
import { clampFocusForScale } from './zoomFocus';

/** The edge of the visible window, as a share of it, in which the cursor makes the camera follow. */
const snapToEdgesRatio = 0.25;

const NO_ZOOM_BELOW = 0.01;
const FULL_ZOOM_FROM = 0.99;

/** What following remembers from one moment to the next. */
export interface CursorFollowCameraState {
  /** The zoom that was followed last. */
  regionId: string | null;
  initialized: boolean;
  focusX: number;
  focusY: number;
  wasZoomed: boolean;
  reachedFullZoom: boolean;
}

export function createCursorFollowCameraState(): CursorFollowCameraState {
  return {
    regionId: null,
    initialized: false,
    focusX: 0.5,
    focusY: 0.5,
    wasZoomed: false,
    reachedFullZoom: false,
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

export interface CursorMoment {
  /** As fractions of the visible video. */
  cursorTelemetry: readonly CursorTelemetrySample[];
  /** Source time, like the telemetry. */
  timeMs: number;
  /** Then the film goes on elsewhere in the recording: what is recorded later isn't seen. */
  seenUntilMs: number;
}

/**
 * So long before a click the camera sets out to where it will be. One that waits until the cursor moves
 * there arrives after the click.
 */
const AHEAD_MS = 800;

function findAim({ cursorTelemetry, timeMs, seenUntilMs }: CursorMoment): ZoomFocus | null {
  const click = nextClickAfter(cursorTelemetry, timeMs);
  const isNear = click && click.timeMs <= Math.min(timeMs + AHEAD_MS, seenUntilMs);
  return interpolateCursorPosition(cursorTelemetry, isNear ? click.timeMs : timeMs);
}

export function stepCursorFollow(
  state: CursorFollowCameraState,
  moment: CursorMoment,
  /** Following the cursor starts from its focus. */
  region: Pick<ZoomRegion, 'id' | 'focus'>,
  scale: number,
  strength: number,
): ZoomFocus {
  const start = clampFocusForScale(region.focus, scale);
  if (strength < NO_ZOOM_BELOW) {
    endCursorFollow(state);
    return start;
  }
  const current = { cx: state.focusX, cy: state.focusY };
  const cursor = findAim(moment);
  if (!cursor) return state.initialized ? current : start;

  const isFullZoom = strength >= FULL_ZOOM_FROM;
  // Connected zooms stay at full strength, and the camera goes on following from one to the next.
  const isNewZoom = state.regionId !== region.id && !isFullZoom;
  state.regionId = region.id;
  if (!state.initialized || !state.wasZoomed || isNewZoom) {
    state.initialized = true;
    state.wasZoomed = true;
    state.reachedFullZoom = isFullZoom;
    return remember(state, start);
  }
  if (isFullZoom) state.reachedFullZoom = true;
  // While zooming out, the camera doesn't follow the cursor, which would make the picture swing.
  if (state.reachedFullZoom && !isFullZoom) return current;
  return remember(state, followCursorFocus(current, cursor, scale, snapToEdgesRatio));
}

function remember(state: CursorFollowCameraState, focus: ZoomFocus): ZoomFocus {
  state.focusX = focus.cx;
  state.focusY = focus.cy;
  return focus;
}
