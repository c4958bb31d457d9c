import type { ZoomMotionBlurTuning } from '../../project/types';
import { DEFAULT_ZOOM_MOTION_BLUR_TUNING } from '../../project/zoomDefaults';
import type { Point } from '../geometry';
import { MOTION_BLUR_KERNEL_SIZE } from '../motion/motionBlurVector';
import { analyzeCameraMotion, cameraQuad } from './cameraMotion';
import {
  type CameraTransform,
  computeZoomTransform,
  identityCamera,
  isEmptyScene,
  type ZoomTransformInput,
} from './cameraTransform';
import { defaultZoomFocus } from './zoomFocus';

/** What is read and set of the scene graph, so that the rules here can be tried without one. */
interface CameraContainer {
  scale: { set(value: number): unknown };
  position: { set(x: number, y: number): unknown };
}

export interface MotionBlurTarget {
  velocity: Point;
  kernelSize: number;
  offset: number;
  /** A filter without effect still costs a pass over the picture. */
  enabled?: boolean;
}

export interface ZoomBlurTarget {
  center: Point;
  strength: number;
  innerRadius: number;
  radius: number;
  enabled?: boolean;
}

/** The camera of the frame before, from which the blur is measured. One for each renderer. */
interface CameraMotionBlurState {
  lastFrameTimeMs: number;
  prevCamX: number;
  prevCamY: number;
  prevCamScale: number;
  initialized: boolean;
}

export function createCameraMotionBlurState(): CameraMotionBlurState {
  return { lastFrameTimeMs: 0, prevCamX: 0, prevCamY: 0, prevCamScale: 1, initialized: false };
}

const IDLE_KERNEL_SIZE = 5;
const ENDLESS_RADIUS = -1;

export function setMotionBlur(
  filter: MotionBlurTarget,
  velocity: Point,
  kernelSize: number,
  offset: number,
): void {
  // A new point each time, because the filter keeps a reference to the object that it is given.
  filter.velocity = { x: velocity.x, y: velocity.y };
  filter.kernelSize = kernelSize;
  filter.offset = offset;
  filter.enabled = velocity.x !== 0 || velocity.y !== 0;
}

export function clearMotionBlur(filter: MotionBlurTarget, kernelSize = IDLE_KERNEL_SIZE): void {
  setMotionBlur(filter, { x: 0, y: 0 }, kernelSize, 0);
}

function setZoomBlur(filter: ZoomBlurTarget, strength: number, center?: Point): void {
  if (center) filter.center = { x: center.x, y: center.y };
  filter.strength = strength;
  filter.innerRadius = 0;
  filter.radius = ENDLESS_RADIUS;
  filter.enabled = strength > 0;
}

export function resetCameraBlur(
  zoomBlurFilter?: ZoomBlurTarget | null,
  motionBlurFilter?: MotionBlurTarget | null,
  motionBlurState?: CameraMotionBlurState | null,
): void {
  if (motionBlurFilter) clearMotionBlur(motionBlurFilter);
  if (zoomBlurFilter) setZoomBlur(zoomBlurFilter, 0);
  if (motionBlurState) Object.assign(motionBlurState, createCameraMotionBlurState());
}

export interface ApplyCameraInput extends Pick<ZoomTransformInput, 'stageSize' | 'baseMask'> {
  cameraContainer: CameraContainer;
  zoomBlurFilter?: ZoomBlurTarget | null;
  motionBlurFilter?: MotionBlurTarget | null;
  isPlaying: boolean;
  motionBlurAmount?: number;
  motionBlurTuning?: Partial<ZoomMotionBlurTuning>;
  /** The smoothed camera; without it the zoom is applied as it is. */
  transformOverride?: CameraTransform;
  zoomScale?: number;
  zoomProgress?: number;
  focusX?: number;
  focusY?: number;
  motionBlurState?: CameraMotionBlurState | null;
  frameTimeMs?: number;
}

const noZoom = { zoomScale: 1, focusX: defaultZoomFocus.cx, focusY: defaultZoomFocus.cy };

/** Moves the camera container and lets the filters blur what the camera's own motion blurs. */
export function applyCameraTransform(input: ApplyCameraInput): CameraTransform {
  const { cameraContainer, zoomBlurFilter, motionBlurFilter, motionBlurState } = input;
  if (isEmptyScene(input.stageSize, input.baseMask)) {
    moveCamera(cameraContainer, identityCamera);
    resetCameraBlur(zoomBlurFilter, motionBlurFilter, motionBlurState);
    return { ...identityCamera };
  }
  const camera = input.transformOverride ?? computeZoomTransform({ ...noZoom, ...input });
  moveCamera(cameraContainer, camera);

  const isBlurring = input.isPlaying && (input.motionBlurAmount ?? 0) > 0;
  if (isBlurring && motionBlurState && motionBlurFilter) {
    blurMotion(input, camera, motionBlurState, motionBlurFilter);
  } else {
    resetCameraBlur(zoomBlurFilter, motionBlurFilter, motionBlurState);
  }
  return { scale: camera.scale, x: camera.x, y: camera.y };
}

function moveCamera(container: CameraContainer, camera: CameraTransform): void {
  container.scale.set(camera.scale);
  container.position.set(camera.x, camera.y);
}

function blurMotion(
  input: ApplyCameraInput,
  camera: CameraTransform,
  state: CameraMotionBlurState,
  motionBlurFilter: MotionBlurTarget,
): void {
  const now = input.frameTimeMs ?? performance.now();
  const previous = { scale: state.prevCamScale, x: state.prevCamX, y: state.prevCamY };
  const elapsedMs = Math.min(80, Math.max(1, now - state.lastFrameTimeMs));
  // Where the film goes back in the recording, there is no time by which a speed could be measured.
  const hasPrevious = state.initialized && now >= state.lastFrameTimeMs;
  state.prevCamScale = camera.scale;
  state.prevCamX = camera.x;
  state.prevCamY = camera.y;
  state.lastFrameTimeMs = now;
  state.initialized = true;
  if (!hasPrevious) {
    clearMotionBlur(motionBlurFilter, MOTION_BLUR_KERNEL_SIZE);
    if (input.zoomBlurFilter) setZoomBlur(input.zoomBlurFilter, 0);
    return;
  }
  const motion = analyzeCameraMotion({
    previousQuad: cameraQuad(input.baseMask, previous),
    currentQuad: cameraQuad(input.baseMask, camera),
    stageSize: input.stageSize,
    motionBlurAmount: input.motionBlurAmount ?? 0,
    motionBlurTuning: { ...DEFAULT_ZOOM_MOTION_BLUR_TUNING, ...input.motionBlurTuning },
    deltaSeconds: elapsedMs / 1000,
  });
  setMotionBlur(
    motionBlurFilter,
    motion.moveBlurVelocity,
    MOTION_BLUR_KERNEL_SIZE,
    motion.moveBlurOffset,
  );
  if (input.zoomBlurFilter) {
    setZoomBlur(input.zoomBlurFilter, motion.zoomStrength, motion.zoomCenter);
  }
}
