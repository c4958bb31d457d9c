import type { CursorTelemetrySample } from '../../../../bridge/records/recording';
import type { MaskRect } from '../frame/frameLayout';
import { CursorSprites } from './CursorSprites';
import { getCursorAsset } from './cursorAssets';
import { CursorMotion } from './cursorMotion';
import { type CursorOverlayConfig, defaultCursorOverlayConfig } from './cursorOverlayConfig';

/**
 * The drawn cursor of a renderer. Its container belongs into the camera container above the video, so
 * that the cursor moves with it. Needs `preloadCursorAssets` to have succeeded.
 */
export class CursorOverlay {
  private readonly motion: CursorMotion;
  private readonly sprites = new CursorSprites();

  constructor(config: Partial<CursorOverlayConfig> = {}) {
    this.motion = new CursorMotion({ ...defaultCursorOverlayConfig, ...config });
    // Fails here, not in the middle of a frame, when there is nothing to draw.
    getCursorAsset(this.motion.config.style, 'arrow');
  }

  get container() {
    return this.sprites.container;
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
    this.sprites.draw(frame, this.motion.config);
  }

  /** Forgets where the cursor came from and hides it until the next update. */
  reset(): void {
    this.motion.reset();
    this.sprites.draw(null, this.motion.config);
  }

  destroy(): void {
    this.sprites.destroy();
  }
}
