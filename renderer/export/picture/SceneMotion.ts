/*
 * Computes camera, camera blur and cursor for one frame after another. `advance` takes the frames
 * in the order of the film, because cursor, blur and the previous camera carry over from call to
 * call. `sampleShutter` then reads the two latest cameras, so it belongs after the `advance` of
 * its frame and before the next one.
 */
import type { FilmMoment } from '../../mediaTiming/filmFrames';
import {
  getTemporalMotionBlurSamples,
  type TemporalMotionBlurConfig,
} from '../../project/temporalMotionBlur';
import {
  applyCameraTransform,
  createCameraMotionBlurState,
} from '../../scene/camera/applyCameraTransform';
import { CameraPath } from '../../scene/camera/CameraPath';
import { type CameraTransform, identityCamera } from '../../scene/camera/cameraTransform';
import { type CursorFrame, CursorMotion } from '../../scene/cursor/cursorMotion';
import { cursorOverlayConfigFrom } from '../../scene/cursor/cursorOverlayConfig';
import type { SceneLayout } from '../../scene/frame/frameLayout';
import type { ExportRendererConfig } from '../types';
import type { CameraBlur, CameraSample } from './frameContent';

interface MovedScene {
  camera: CameraTransform;
  cameraBlur: CameraBlur;
  cursor: CursorFrame | null;
}

/**
 * Stands in for a container on a stage: the setters do nothing, since here the camera is returned
 * as numbers and just the blur values are wanted.
 */
const unmoved = { scale: { set() {} }, position: { set() {} } };

/** Moves camera and cursor from frame to frame, as the preview does while it plays. */
export class SceneMotion {
  private readonly path: CameraPath;
  private readonly blurState = createCameraMotionBlurState();
  private readonly cursor: CursorMotion;
  /**
   * Plain objects in the place of filters. They are reused for each frame, so `advance` hands out
   * a copy; otherwise frames handed out earlier would change with later ones.
   */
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
    this.path = new CameraPath({ ...config, layout, settings: config });
    this.cursor = new CursorMotion(cursorOverlayConfigFrom(config));
  }

  get cursorConfig() {
    return this.cursor.config;
  }

  advance({ sourceMs, passage, isJoint }: FilmMoment): MovedScene {
    const { config, layout, path } = this;
    // At a joint the recording is suddenly somewhere else, and its cursor with it.
    const isJump = this.lastTimeMs === null || isJoint;
    // On the first frame and at a joint the cursor is told since when this stretch has been shown,
    // instead of null as between neighbouring frames.
    const cursor = this.cursor.moveTo(
      config.cursorTelemetry,
      sourceMs,
      layout.maskRect,
      config.showCursor,
      isJump ? path.shownSince(passage, sourceMs) : null,
    );
    const camera = path.at(passage, sourceMs);
    // The first frame counts as standing still. A joint is no exception here, unlike for the
    // cursor, so the camera's movement continues over it.
    this.cameraBefore = this.lastTimeMs === null ? camera : this.camera;
    this.camera = camera;
    this.lastTimeMs = sourceMs;
    this.blurCamera(camera, sourceMs);
    return { camera, cursor, cameraBlur: structuredClone(this.blur) };
  }

  /** Where the camera was while the shutter of the latest frame was open. */
  sampleShutter(frameDurationMs: number, shutter: TemporalMotionBlurConfig): CameraSample[] {
    const { camera, cameraBefore } = this;
    const frameDurationUs = 1000 * frameDurationMs;
    return getTemporalMotionBlurSamples(frameDurationUs, shutter).map(({ offsetUs, weight }) => {
      // A share of the frame's length, by which the latest movement is carried on: with `x` going
      // from 80 to 100, an offset of a quarter frame gives 105, a negative one leads back towards
      // 80. The lower bound of 1 prevents a division by zero.
      const part = offsetUs / Math.max(1, frameDurationUs);
      const goOn = (key: keyof CameraTransform) =>
        camera[key] + part * (camera[key] - cameraBefore[key]);
      return { camera: { scale: goOn('scale'), x: goOn('x'), y: goOn('y') }, weight };
    });
  }

  private blurCamera(camera: CameraTransform, frameTimeMs: number): void {
    // The time passed on is that of the recording, not of the output.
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
      motionBlurState: this.blurState,
      frameTimeMs,
    });
  }
}
