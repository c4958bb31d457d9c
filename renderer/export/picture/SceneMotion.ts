import type { FilmMoment } from '../../mediaTiming/filmFrames';
import {
  getTemporalMotionBlurSamples,
  type TemporalMotionBlurConfig,
} from '../../project/temporalMotionBlur';
import { applyCameraTransform, resetCameraBlur } from '../../scene/camera/applyCameraTransform';
import { advanceCamera, createCameraRig } from '../../scene/camera/cameraRig';
import { type CameraTransform, identityCamera } from '../../scene/camera/cameraTransform';
import { type CursorFrame, CursorMotion } from '../../scene/cursor/cursorMotion';
import { cursorOverlayConfigFrom } from '../../scene/cursor/cursorOverlayConfig';
import type { SceneLayout } from '../../scene/frame/frameLayout';
import type { ExportRendererConfig } from '../types';
import type { CameraBlur, CameraSample } from './frameContent';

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

const unmoved = { scale: { set() {} }, position: { set() {} } };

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

  advance({ sourceMs, passage, isJoint }: FilmMoment): MovedScene {
    const fromMs = this.lastTimeMs ?? sourceMs;
    // The preview seeks at a joint. There, camera and cursor jump as well, instead of flying in
    // from where they were.
    const isJump = this.lastTimeMs === null || isJoint;
    const elapsedMs = isJump ? 0 : sourceMs - fromMs;
    const steps = Math.max(1, Math.ceil(elapsedMs / LONGEST_STEP_MS - 0.01));
    const stepMs = elapsedMs / steps;
    let moved = { camera: { scale: 1, x: 0, y: 0 }, cursor: null as CursorFrame | null };
    for (let step = 1; step <= steps; step++) {
      const timeMs = sourceMs - (steps - step) * stepMs;
      moved = this.step(passage, timeMs, stepMs, isJump);
    }
    this.lastTimeMs = sourceMs;
    this.cameraBefore = isJump ? moved.camera : this.camera;
    this.camera = moved.camera;
    if (isJump) resetCameraBlur(null, null, this.rig.motionBlur);
    this.blurCamera(moved.camera, sourceMs);
    return { ...moved, cameraBlur: structuredClone(this.blur) };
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

  private step(passage: number, timeMs: number, elapsedMs: number, isJump: boolean) {
    const { config, layout } = this;
    const { cursorTelemetry, zoomRegions, showCursor } = config;
    const camera = advanceCamera(this.rig, {
      timeMs,
      elapsedMs,
      motion: isJump ? 'snap' : 'glide',
      layout,
      zoomRegions: zoomRegions[passage] ?? [],
      cursorTelemetry,
      settings: config,
    });
    const cursor = this.cursor.advance(
      cursorTelemetry,
      timeMs,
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
