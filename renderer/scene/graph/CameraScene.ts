import { Container, Graphics, Rectangle } from 'pixi.js';
import { MotionBlurFilter, ZoomBlurFilter } from 'pixi-filters';
import { resetCameraBlur } from '../camera/applyCameraTransform';
import type { Size } from '../frame/frameLayout';
import { traceSquircleGraphicsPath } from '../frame/squircle';
import type { RoundedRect } from '../geometry';
import { CursorSprites } from './CursorSprites';

/**
 * The part of a scene graph that the camera moves: the framed video with the filters for the camera's
 * motion blur, and the cursor over it. The owner puts the video's sprite into `effects`.
 */
export class CameraScene {
  readonly container = new Container({ label: 'camera' });
  readonly effects = new Container({ label: 'effects' });
  readonly cursor = new CursorSprites();
  readonly motionBlurFilter = new MotionBlurFilter({
    velocity: { x: 0, y: 0 },
    kernelSize: 5,
    offset: 0,
  });
  readonly zoomBlurFilter = new ZoomBlurFilter({
    strength: 0,
    center: { x: 0, y: 0 },
    maxKernelSize: 13,
  });
  private readonly frameMask = new Graphics();

  constructor() {
    resetCameraBlur(this.zoomBlurFilter, this.motionBlurFilter);
    this.effects.mask = this.frameMask;
    this.container.addChild(this.effects, this.frameMask, this.cursor.container);
  }

  arrange(frame: {
    stageSize: Size;
    /** The visible video. */
    shape: RoundedRect;
    resolution: number;
    hasMotionBlur: boolean;
  }): void {
    const { stageSize, shape, resolution, hasMotionBlur } = frame;
    this.motionBlurFilter.resolution = resolution;
    this.zoomBlurFilter.resolution = resolution;
    this.cursor.setFilterResolution(resolution);
    this.effects.filterArea = new Rectangle(0, 0, stageSize.width, stageSize.height);
    this.effects.filters = hasMotionBlur ? [this.motionBlurFilter, this.zoomBlurFilter] : [];
    this.frameMask.clear();
    traceSquircleGraphicsPath(this.frameMask, shape);
    this.frameMask.fill(0xffffff);
  }

  /** The containers go with the application's stage. */
  destroy(): void {
    this.cursor.destroy();
    this.effects.filters = [];
    this.motionBlurFilter.destroy();
    this.zoomBlurFilter.destroy();
  }
}
