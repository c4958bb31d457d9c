import { BlurFilter, Container, Graphics, Sprite } from 'pixi.js';
import { MotionBlurFilter } from 'pixi-filters';
import type { CursorTelemetrySample } from '../../../../bridge/records/recording';
import { clearMotionBlur, setMotionBlur } from '../camera/applyCameraTransform';
import type { MaskRect } from '../frame/frameLayout';
import { drawClickRings } from './clickEffect';
import { type CursorAsset, getCursorAsset } from './cursorAssets';
import { type CursorFrame, CursorMotion } from './cursorMotion';
import { type CursorOverlayConfig, defaultCursorOverlayConfig } from './cursorOverlayConfig';

const SHADOW = { offsetY: 2, alpha: 0.35, strength: 3, quality: 4, padding: 12 };

/**
 * Draws the cursor into a scene graph. Its container belongs into the camera container above the
 * video, so that the cursor moves with it. Needs `preloadCursorAssets` to have succeeded.
 */
export class CursorOverlay {
  readonly container = new Container({ label: 'cursor-overlay' });
  private readonly clickGraphics = new Graphics();
  private readonly shadowSprite = new Sprite({
    tint: 0x000000,
    alpha: SHADOW.alpha,
    roundPixels: true,
  });
  private readonly cursorSprite = new Sprite({ roundPixels: true });
  private readonly shadowFilter = new BlurFilter({
    strength: SHADOW.strength,
    quality: SHADOW.quality,
  });
  private readonly motionBlurFilter = new MotionBlurFilter({
    velocity: { x: 0, y: 0 },
    kernelSize: 5,
    offset: 0,
  });
  private readonly motion: CursorMotion;

  constructor(config: Partial<CursorOverlayConfig> = {}) {
    this.motion = new CursorMotion({ ...defaultCursorOverlayConfig, ...config });
    // Fails here, not in the middle of a frame, when there is nothing to draw.
    getCursorAsset(this.motion.config.style, 'arrow');
    this.shadowFilter.padding = SHADOW.padding;
    this.shadowSprite.filters = [this.shadowFilter];
    clearMotionBlur(this.motionBlurFilter);
    this.container.filters = [this.motionBlurFilter];
    this.container.addChild(this.clickGraphics, this.shadowSprite, this.cursorSprite);
    this.hide();
  }

  /** Takes effect with the next update; nothing is built anew. */
  configure(config: CursorOverlayConfig): void {
    this.motion.config = config;
  }

  setFilterResolution(resolution: number): void {
    this.motionBlurFilter.resolution = Math.max(1, resolution);
  }

  /** Draws the frame at `timeMs`, which is on the telemetry's clock: source time. */
  update(
    samples: readonly CursorTelemetrySample[],
    timeMs: number,
    maskRect: MaskRect,
    showCursor: boolean,
    forceSnap = false,
  ): void {
    const frame = this.motion.advance(samples, timeMs, maskRect, showCursor, forceSnap);
    if (frame) this.draw(frame);
    else this.hide();
  }

  private draw({ cursor, click, motionBlur }: CursorFrame): void {
    const { config } = this.motion;
    this.container.visible = true;
    this.clickGraphics.visible = click !== null;
    if (click) {
      drawClickRings(this.clickGraphics, click.x, click.y, click.rings, config.clickEffectColor);
    }
    this.cursorSprite.visible = cursor !== null;
    this.shadowSprite.visible = cursor !== null && config.style !== 'figma';
    if (cursor) {
      const asset = getCursorAsset(config.style, cursor.type);
      placeCursor(this.cursorSprite, asset, cursor, 0);
      placeCursor(this.shadowSprite, asset, cursor, SHADOW.offsetY);
      this.cursorSprite.alpha = config.dotAlpha;
    }
    if (motionBlur) {
      const { velocity, kernelSize, offset } = motionBlur;
      setMotionBlur(this.motionBlurFilter, velocity, kernelSize, offset);
    } else {
      clearMotionBlur(this.motionBlurFilter);
    }
  }

  private hide(): void {
    this.container.visible = false;
  }

  /** Forgets where the cursor came from and hides it until the next update. */
  reset(): void {
    this.motion.reset();
    this.hide();
  }

  /** The cursor images stay: they are shared by all renderers of the window. */
  destroy(): void {
    this.container.filters = [];
    this.shadowSprite.filters = [];
    this.container.destroy({ children: true, texture: false, textureSource: false });
    this.motionBlurFilter.destroy();
    this.shadowFilter.destroy();
  }
}

function placeCursor(
  sprite: Sprite,
  asset: CursorAsset,
  { x, y, height, rotation }: NonNullable<CursorFrame['cursor']>,
  offsetY: number,
): void {
  sprite.texture = asset.texture;
  sprite.anchor.set(asset.anchorX, asset.anchorY);
  sprite.setSize(height * asset.aspectRatio, height);
  sprite.position.set(x, y + offsetY);
  sprite.rotation = rotation;
}
