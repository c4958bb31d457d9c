/*
 * Paints the preview's video and cursor into a PixiJS canvas appended to the host element.
 * `arrange` and `draw` only change the scene graph and mark the canvas stale; `present` is where
 * it is rendered, so several changes between two ticks cost one render. A new picture from the
 * media element also marks the canvas stale and calls `onPicture`, so that the owner can tick
 * again. The sprite exists only between `bindVideo` and `unbindVideo`, and `draw` does nothing
 * until `arrange` has supplied a layout and a look.
 */
import { type Application, Sprite, Texture } from 'pixi.js';
import type { CameraBlur } from '../../../export/picture/frameContent';
import {
  applyCameraTransform,
  createCameraMotionBlurState,
  resetCameraBlur,
} from '../../../scene/camera/applyCameraTransform';
import type { SceneLayout } from '../../../scene/frame/frameLayout';
import { cornerRadiusFromPercent } from '../../../scene/frame/squircle';
import { CameraScene } from '../../../scene/graph/CameraScene';
import { renderScene } from '../../../scene/graph/renderScene';
import {
  destroyDisplayObject,
  releaseSceneApplication,
} from '../../../scene/graph/sceneApplication';
import { startSceneApplication } from '../../../scene/graph/startSceneApplication';
import { screenFineness } from '../../../ui/pageZoom';
import {
  type PaintedFrame,
  type PaintedLook,
  type PreviewPainter,
  SMOOTHED_SCALE,
} from './previewPainter';
import { PreviewVideoSource } from './previewVideoSource';

/** A graphics driver that restarts gives the canvas back within this time, or not at all. */
const CONTEXT_RETURN_MS = 5000;

interface ScenePainterOptions {
  /** The media element has a new picture, which `present` will paint. */
  onPicture(): void;
  /** The machine can't draw the scene graph any more. */
  onLost(): void;
}

/** Paints with the graphics card, motion blur included. */
export class ScenePainter implements PreviewPainter {
  private layout: SceneLayout | null = null;
  private look: PaintedLook | null = null;
  /**
   * Owned here with its texture, while the source behind the texture belongs to `videoSource` and
   * outlives both.
   */
  private sprite: Sprite | null = null;
  /** Something has changed since the canvas was drawn. */
  private isStale = false;
  private readonly scene = new CameraScene();
  private readonly motionBlurState = createCameraMotionBlurState();
  /**
   * Runs on each `pullFrame`, so also from within `bindVideo` and when `arrange` switches the
   * smoothing, not only when the element presents a frame.
   */
  private readonly videoSource = new PreviewVideoSource(() => {
    this.isStale = true;
    this.options.onPicture();
  });
  private contextTimer: ReturnType<typeof setTimeout> | undefined;

  /** Rejects when this machine can't draw a scene graph. */
  static async start(host: HTMLElement, options: ScenePainterOptions): Promise<ScenePainter> {
    const { application } = await startSceneApplication({
      backends: ['webgl', 'webgpu'],
      options: {
        width: host.clientWidth,
        height: host.clientHeight,
        backgroundAlpha: 0,
        antialias: true,
        resolution: screenFineness(),
        autoDensity: true,
        autoStart: false,
        sharedTicker: false,
        // The project's thumbnail may be taken from the canvas at any time.
        preserveDrawingBuffer: true,
      },
      failure: 'No supported PixiJS preview renderer was available.',
      missingWebGpu: 'WebGPU runtime is unavailable in this browser.',
    });
    return new ScenePainter(application, host, options);
  }

  private constructor(
    private readonly application: Application,
    host: HTMLElement,
    private readonly options: ScenePainterOptions,
  ) {
    application.canvas.style.display = 'block';
    host.append(application.canvas);
    application.stage.addChild(this.scene.container);

    // A context that returns after 2000 ms cancels the timer, and this painter goes on; after 5000
    // ms without it, `onLost` lets the owner replace the painter.
    application.canvas.addEventListener('webglcontextlost', () => {
      this.contextTimer = setTimeout(options.onLost, CONTEXT_RETURN_MS);
    });
    application.canvas.addEventListener('webglcontextrestored', () => {
      clearTimeout(this.contextTimer);
      // Outside scrubbing, this marks the canvas stale and asks for a tick, for which a paused
      // preview may have no other reason.
      this.videoSource.pullFrame();
    });
  }

