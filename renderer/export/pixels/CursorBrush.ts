/*
 * Paints the cursor and its click rings straight into the pixel planes of a frame. Both are first
 * drawn sharp into one sprite, that sprite is averaged with shifted copies of itself along the
 * cursor's motion, and the result is laid over the frame. Only the pixels that the cursor, the
 * rings and their blur can reach are worked on. The cursor's own picture is kept between frames
 * and read again only when its key changes.
 */
import type { CameraTransform } from '../../scene/camera/cameraTransform';
import type { CursorPicture } from '../../scene/cursor/CursorPicture';
import { drawClickRings, type RingGraphics } from '../../scene/cursor/clickEffect';
import type { CursorFrame } from '../../scene/cursor/cursorMotion';
import type { CursorOverlayConfig } from '../../scene/cursor/cursorOverlayConfig';
import type { DrawingContext } from '../../scene/frame/canvas';
import type { Point, Rect } from '../../scene/geometry';
import type { MotionBlurVector } from '../../scene/motion/motionBlurVector';
import type { PaintedFrame } from './PaintedFrame';
import type { PatchBrush } from './PatchBrush';
import type { PixelMemory } from './PixelMemory';
import { boundPoints, growRect, intersectRects, touchedPixels } from './pixelRects';
import type { SpriteBrush, SpriteCopy } from './SpriteBrush';
import { cutSprite, type Sprite, SpriteRoom } from './SpriteRoom';

type MotionBlur = Pick<MotionBlurVector, 'magnitude' | 'velocity' | 'kernelSize'>;

/**
 * Leads `listCopies` to a single copy: the length is raised to 1, the step is 1, and the copy at
 * 0, 0 has the whole weight.
 */
const UNBLURRED: MotionBlur = { magnitude: 0, velocity: { x: 0, y: 0 }, kernelSize: 1 };

/**
 * Paints the cursor and its click effects, blurred by the cursor's own motion. A canvas would take longer
 * for it than all the rest of a frame does.
 */
export class CursorBrush {
  /**
   * Apart from the other two rooms, because the sprite in it outlives a call of `paint`, while
   * those are taken anew in each.
   */
  private readonly pictureRoom: SpriteRoom;
  private picture: { sprite: Sprite; key: string } | null = null;
  /** Everything in its place, before and after it is blurred. */
  private readonly sharpRoom: SpriteRoom;
  private readonly blurredRoom: SpriteRoom;

  constructor(
    memory: PixelMemory,
    private readonly patches: PatchBrush,
    private readonly brush: SpriteBrush,
    private readonly pictures: CursorPicture<OffscreenCanvas>,
  ) {
    this.pictureRoom = new SpriteRoom(memory);
    this.sharpRoom = new SpriteRoom(memory);
    this.blurredRoom = new SpriteRoom(memory);
  }

  paint(
    frame: PaintedFrame,
    { cursor, click, motionBlur }: CursorFrame,
    config: CursorOverlayConfig,
    { scale, x, y }: CameraTransform,
  ): void {
    const blur = motionBlur ?? UNBLURRED;
    const camera = new DOMMatrix([scale, 0, 0, scale, x, y]);
    const placed = cursor && this.placePicture(cursor, config, camera);
    // Corners of both, already in pixels of the frame. The cursor's go through its full matrix,
    // the click's only through the camera.
    const reach = boundPoints([
      ...(placed ? moveCorners({ x: 0, y: 0, ...placed.sprite }, placed.matrix) : []),
      ...(click ? moveCorners(findReach(click), camera) : []),
    ]);
    const { width, height } = frame.picture.y;
    // Copies lie up to half of the way to either side; the extra pixel leaves room for rounding.
    const farthest = blur.magnitude / 2 + 1;
    const area = intersectRects(
      { x: 0, y: 0, width, height },
      touchedPixels(growRect(reach, farthest)),
    );
    // Nothing of it lies within the frame, so the frame isn't touched.
    if (area.width === 0 || area.height === 0) return;

    // Grown a second time, and not cut at the frame's edge: a pixel at the border of `area` also
    // takes in what lies beyond it. With a magnitude of 20, `farthest` is 11, and a cursor from
    // 100 to 140 gives an area from 89 to 151 and a sharp area from 78 to 162.
    const sharpArea = touchedPixels(growRect(area, farthest));
    const sharp = this.sharpRoom.take(sharpArea);
    if (click) {
      this.patches.paintSprite(sharp, sharpArea, (context) => {
        context.translate(x, y);
        context.scale(scale, scale);
        const rings = new CanvasRings(context);
        drawClickRings(rings, click.x, click.y, click.rings, config.clickEffectColor);
      });
    }
    // Drawn after the rings, so the cursor lies over them.
    if (placed) this.brush.draw(placed.sprite, placed.matrix, sharp, sharpArea);
    const blurred = this.blurredRoom.take(area);
    // The same area, counted from the corner of the sharp sprite instead of the frame's.
    const inside = { ...area, x: area.x - sharpArea.x, y: area.y - sharpArea.y };
    this.brush.mix(cutSprite(sharp, inside), blurred, listCopies(blur));
    this.brush.lay(blurred, frame.cover(area));
  }

