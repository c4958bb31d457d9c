import type { Size } from '../../scene/frame/frameLayout';

/**
 * A canvas for pictures that are computed by the processor: reading from it doesn't wait for a card.
 * Whatever is drawn on it has to be such a canvas too: a single other one moves it to the card for
 * good, and every frame of an export then waits for the window to be painted.
 */
export function createPictureCanvas(
  { width, height }: Size,
  { alpha = true } = {},
): OffscreenCanvasRenderingContext2D {
  const canvas = new OffscreenCanvas(Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height)));
  const context = canvas.getContext('2d', { alpha, willReadFrequently: true });
  if (!context) throw new Error('There is no room for another picture of this size');
  return context;
}

/**
 * Shows decoded frames on a canvas. Copying the pixels takes an eighth of the time that drawing the
 * frame itself takes without a graphics card.
 */
export class FrameCanvas {
  private context: OffscreenCanvasRenderingContext2D | null = null;
  private pixels: ImageData | null = null;
  private shown: VideoFrame | null = null;

  async show(frame: VideoFrame): Promise<OffscreenCanvas> {
    if (frame === this.shown && this.context) return this.context.canvas;
    const { width, height } = frame.visibleRect ?? {
      width: frame.codedWidth,
      height: frame.codedHeight,
    };
    const context = this.resize(width, height);
    try {
      this.pixels ??= new ImageData(width, height);
      await frame.copyTo(this.pixels.data, { format: 'RGBX' });
      context.putImageData(this.pixels, 0, 0);
    } catch {
      // Some decoders keep frames in memory that only the browser itself can read.
      context.drawImage(frame, 0, 0, width, height);
    }
    this.shown = frame;
    return context.canvas;
  }

  private resize(width: number, height: number): OffscreenCanvasRenderingContext2D {
    const canvas = this.context?.canvas;
    if (!this.context || canvas?.width !== width || canvas.height !== height) {
      this.context = createPictureCanvas({ width, height }, { alpha: false });
      this.pixels = null;
    }
    return this.context;
  }
}
