import { transformRect } from '../../scene/annotations/annotationPlacement';
import type { CameraTransform } from '../../scene/camera/cameraTransform';
import type { Size } from '../../scene/frame/frameLayout';
import type { Rect } from '../../scene/geometry';
import { createPictureCanvas } from './FrameCanvas';
import type { CameraSample } from './frameContent';
import { coveredPixels, cutOut, touchedPixels } from './pixelRects';

/** From where one camera shows something to where another one does. */
function relateCameras(from: CameraTransform, to: CameraTransform): CameraTransform {
  const scale = to.scale / from.scale;
  return { scale, x: to.x - from.x * scale, y: to.y - from.y * scale };
}

/** What is seen of the stage through each of the cameras. */
function findView(frame: Size, cameras: readonly CameraTransform[]): Rect {
  const left = Math.min(...cameras.map(({ scale, x }) => -x / scale));
  const top = Math.min(...cameras.map(({ scale, y }) => -y / scale));
  const right = Math.max(...cameras.map(({ scale, x }) => (frame.width - x) / scale));
  const bottom = Math.max(...cameras.map(({ scale, y }) => (frame.height - y) / scale));
  return touchedPixels({ x: left, y: top, width: right - left, height: bottom - top });
}

/**
 * Lays the pictures over each other that a moving camera takes of a video. The video is brought to its
 * size with care only once; the pictures are copies, moved or grown by a little, which takes a tenth of
 * the time.
 */
export class SmearBrush {
  private readonly blended: CanvasRenderingContext2D;
  private scaled: CanvasRenderingContext2D | null = null;

  constructor(private readonly size: Size) {
    this.blended = createPictureCanvas(size, { alpha: false });
  }

  /** As large as the frame. `ground` is seen where the video has moved away from an edge. */
  blend(
    { image, picture }: { image: HTMLCanvasElement; picture: Rect },
    ground: HTMLCanvasElement,
    camera: CameraTransform,
    samples: readonly CameraSample[],
  ): HTMLCanvasElement {
    const { blended } = this;
    const moves = samples.map((sample) => relateCameras(camera, sample.camera));
    const view = findView(this.size, moves);
    const place = touchedPixels(transformRect(picture, camera));
    const scaled = this.clearScaled(view);
    scaled.drawImage(image, place.x - view.x, place.y - view.y, place.width, place.height);

    const { width, height } = scaled.canvas;
    const frame = { x: 0, y: 0, ...this.size };
    blended.imageSmoothingEnabled = false;
    let painted = 0;
    for (const [index, move] of moves.entries()) {
      painted += samples[index]!.weight;
      blended.globalAlpha = samples[index]!.weight / painted;
      for (const open of cutOut(frame, coveredPixels(transformRect(place, move)))) {
        const part = [open.x, open.y, open.width, open.height] as const;
        blended.drawImage(ground, ...part, ...part);
      }
      const copy = transformRect({ ...view, width, height }, move);
      const [x, y] = [Math.round(copy.x), Math.round(copy.y)];
      blended.drawImage(scaled.canvas, x, y, copy.width, copy.height);
    }
    return blended.canvas;
  }

  destroy(): void {
    this.blended.canvas.width = 0;
    if (this.scaled) this.scaled.canvas.width = 0;
  }

  /** The canvas may be larger than what is seen, but never smaller. */
  private clearScaled({ width, height }: Size): CanvasRenderingContext2D {
    const { canvas } = this.scaled ?? {};
    if (!this.scaled || !canvas || canvas.width < width || canvas.height < height) {
      this.scaled = createPictureCanvas({
        width: Math.max(width, canvas?.width ?? 0),
        height: Math.max(height, canvas?.height ?? 0),
      });
    }
    this.scaled.clearRect(0, 0, this.scaled.canvas.width, this.scaled.canvas.height);
    return this.scaled;
  }
}