  /** The cursor's picture, and where its pixels lie in the frame. */
  private placePicture(
    cursor: NonNullable<CursorFrame['cursor']>,
    config: CursorOverlayConfig,
    camera: DOMMatrix,
  ): { sprite: Sprite; matrix: DOMMatrix } {
    // Whole steps, so that a slowly zooming camera doesn't ask for a new picture in each frame:
    // scales of 1.2 and 1.9 both give 2. The 0.01 keeps a scale such as 1.005 at 1.
    const fineness = Math.ceil(camera.a - 0.01);
    const { x, y, width, height, scale } = this.pictures.show(cursor, config, fineness);
    const { canvas } = this.pictures;
    const key = [cursor.type, fineness, height].join();
    if (key !== this.picture?.key) {
      const sprite = this.brush.read(this.pictureRoom, canvas, (context) => {
        context.globalAlpha = config.dotAlpha;
        context.drawImage(canvas, 0, 0);
      });
      this.picture = { sprite, key };
    }
    // The last step applies first: canvas pixels are brought to the picture's size, moved by its
    // offset, scaled, turned about the cursor's point, put in place and then seen through the
    // camera. `rotate` takes degrees, the cursor's rotation is in radians.
    const matrix = camera
      .translate(cursor.x, cursor.y)
      .rotate((180 / Math.PI) * cursor.rotation)
      .scale(scale)
      .translate(x, y)
      .scale(width / canvas.width, height / canvas.height);
    return { sprite: this.picture.sprite, matrix };
  }
}

/**
 * Copies along the way that the cursor takes, and how much of each is seen: one for every pixel, until
 * there would be too many.
 */
function listCopies({ velocity, kernelSize }: MotionBlur): SpriteCopy[] {
  const length = Math.max(1, Math.abs(velocity.x), Math.abs(velocity.y));
  const step = Math.max(1, length / kernelSize);
  // Copies on each side of the middle one. The 0.01 keeps a rounding error from adding a pair that
  // would weigh almost nothing.
  const most = Math.ceil((length / step - 1) / 2 - 0.01);
  return Array.from({ length: 2 * most + 1 }, (_, index) => {
    // The parts add up to 1. For a velocity of 10, 0 and a kernel size of 5, the step is 2 and
    // five copies at -4, -2, 0, 2 and 4 weigh 0.2 each. With a kernel size of 20 the step is 1:
    // nine copies weigh 0.1, and the two at -5 and 5 only 0.05.
    const place = step * (index - most);
    // The last ones lie over the end of the way.
    const seen = Math.min(step, length / 2 - Math.abs(place) + step / 2);
    return {
      x: Math.round((place * velocity.x) / length),
      y: Math.round((place * velocity.y) / length),
      part: seen / length,
    };
  });
}

/**
 * All four corners are needed, since a turned picture can reach farthest with any of them.
 */
function moveCorners({ x, y, width, height }: Rect, matrix: DOMMatrix): Point[] {
  const [right, bottom] = [x + width, y + height];
  const corners = [
    { x, y },
    { x: right, y },
    { x, y: bottom },
    { x: right, y: bottom },
  ];
  return corners.map((corner) => matrix.transformPoint(corner));
}

function findReach({ x, y, rings }: NonNullable<CursorFrame['click']>): Rect {
  // The full stroke width is added, though a stroke lies only half outside its circle, so the
  // reach is rather too large than too small.
  const radius = Math.max(...rings.map((ring) => ring.radius + (ring.strokeWidth ?? 0)));
  return { x: x - radius, y: y - radius, width: 2 * radius, height: 2 * radius };
}

/**
 * Lets `drawClickRings` draw on a canvas context. `circle` only begins a path; the `fill` or
 * `stroke` that follows paints it, and both may use the same circle.
 */
class CanvasRings implements RingGraphics {
  constructor(private readonly context: DrawingContext) {}

  clear(): void {}

  circle(x: number, y: number, radius: number): void {
    this.context.beginPath();
    this.context.arc(x, y, radius, 0, 2 * Math.PI);
  }

  fill({ color, alpha }: { color: string; alpha: number }): void {
    this.context.globalAlpha = alpha;
    this.context.fillStyle = color;
    this.context.fill();
  }

  stroke({ color, alpha, width }: { color: string; alpha: number; width: number }): void {
    this.context.globalAlpha = alpha;
    this.context.strokeStyle = color;
    this.context.lineWidth = width;
    this.context.stroke();
  }
}
