import type { CursorType } from '../../../bridge/records/recording';
import { type DrawingContext, enableHighQualitySmoothing } from '../frame/canvas';
import type { CursorAsset } from './cursorAssets';
import type { CursorFrame } from './cursorMotion';
import { type CursorOverlayConfig, cursorShadow } from './cursorOverlayConfig';
import { getCursorStyleLook } from './cursorStyles';

/** Room for the shadow around the cursor's image. */
const SHADOW_MARGIN = 12;

/** Where the picture lies when the cursor points at the origin, upright. Stage pixels. */
interface CursorPicturePlace {
  x: number;
  y: number;
  width: number;
  height: number;
  /** What the picture is to be scaled with: a cursor shrinks for a moment with each click. */
  scale: number;
}

/** An image that any thread can draw. */
export type CursorImage = Omit<CursorAsset, 'image'> & { image: CanvasImageSource };

export type FindCursorImage = (style: string, type: CursorType) => CursorImage;

/** The cursor's image with its shadow, drawn anew only when it would no longer look sharp. */
export class CursorPicture<Canvas extends HTMLCanvasElement | OffscreenCanvas> {
  private drawnAsset: CursorImage | null = null;
  private drawnHeight = 0;
  private drawnFineness = 0;

  constructor(
    readonly canvas: Canvas,
    private readonly findImage: FindCursorImage,
  ) {}

  /** `fineness` is the number of pixels on the screen for one of the stage. */
  show(
    { type, height }: NonNullable<CursorFrame['cursor']>,
    { style }: Pick<CursorOverlayConfig, 'style'>,
    fineness: number,
  ): CursorPicturePlace {
    const asset = this.findImage(style, type);
    // Browsers shrink large images badly, so it has about the size in which it is seen.
    const isNearEnough = Math.abs(height / this.drawnHeight - 1) < 0.3;
    if (asset !== this.drawnAsset || !isNearEnough || fineness !== this.drawnFineness) {
      this.drawnAsset = asset;
      this.drawnHeight = height;
      this.drawnFineness = fineness;
      this.draw(asset, getCursorStyleLook(style).hasShadow !== false);
    }
    const { drawnHeight } = this;
    const drawnWidth = drawnHeight * asset.aspectRatio;
    return {
      x: -SHADOW_MARGIN - asset.anchorX * drawnWidth,
      y: -SHADOW_MARGIN - asset.anchorY * drawnHeight,
      width: drawnWidth + 2 * SHADOW_MARGIN,
      height: drawnHeight + 2 * SHADOW_MARGIN,
      scale: height / drawnHeight,
    };
  }

  private draw(asset: CursorImage, hasShadow: boolean): void {
    const { canvas, drawnHeight: height, drawnFineness: fineness } = this;
    const width = height * asset.aspectRatio;
    canvas.width = Math.round((width + 2 * SHADOW_MARGIN) * fineness);
    canvas.height = Math.round((height + 2 * SHADOW_MARGIN) * fineness);
    const context = enableHighQualitySmoothing(
      canvas.getContext('2d', { willReadFrequently: true }) as DrawingContext | null,
    );
    if (!context) return;
    if (hasShadow) {
      const { offsetY, blur, alpha } = cursorShadow;
      // A canvas halves the blur that it is given, and doesn't scale it.
      context.shadowBlur = 2 * blur * fineness;
      context.shadowOffsetY = offsetY * fineness;
      context.shadowColor = `rgb(0 0 0 / ${alpha})`;
    }
    context.scale(fineness, fineness);
    context.drawImage(asset.image, SHADOW_MARGIN, SHADOW_MARGIN, width, height);
  }
}