  /**
   * Hands out the live filters in a new object at each read, so the comparison in
   * `PreviewStage.tick` publishes it at every tick while either filter is enabled.
   */
  get cameraBlur(): CameraBlur | null {
    const { motionBlurFilter: motion, zoomBlurFilter: zoom } = this.scene;
    return motion.enabled || zoom.enabled ? { motion, zoom } : null;
  }

  bindVideo(video: HTMLVideoElement): void {
    // Must come before `setVideo`, and drops the old sprite. Binding the same element again keeps
    // its source, because `setVideo` then returns early.
    this.unbindVideo();
    this.videoSource.setVideo(video);
    this.sprite = new Sprite(new Texture({ source: this.videoSource.getSource() }));
    this.scene.effects.addChild(this.sprite);
  }

  unbindVideo(): void {
    // Taken first, because a destroyed sprite no longer refers to its texture.
    const texture = this.sprite?.texture;
    destroyDisplayObject(this.sprite);
    // False spares the source, which the next `bindVideo` may take up again.
    texture?.destroy(false);
    this.sprite = null;
    this.videoSource.suspend();
  }

  arrange(layout: SceneLayout, look: PaintedLook): void {
    this.layout = layout;
    this.look = look;
    const { stageSize, baseScale, baseOffset, maskRect } = layout;
    const { renderer } = this.application;
    // Comes before the reads of `renderer.resolution` below, which need the new value.
    renderer.resize(stageSize.width, stageSize.height, screenFineness());
    const radius = cornerRadiusFromPercent(maskRect.width, maskRect.height, look.borderRadius);
    this.scene.arrange({
      stageSize,
      shape: { ...maskRect, radius },
      resolution: renderer.resolution,
      hasMotionBlur: look.zoomMotionBlur > 0,
    });
    // With a `baseScale` of 0.25 and a resolution of 2, a video pixel covers 0.5 screen pixels,
    // below 0.6, so it is smoothed; at 0.4 it covers 0.8 and isn't.
    this.videoSource.smooth(baseScale * renderer.resolution < SMOOTHED_SCALE);
    const { video } = this.videoSource;
    // Reckoned from the element's size, since the stored frame can be wider: 1920 by 1080 at 0.5
    // gives 960 by 540.
    if (video) this.sprite?.setSize(baseScale * video.videoWidth, baseScale * video.videoHeight);
    this.sprite?.position.set(baseOffset.x, baseOffset.y);
    this.isStale = true;
  }

  draw({ camera, cursor, cursorConfig, isPlaying, timeMs }: PaintedFrame): void {
    const { scene } = this;
    if (!this.layout || !this.look) return;
    applyCameraTransform({
      cameraContainer: scene.container,
      zoomBlurFilter: scene.zoomBlurFilter,
      motionBlurFilter: scene.motionBlurFilter,
      stageSize: this.layout.stageSize,
      baseMask: this.layout.maskRect,
      transformOverride: camera,
      isPlaying,
      motionBlurAmount: this.look.zoomMotionBlur,
      motionBlurTuning: this.look.zoomMotionBlurTuning,
      motionBlurState: this.motionBlurState,
      frameTimeMs: timeMs,
    });
    scene.cursor.draw(cursor, cursorConfig);
    if (!isPlaying) scene.cursor.clearMotionBlur();
    this.isStale = true;
  }

  showScrubbed(picture: ImageData | null): void {
    // The source's callback marks the canvas stale, so nothing needs to be set here.
    this.videoSource.showScrubbed(picture);
  }

  /**
   * The blur is removed before the check for staleness, so a pause is rendered in this same call
   * even if no frame was drawn.
   */
  present(isPlaying: boolean): void {
    if (!isPlaying && this.motionBlurState.initialized) {
      // At a pause the camera's motion blur is removed, because the picture stands still.
      const { zoomBlurFilter, motionBlurFilter, cursor } = this.scene;
      resetCameraBlur(zoomBlurFilter, motionBlurFilter, this.motionBlurState);
      cursor.clearMotionBlur();
      this.isStale = true;
    }
    // The canvas is drawn when something has changed, not sixty times a second.
    if (!this.isStale) return;
    this.isStale = false;
    renderScene(this.application);
  }

  destroy(): void {
    // Otherwise a painter destroyed while its context is lost would still call `onLost`.
    clearTimeout(this.contextTimer);
    this.unbindVideo();
    // Destroys the source, which `unbindVideo` has only put to rest.
    this.videoSource.setVideo(null);
    this.scene.destroy();
    releaseSceneApplication(this.application, 'preview renderer');
  }
}
