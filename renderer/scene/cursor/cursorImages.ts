/*
 * Turns cursor pictures into canvases that carry their hotspot along in pixels. A picture is
 * decoded first, as its natural size is needed to draw it, and the canvas can then be trimmed or
 * inverted. Trimming and inverting read pixels back, so the image must come from a source that
 * allows this.
 */
import { type DrawingContext, enableHighQualitySmoothing } from '../frame/canvas';
import type { Point } from '../geometry';

/** Small images are drawn larger, so that a zoomed cursor has smooth edges. */
const SMALLEST_IMAGE_HEIGHT = 512;

export interface DrawnCursor {
  canvas: HTMLCanvasElement;
  /** Pixels. */
  hotspot: Point;
}

export async function decodeCursorImage(source: string): Promise<HTMLImageElement> {
  const image = new Image();
  // Has to be set before the source, which starts the request. An image from another origin that
  // is loaded without it would taint the canvas, and getImageData would throw.
  image.crossOrigin = 'anonymous';
  image.src = source;
  try {
    await image.decode();
  } catch {
    throw new Error(`Failed to load cursor image: ${source.slice(0, 128)}`);
  }
  return image;
}

export function createCursorCanvas(width: number, height: number) {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width));
  canvas.height = Math.max(1, Math.round(height));
  // The canvas is read back several times, which is slow unless this is said when it is made.
  const context = enableHighQualitySmoothing(canvas.getContext('2d', { willReadFrequently: true }));
  if (!context) throw new Error('Cursor images need a 2D drawing context');
  return { canvas, context };
}

/** `anchor` is the hotspot as fractions of the image. */
export function drawCursorImage(image: HTMLImageElement, anchor: Point): DrawnCursor {
  const { naturalWidth: width, naturalHeight: height } = image;
  // A picture 128 pixels high grows 4 times, one of 1024 keeps its size. Without the check a
  // height of 0 would make the growth infinite.
  const growth = height > 0 ? Math.max(1, SMALLEST_IMAGE_HEIGHT / height) : 1;
  const { canvas, context } = createCursorCanvas(width * growth, height * growth);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return { canvas, hotspot: { x: anchor.x * canvas.width, y: anchor.y * canvas.height } };
}

/** Cuts away the transparent margins; the hotspot stays where it points. */
export function trimTransparentBorder({ canvas, hotspot }: DrawnCursor): DrawnCursor {
  const context = canvas.getContext('2d', { willReadFrequently: true });
  const box = context && findVisibleBox(context, canvas.width, canvas.height);
  // A picture without a visible pixel has no box and stays as large as it is.
  if (!box) return { canvas, hotspot };
  const trimmed = createCursorCanvas(box.width, box.height);
  trimmed.context.drawImage(canvas, -box.x, -box.y);
  // The hotspot may become negative or lie beyond the canvas if it was in the margin;
  // toCursorAsset limits it to the image's edges.
  return { canvas: trimmed.canvas, hotspot: { x: hotspot.x - box.x, y: hotspot.y - box.y } };
}

function findVisibleBox(context: DrawingContext, width: number, height: number) {
  const { data } = context.getImageData(0, 0, width, height);
  // These starting values lose against the first visible pixel. If there is none, right stays -1,
  // which is how an empty picture is told apart below.
  let [left, top, right, bottom] = [width, height, -1, -1];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (data[4 * (y * width + x) + 3] === 0) continue;
      left = Math.min(left, x);
      right = Math.max(right, x);
      top = Math.min(top, y);
      // Rows are read downwards, so the latest visible one is the lowest.
      bottom = y;
    }
  }
  // Both edges belong to the box, hence the 1: columns 10 to 19 are 10 wide.
  return right < 0 ? null : { x: left, y: top, width: right - left + 1, height: bottom - top + 1 };
}

export function invertColors(source: HTMLCanvasElement): HTMLCanvasElement {
  const { canvas, context } = createCursorCanvas(source.width, source.height);
  context.drawImage(source, 0, 0);
  const pixels = context.getImageData(0, 0, canvas.width, canvas.height);
  for (let index = 0; index < pixels.data.length; index += 4) {
    // Steps over pixels that show no colour. For the others alpha is left as it is, so soft edges
    // stay soft.
    if (pixels.data[index + 3] === 0) continue;
    for (let channel = index; channel < index + 3; channel++) {
      pixels.data[channel] = 255 - pixels.data[channel]!;
    }
  }
  context.putImageData(pixels, 0, 0);
  return canvas;
}
