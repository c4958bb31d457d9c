/*
 * Keeps one set of scene objects for the cursor, its shadow and its click rings, and updates them
 * for each frame instead of making new ones. A single motion blur filter on the container covers
 * all three. Textures are cached per cursor image outside the class, so they outlive any one
 * instance.
 */
import { BlurFilter, CanvasSource, Container, Graphics, Sprite, Texture } from 'pixi.js';
import { MotionBlurFilter } from 'pixi-filters';
import { clearMotionBlur, setMotionBlur } from '../camera/applyCameraTransform';
import { drawClickRings } from '../cursor/clickEffect';
import { type CursorAsset, getCursorAsset } from '../cursor/cursorAssets';
import type { CursorFrame } from '../cursor/cursorMotion';
import { type CursorOverlayConfig, cursorShadow } from '../cursor/cursorOverlayConfig';
import { getCursorStyleLook } from '../cursor/cursorStyles';

const SHADOW_QUALITY = 4;
const SHADOW_PADDING = 12;

/** Shared by all scene graphs of the window, and made when a cursor is first drawn. */
const textures = new WeakMap<HTMLCanvasElement, Texture>();

/**
 * The cache is keyed by the canvas itself, so assets with the same canvas share one texture, and
 * an entry does not keep its canvas alive.
 */
function textureOf({ image }: CursorAsset): Texture {
  let texture = textures.get(image);
  if (!texture) {
    // Cursors are drawn much smaller than their images; without mipmaps their edges would flicker.
    const source = new CanvasSource({
      resource: image,
      scaleMode: 'linear',
      autoGenerateMipmaps: true,
    });
    texture = new Texture({ source });
    textures.set(image, texture);
  }
  return texture;
}

/** Draws the cursor and its click effects into a scene graph. Needs `preloadCursorAssets`. */
export class CursorSprites {
  readonly container = new Container({ label: 'cursor-overlay' });
  private readonly clickGraphics = new Graphics();
  private readonly shadowSprite = new Sprite({
    tint: 0x000000,
    alpha: cursorShadow.alpha,
    roundPixels: true,
  });
  private readonly cursorSprite = new Sprite({ roundPixels: true });
  private readonly shadowFilter = new BlurFilter({
    strength: cursorShadow.blur,
    quality: SHADOW_QUALITY,
  });
  private readonly motionBlurFilter = new MotionBlurFilter({
    velocity: { x: 0, y: 0 },
    kernelSize: 5,
    offset: 0,
  });

  constructor() {
    // Room around the sprite for the blur to spread into; without it the soft edge would be cut
    // off.
    this.shadowFilter.padding = SHADOW_PADDING;
    this.shadowSprite.filters = [this.shadowFilter];
    clearMotionBlur(this.motionBlurFilter);
    this.container.filters = [this.motionBlurFilter];
    // Later children are drawn on top: rings lowest, then the shadow, then the cursor.
    this.container.addChild(this.clickGraphics, this.shadowSprite, this.cursorSprite);
    this.container.visible = false;
  }

  setFilterResolution(resolution: number): void {
    // Never below 1, so a scene rendered at 0.5 still blurs the cursor at full resolution, while 2
    // stays 2.
    this.motionBlurFilter.resolution = Math.max(1, resolution);
  }

  draw(
    frame: CursorFrame | null,
    config: Pick<CursorOverlayConfig, 'style' | 'dotAlpha' | 'clickEffectColor'>,
  ): void {
    // A null frame hides everything and leaves the other state as it was; the next real frame sets
    // it again.
    this.container.visible = frame !== null;
    if (!frame) return;
    const { cursor, click, motionBlur } = frame;
    this.clickGraphics.visible = click !== null;
    if (click) {
      drawClickRings(this.clickGraphics, click.x, click.y, click.rings, config.clickEffectColor);
    }
    this.cursorSprite.visible = cursor !== null;
    // A style that leaves hasShadow undefined still gets a shadow; only an explicit false removes
    // it.
    this.shadowSprite.visible =
      cursor !== null && getCursorStyleLook(config.style).hasShadow !== false;
    if (cursor) {
      const asset = getCursorAsset(config.style, cursor.type);
      placeCursor(this.cursorSprite, asset, cursor, 0);
      placeCursor(this.shadowSprite, asset, cursor, cursorShadow.offsetY);
      // Applies to the cursor alone; the shadow keeps the alpha it was created with.
      this.cursorSprite.alpha = config.dotAlpha;
    }
    if (motionBlur) {
      const { velocity, kernelSize, offset } = motionBlur;
      setMotionBlur(this.motionBlurFilter, velocity, kernelSize, offset);
    } else {
      // The filter stays attached between frames, so the blur of an earlier frame would otherwise
      // carry over.
      clearMotionBlur(this.motionBlurFilter);
    }
  }

  /** To be called for a picture that stands still. */
  clearMotionBlur(): void {
    clearMotionBlur(this.motionBlurFilter);
  }

  /** The cursor images stay: they are shared by all renderers of the window. */
  destroy(): void {
    // Filters are detached before they are destroyed, so that no container still refers to a dead
    // one.
    this.container.filters = [];
    this.shadowSprite.filters = [];
    this.container.destroy({ children: true, texture: false, textureSource: false });
    this.motionBlurFilter.destroy();
    this.shadowFilter.destroy();
  }
}

/**
 * Serves both the cursor and its shadow, which differ only in offsetY. The anchor puts the asset's
 * reference point at x, y, and rotation turns around it.
 */
function placeCursor(
  sprite: Sprite,
  asset: CursorAsset,
  { x, y, height, rotation }: NonNullable<CursorFrame['cursor']>,
  offsetY: number,
): void {
  sprite.texture = textureOf(asset);
  sprite.anchor.set(asset.anchorX, asset.anchorY);
  // Must follow the texture change, since the sprite's scale is worked out from the current
  // texture's size. A height of 32 with an aspect ratio of 0.75 gives 24x32.
  sprite.setSize(height * asset.aspectRatio, height);
  sprite.position.set(x, y + offsetY);
  sprite.rotation = rotation;
}
