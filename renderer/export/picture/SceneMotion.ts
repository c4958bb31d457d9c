import {
  getTemporalMotionBlurSamples,
  type TemporalMotionBlurConfig,
} from '../../project/temporalMotionBlur';
import type { SpeedRegion } from '../../project/types';
import { applyCameraTransform, resetCameraBlur } from '../../scene/camera/applyCameraTransform';
import { advanceCamera, createCameraRig } from '../../scene/camera/cameraRig';
import { type CameraTransform, identityCamera } from '../../scene/camera/cameraTransform';
import { type CursorFrame, CursorMotion } from '../../scene/cursor/cursorMotion';
import { cursorOverlayConfigFrom } from '../../scene/cursor/cursorOverlayConfig';
import type { SceneLayout } from '../../scene/frame/frameLayout';
import type { ExportRendererConfig } from '../types';
import type { CameraBlur, CameraSample } from './frameContent';

/** Source time, except for the frame's duration, which is output time. */
export interface MotionMoment {
  timeMs: number;
  cursorTimeMs: number;
  frameDurationMs: number;
}

export interface MovedScene {
  camera: CameraTransform;
  cameraBlur: CameraBlur;
  cursor: CursorFrame | null;
}

/**
 * The springs of camera and cursor aim at where their targets are at each step, so the way they take
 * depends on the steps. With those of a preview, an export of any frame rate or speed takes the same.
 */
const LONGEST_STEP_MS = 1000 / 60;
/** Times in microseconds are rounded. */
const TOLERANCE_MS = 1;

const unmoved = { scale: { set() {} }, position: { set() {} } };

function fastestSpeedBetween(regions: readonly SpeedRegion[], fromMs: number, toMs: number) {
  const speeds = regions.filter(({ startMs, endMs }) => startMs <= toMs && fromMs < endMs);
  return Math.max(1, ...speeds.map(({ speed }) => speed));
}

/** Moves camera and cursor from frame to frame, as the preview does while it plays. */
export class SceneMotion {
  private readonly rig = createCameraRig();
  private readonly cursor: CursorMotion;
  private readonly blur: CameraBlur = {
    motion: { velocity: { x: 0, y: 0 }, kernelSize: 0, offset: 0 },
    zoom: { center: { x: 0, y: 0 }, strength: 0, innerRadius: 0, radius: 0 },
  };
  private lastTimeMs: number | null = null;
  private cameraBefore = identityCamera;
  private camera = identityCamera;

  constructor(
    private readonly config: ExportRendererConfig,
    private readonly layout: SceneLayout,
  ) {
    this.cursor = new CursorMotion(cursorOverlayConfigFrom(config));
  }

  get cursorConfig() {
    return this.cursor.config;
  }

  advance({ timeMs, cursorTimeMs, frameDurationMs }: MotionMoment): MovedScene {
    const fromMs = this.lastTimeMs ?? timeMs;
    const elapsedMs = timeMs - fromMs;
    const isJump = this.lastTimeMs === null || this.isCut(fromMs, timeMs, frameDurationMs);
    const steps = isJump ? 1 : Math.max(1, Math.ceil(elapsedMs / LONGEST_STEP_MS - 0.01));
    const stepMs = elapsedMs / steps;
    let moved = { camera: { scale: 1, x: 0, y: 0 }, cursor: null as CursorFrame | null };
    for (let step = 1; step <= steps; step++) {
      const remainingMs = (steps - step) * stepMs;
      moved = this.step(timeMs - remainingMs, cursorTimeMs - remainingMs, stepMs, isJump);
    }
    this.lastTimeMs = timeMs;
    this.cameraBefore = isJump ? moved.camera : this.camera;
    this.camera = moved.camera;
    if (isJump) resetCameraBlur(null, null, this.rig.motionBlur);
    this.blurCamera(moved.camera, timeMs);
    return { ...moved, cameraBlur: this.blur };
  }

  /** Where the camera was while the shutter of the latest frame was open. */
  sampleShutter(frameDurationMs: number, shutter: TemporalMotionBlurConfig): CameraSample[] {
    const { camera, cameraBefore } = this;
    const frameDurationUs = 1000 * frameDurationMs;
    return getTemporalMotionBlurSamples(frameDurationUs, shutter).map(({ offsetUs, weight }) => {
      const part = offsetUs / Math.max(1, frameDurationUs);
      const goOn = (key: keyof CameraTransform) =>
        camera[key] + part * (camera[key] - cameraBefore[key]);
      return { camera: { scale: goOn('scale'), x: goOn('x'), y: goOn('y') }, weight };
    });
  }

  /** The preview is moved over a cut, and what was far away before it doesn't fly in behind it. */
  private isCut(fromMs: number, toMs: number, frameDurationMs: number): boolean {
    const fastest = fastestSpeedBetween(this.config.speedRegions, fromMs, toMs);
    return toMs < fromMs || toMs - fromMs > frameDurationMs * fastest + TOLERANCE_MS;
  }

  private step(timeMs: number, cursorTimeMs: number, elapsedMs: number, isJump: boolean) {
    const { config, layout } = this;
    const { cursorTelemetry, zoomRegions, showCursor } = config;
    const camera = advanceCamera(this.rig, {
      timeMs,
      elapsedMs,
      motion: isJump ? 'snap' : 'glide',
      layout,
      zoomRegions,
      cursorTelemetry,
      settings: config,
    });
    const cursor = this.cursor.advance(
      cursorTelemetry,
      cursorTimeMs,
      layout.maskRect,
      showCursor,
      isJump,
    );
    return { camera, cursor };
  }

  private blurCamera(camera: CameraTransform, frameTimeMs: number): void {
    applyCameraTransform({
      cameraContainer: unmoved,
      motionBlurFilter: this.blur.motion,
      zoomBlurFilter: this.blur.zoom,
      stageSize: this.layout.stageSize,
      baseMask: this.layout.maskRect,
      transformOverride: camera,
      isPlaying: true,
      motionBlurAmount: this.config.zoomMotionBlur,
      motionBlurTuning: this.config.zoomMotionBlurTuning,
      motionBlurState: this.rig.motionBlur,
      frameTimeMs,
    });
  }
}
