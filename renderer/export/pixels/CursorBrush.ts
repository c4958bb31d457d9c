import { transformRect } from '../../scene/annotations/annotationPlacement';
import type { CameraTransform } from '../../scene/camera/cameraTransform';
import type { CursorPicture } from '../../scene/cursor/CursorPicture';
import { drawClickRings, type RingGraphics } from '../../scene/cursor/clickEffect';
import type { CursorFrame } from '../../scene/cursor/cursorMotion';
import type { CursorOverlayConfig } from '../../scene/cursor/cursorOverlayConfig';
import type { DrawingContext } from '../../scene/frame/canvas';
import type { Rect } from '../../scene/geometry';
import type { PatchBrush } from './PatchBrush';
import type { PlanarPicture } from './PixelMemory';
import { growRect, intersectRects, touchedPixels } from './pixelRects';

/** Nearer to each other than this, more pictures aren't seen. */
const SAMPLE_DISTANCE_PX = 2;

/** Paints the cursor and its click effects, blurred by the cursor's own motion. */
export class CursorBrush {
  constructor(
    private readonly brush: PatchBrush,
    private readonly pictures: CursorPicture<OffscreenCanvas>,
  ) {}

  paint(
    picture: PlanarPicture,
    frame: CursorFrame,
    config: CursorOverlayConfig,
    camera: CameraTransform,
  ): void {
    const { magnitude = 0, velocity, kernelSize = 1 } = frame.motionBlur ?? {};
    const { width, height } = picture.y;
    const reach = transformRect(findReach(frame), camera);
    const seen = touchedPixels(growRect(reach, magnitude));
    const area = intersectRects({ x: 0, y: 0, width, height }, seen);
    const count = Math.min(kernelSize, Math.ceil(magnitude / SAMPLE_DISTANCE_PX));
    const samples = frame.cursor && velocity && count > 1 ? count : 1;
    const patch = { name: 'cursor', key: [JSON.stringify([frame, camera])] };
    this.brush.paint(picture, patch, area, (context) => {
      // The samples add up.
      context.globalCompositeOperation = samples > 1 ? 'lighter' : 'source-over';
      for (let sample = 0; sample < samples; sample++) {
        const part = (sample + 0.5) / samples - 0.5;
        context.save();
        context.translate(
          camera.x + part * (velocity?.x ?? 0),
          camera.y + part * (velocity?.y ?? 0),
        );
        context.scale(camera.scale, camera.scale);
        this.draw(context, frame, config, { fineness: camera.scale, opacity: 1 / samples });
        context.restore();
      }
    });
  }

  private draw(
    context: DrawingContext,
    { click, cursor }: CursorFrame,
    config: CursorOverlayConfig,
    { fineness, opacity }: { fineness: number; opacity: number },
  ): void {
    if (click) {
      const rings = new CanvasRings(context, opacity);
      drawClickRings(rings, click.x, click.y, click.rings, config.clickEffectColor);
    }
    if (!cursor) return;
    const { pictures } = this;
    const { x, y, width, height, scale } = pictures.show(
      cursor,
      config,
      Math.ceil(fineness - 0.01),
    );
    context.translate(cursor.x, cursor.y);
    context.rotate(cursor.rotation);
    context.scale(scale, scale);
    context.globalAlpha = config.dotAlpha * opacity;
    context.drawImage(pictures.canvas, x, y, width, height);
  }
}

/** Room for the cursor, however it is turned, and for its rings. */
function findReach({ cursor, click }: CursorFrame): Rect {
  const circles = [
    cursor && { ...cursor, radius: 1.5 * cursor.height + 24 },
    click && {
      ...click,
      radius: Math.max(...click.rings.map(({ radius, strokeWidth = 0 }) => radius + strokeWidth)),
    },
  ].filter((circle) => circle !== null);
  const left = Math.min(...circles.map(({ x, radius }) => x - radius));
  const top = Math.min(...circles.map(({ y, radius }) => y - radius));
  const right = Math.max(...circles.map(({ x, radius }) => x + radius));
  const bottom = Math.max(...circles.map(({ y, radius }) => y + radius));
  return { x: left, y: top, width: right - left, height: bottom - top };
}

class CanvasRings implements RingGraphics {
  constructor(
    private readonly context: DrawingContext,
    private readonly opacity: number,
  ) {}

  clear(): void {}

  circle(x: number, y: number, radius: number): void {
    this.context.beginPath();
    this.context.arc(x, y, radius, 0, 2 * Math.PI);
  }

  fill({ color, alpha }: { color: string; alpha: number }): void {
    this.context.globalAlpha = alpha * this.opacity;
    this.context.fillStyle = color;
    this.context.fill();
  }

  stroke({ color, alpha, width }: { color: string; alpha: number; width: number }): void {
    this.context.globalAlpha = alpha * this.opacity;
    this.context.strokeStyle = color;
    this.context.lineWidth = width;
    this.context.stroke();
  }
}
