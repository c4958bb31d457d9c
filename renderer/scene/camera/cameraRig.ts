import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import type { AppearanceSettings } from '../../project/editFields';
import type { ZoomRegion } from '../../project/types';
import { cropCursorTelemetry } from '../cursor/cropCursorTelemetry';
import type { SceneLayout } from '../frame/frameLayout';
import { createSpringState, landSpring, type SpringState, stepSpring } from '../motion/spring';
import { cameraSpringConfig } from '../motion/springConfigs';
import { type CameraMotionBlurState, createCameraMotionBlurState } from './applyCameraTransform';
import { type CameraTransform, computeZoomTransform } from './cameraTransform';
import { computeZoomState, replayCursorFollow, type ZoomStateInput } from './computeZoomState';
import { type CursorFollowCameraState, createCursorFollowCameraState } from './followCursor';
import { defaultZoomFocus } from './zoomFocus';

/** The camera of one frame. */
interface CameraAnimationState {
  /** The full scale of the active zoom. */
  scale: number;
  /** What the camera container really has: x and y are its position in stage pixels. */
  appliedScale: number;
  focusX: number;
  focusY: number;
  progress: number;
  x: number;
  y: number;
}

function createCameraAnimationState(): CameraAnimationState {
  return {
    scale: 1,
    appliedScale: 1,
    focusX: defaultZoomFocus.cx,
    focusY: defaultZoomFocus.cy,
    progress: 0,
    x: 0,
    y: 0,
  };
}

/**
 * All that the camera remembers from frame to frame. Each renderer has one of its own for as long as
 * it lives, so that an export doesn't disturb the preview.
 */
export interface CameraRig {
  animation: CameraAnimationState;
  follow: CursorFollowCameraState;
  motionBlur: CameraMotionBlurState;
  springScale: SpringState;
  springX: SpringState;
  springY: SpringState;
}

export function createCameraRig(): CameraRig {
  return {
    animation: createCameraAnimationState(),
    follow: createCursorFollowCameraState(),
    motionBlur: createCameraMotionBlurState(),
    springScale: createSpringState(1),
    springX: createSpringState(),
    springY: createSpringState(),
  };
}

type CameraSettings = Partial<
  Pick<
    AppearanceSettings,
    | 'connectZooms'
    | 'zoomInDurationMs'
    | 'zoomOutDurationMs'
    | 'zoomClassicMode'
    | 'zoomSmoothness'
    | 'cameraSpringStiffnessMultiplier'
    | 'cameraSpringDampingMultiplier'
    | 'cameraSpringMassMultiplier'
  >
>;

export interface CameraFrame {
  /** Source time, like the regions and the telemetry. */
  timeMs: number;
  /** Content time since the frame before; absent for the first frame. */
  elapsedMs?: number;
  /** "glide" in an export and while playing, "snap" after a seek, "hold" to keep the picture. */
  motion: 'glide' | 'snap' | 'hold';
  layout: Pick<SceneLayout, 'stageSize' | 'maskRect'>;
  zoomRegions: readonly ZoomRegion[];
  /** As recorded: the crop of the layout is applied here. */
  cursorTelemetry: readonly CursorTelemetrySample[];
  settings: CameraSettings;
}

/**
 * Computes the camera of the next frame. The preview, both compositors and the camera track of the
 * native export go through here, so that all show the same camera.
 */
export function advanceCamera(rig: CameraRig, frame: CameraFrame): CameraTransform {
  const { settings, layout } = frame;
  const { animation } = rig;
  const zoomInput: ZoomStateInput = {
    zoomRegions: frame.zoomRegions,
    timeMs: frame.timeMs,
    connectZooms: settings.connectZooms,
    zoomInDurationMs: settings.zoomInDurationMs,
    zoomOutDurationMs: settings.zoomOutDurationMs,
    zoomClassicMode: settings.zoomClassicMode,
    cursorTelemetry: cropCursorTelemetry(frame.cursorTelemetry, layout.maskRect.sourceCrop),
    cursorFollowCamera: rig.follow,
  };
  if (frame.motion === 'snap') replayCursorFollow(zoomInput);
  const zoom = computeZoomState(zoomInput);
  animation.scale = zoom.scale;
  animation.focusX = zoom.focus.cx;
  animation.focusY = zoom.focus.cy;
  animation.progress = zoom.progress;

  const target = computeZoomTransform({
    stageSize: layout.stageSize,
    baseMask: layout.maskRect,
    zoomScale: zoom.scale,
    zoomProgress: zoom.progress,
    focusX: zoom.focus.cx,
    focusY: zoom.focus.cy,
  });
  if (frame.motion === 'snap' || settings.zoomClassicMode) {
    landSpring(rig.springScale, target.scale);
    landSpring(rig.springX, target.x);
    landSpring(rig.springY, target.y);
    storeApplied(animation, target);
  } else if (frame.motion === 'glide') {
    glide(rig, target, frame);
  }
  return { scale: animation.appliedScale, x: animation.x, y: animation.y };
}

function glide(rig: CameraRig, target: CameraTransform, { settings, elapsedMs }: CameraFrame) {
  const config = cameraSpringConfig(settings.zoomSmoothness, {
    stiffnessMultiplier: settings.cameraSpringStiffnessMultiplier,
    dampingMultiplier: settings.cameraSpringDampingMultiplier,
    massMultiplier: settings.cameraSpringMassMultiplier,
  });
  const stepMs = elapsedMs ?? 1000 / 60;
  storeApplied(rig.animation, {
    scale: stepSpring(rig.springScale, target.scale, stepMs, config),
    x: stepSpring(rig.springX, target.x, stepMs, config),
    y: stepSpring(rig.springY, target.y, stepMs, config),
  });
}

function storeApplied(animation: CameraAnimationState, camera: CameraTransform): void {
  animation.appliedScale = camera.scale;
  animation.x = camera.x;
  animation.y = camera.y;
}
