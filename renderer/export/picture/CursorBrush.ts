/*
 * Draws the cursor and its click rings straight onto the frame, or, when the cursor moves fast
 * enough, as several faint copies along its path. The copies are added up on a square side canvas,
 * which is kept between frames, and the sum is then laid over the frame. Both ways go through the
 * same drawing method, which sets the camera's transform itself and restores the context after.
 * The side canvas is placed in output pixels, so the context handed in must have no transform.
 */
import type { CameraTransform } from '../../scene/camera/cameraTransform';
import { CursorPicture } from '../../scene/cursor/CursorPicture';
import { drawClickRings, type RingGraphics } from '../../scene/cursor/clickEffect';
import type { CursorFrame } from '../../scene/cursor/cursorMotion';
import type { CursorOverlayConfig } from '../../scene/cursor/cursorOverlayConfig';
import { createPictureCanvas } from './FrameCanvas';

/** Nearer to each other than this, more pictures aren't seen. */
const SAMPLE_DISTANCE_PX = 4;

/** Paints the cursor and its click effects, blurred by the cursor's own motion. */
export class CursorBrush {
  private readonly picture = new CursorPicture();
  private blurred: CanvasRenderingContext2D | null = null;

  paint(
    context: CanvasRenderingContext2D,
    frame: CursorFrame,
    config: CursorOverlayConfig,
    camera: CameraTransform,
  ): void {
    const { motionBlur } = frame;
    // A blur of 20 pixels gives 5 copies, one of 4 pixels gives 1 and is drawn plainly. So is a
    // click without a cursor, which findArea couldn't place.
    const count = Math.ceil((motionBlur?.magnitude ?? 0) / SAMPLE_DISTANCE_PX);
    if (!motionBlur || !frame.cursor || count < 2) {
      this.draw(context, frame, config, camera);
      return;
    }
    const samples = Math.min(count, motionBlur.kernelSize);
    const area = findArea(frame, camera, motionBlur.magnitude);
    const blurred = this.prepare(area.size);
    for (let sample = 0; sample < samples; sample++) {
      // Spreads the copies evenly about the true position: 5 samples give -0.4, -0.2, 0, 0.2 and
      // 0.4 of the velocity.
      const part = (sample + 0.5) / samples - 0.5;
      const x = camera.x - area.x + part * motionBlur.velocity.x;
      const y = camera.y - area.y + part * motionBlur.velocity.y;
      // Adding the copies, each at 1 / samples of the opacity, brings back the full opacity where
      // all of them overlap. Drawn over each other in the usual way, they would stay fainter.
      blurred.globalCompositeOperation = 'lighter';
      this.draw(blurred, frame, config, { scale: camera.scale, x, y }, 1 / samples);
    }
    context.drawImage(blurred.canvas, area.x, area.y);
  }

  private prepare(size: number): CanvasRenderingContext2D {
    // The canvas only grows. A larger one does no harm, since it is cleared whole and its unused
    // rest stays transparent.
    if (!this.blurred || this.blurred.canvas.width < size) {
      this.blurred = createPictureCanvas({ width: size, height: size });
    }
    this.blurred.clearRect(0, 0, this.blurred.canvas.width, this.blurred.canvas.height);
    return this.blurred;
  }

  private draw(
    context: CanvasRenderingContext2D,
    { click, cursor }: CursorFrame,
    config: CursorOverlayConfig,
    camera: CameraTransform,
    opacity = 1,
  ): void {
    context.save();
    context.setTransform(camera.scale, 0, 0, camera.scale, camera.x, camera.y);
    if (click) {
      const rings = new CanvasRings(context, opacity);
      drawClickRings(rings, click.x, click.y, click.rings, config.clickEffectColor);
    }
    if (cursor) {
      // The small allowance keeps a scale of 1.005 at fineness 1 instead of 2; 1.5 still gives 2.
      const fineness = Math.ceil(camera.scale - 0.01);
      const { x, y, width, height, scale } = this.picture.show(cursor, config, fineness);
      context.translate(cursor.x, cursor.y);
      context.rotate(cursor.rotation);
      context.scale(scale, scale);
      context.globalAlpha = config.dotAlpha * opacity;
      context.drawImage(this.picture.canvas, x, y, width, height);
    }
    context.restore();
  }
}

/** The square of the output in which the cursor and its blur lie. */
function findArea({ cursor, click }: CursorFrame, camera: CameraTransform, blur: number) {
  // The caller has checked that there is a cursor.
  const place = cursor!;
  const clickReach = click
    ? Math.hypot(click.x - place.x, click.y - place.y) +
      Math.max(...click.rings.map(({ radius, strokeWidth = 0 }) => radius + strokeWidth))
    : 0;
  // For a cursor 32 high at scale 2 with a blur of 20, this is (1.5 * 32 + 24) * 2 + 20 = 164, so
  // the square is 328 wide. A click without rings yields -Infinity above, and the cursor's own
  // reach wins.
  const reach = Math.max(1.5 * place.height + 24, clickReach) * camera.scale + blur;
  return {
    x: Math.floor(place.x * camera.scale + camera.x - reach),
    y: Math.floor(place.y * camera.scale + camera.y - reach),
    size: Math.ceil(2 * reach),
  };
}

/**
 * Lets drawClickRings draw on a 2D canvas, with each ring's alpha lowered to the share of one blur
 * sample.
 */
class CanvasRings implements RingGraphics {
  constructor(
    private readonly context: CanvasRenderingContext2D,
    private readonly opacity: number,
  ) {}

  /**
   * Must not wipe anything: the context may hold the frame painted so far.
   */
  clear(): void {}

  circle(x: number, y: number, radius: number): void {
    // Without a new path, fill and stroke would also paint the circles before this one.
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
