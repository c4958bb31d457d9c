import { transformRect } from '../../scene/annotations/annotationPlacement';
import type { CameraTransform } from '../../scene/camera/cameraTransform';
import type { Rect } from '../../scene/geometry';
import type { PlacedPicture } from '../picture/frameContent';
import type { PatchBrush } from './PatchBrush';
import { PictureScaler } from './PictureScaler';
import { cutPicture, type PixelMemory, type PlanarPicture } from './PixelMemory';
import { cutOut } from './pixelRects';

const BLACK = [16, 128, 128];

/** What lies under the video: the background and the shadow, which moves with the camera. */
export class GroundLayer {
  private readonly scaler: PictureScaler;
  /** A single row, which counts for all. */
  private readonly black: PlanarPicture;
  private key: readonly unknown[] = [];

  constructor(
    private readonly memory: PixelMemory,
    private readonly brush: PatchBrush,
    /** As large as the frame. */
    readonly picture: PlanarPicture,
  ) {
    this.scaler = new PictureScaler(memory);
    const { y, isHalf } = picture;
    const row = memory.allocatePicture({ width: y.width, height: 2 }, isHalf);
    const planes = [row.y, row.u, row.v].map((plane, index) => {
      memory.view(plane.address, plane.stride).fill(BLACK[index]!);
      return { ...plane, stride: 0 };
    });
    this.black = { ...row, y: planes[0]!, u: planes[1]!, v: planes[2]! };
  }

  /** `hidden` is covered by the video. True when the rest has changed. */
  draw(
    background: PlacedPicture,
    shadow: PlacedPicture | null,
    camera: CameraTransform,
    hidden: Rect,
  ): boolean {
    const place = shadow && transformRect(shadow, camera);
    const parts = [background, hidden, place ?? {}].flatMap((part) => Object.values(part));
    const key = [...parts, shadow?.image];
    if (key.length === this.key.length && key.every((part, index) => part === this.key[index])) {
      return false;
    }
    this.key = key;
    const { width, height } = this.picture.y;
    const frame = { x: 0, y: 0, width, height };
    const { image, version } = background;
    const picture = this.brush.show(
      { name: 'background', key: [image, version] },
      frame,
      (context) => context.drawImage(image, 0, 0, width, height),
    );
    for (const part of cutOut(frame, hidden)) {
      const ground = cutPicture(this.picture, part);
      this.memory.copy(cutPicture(picture, part), ground);
      if (shadow && place) this.darken(ground, shadow.image, place, part);
    }
    return true;
  }

  /** Shadows are black and soft, so a small mask is enough of them. */
  private darken(
    ground: PlanarPicture,
    image: PlacedPicture['image'],
    place: Rect,
    area: Rect,
  ): void {
    const { width, height } = image;
    const small = { x: 0, y: 0, width, height };
    const shadow = this.brush.show({ name: 'shadow', key: [image] }, small, (context) =>
      context.drawImage(image, 0, 0),
    );
    const whole = [{ ...area, x: 0, y: 0 }];
    this.scaler.scalePlanes([[shadow.mask, ground.mask]], { picture: place, area }, whole);
    const { y, u, v } = this.black;
    this.memory.blend({ y, u, v, mask: ground.mask, isHalf: ground.isHalf }, ground);
  }
}
