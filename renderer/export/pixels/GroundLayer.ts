import { transformRect } from '../../scene/annotations/annotationPlacement';
import type { CameraTransform } from '../../scene/camera/cameraTransform';
import type { Rect } from '../../scene/geometry';
import type { PlacedPicture } from '../picture/frameContent';
import type { Size } from '../types';
import type { ColorPixels } from './ColorPixels';
import type { PatchBrush } from './PatchBrush';
import type { PictureRoom } from './PictureRoom';
import { PictureScaler } from './PictureScaler';
import { cutPicture, type PixelMemory, type PlanarPicture } from './PixelMemory';
import { cutOut } from './pixelRects';

const BLACK = [16, 128, 128];
/** The background is read in parts: its pixels need much memory, and browsers improve routines between calls. */
const BAND_ROWS = 64;

/** What lies under the video: the background and the shadow, which moves with the camera. */
export class GroundLayer {
  private readonly scaler: PictureScaler;
  /** A single row, which counts for all. */
  private readonly black: PlanarPicture;
  private key: readonly unknown[] = [];
  /** As large as the frame. */
  readonly picture: PlanarPicture;
  private readonly background: PlanarPicture;
  private read: Pick<PlacedPicture, 'image' | 'version'> | null = null;

  constructor(
    private readonly memory: PixelMemory,
    private readonly pixels: ColorPixels,
    private readonly brush: PatchBrush,
    /** For what is needed only while this layer is drawn. */
    private readonly spareRoom: PictureRoom,
    { width, height, isVideo }: Size & { isVideo: boolean },
  ) {
    this.scaler = new PictureScaler(memory);
    this.picture = memory.allocatePicture({ width, height }, isVideo);
    this.background = memory.allocatePicture({ width, height }, isVideo);
    const row = memory.allocatePicture({ width, height: 2 }, isVideo);
    const planes = [row.y, row.u, row.v].map((plane, index) => {
      memory.view(plane.address, plane.stride).fill(BLACK[index]!);
      return { ...plane, stride: 0 };
    });
    this.black = { ...row, y: planes[0]!, u: planes[1]!, v: planes[2]! };
  }

  /** `hidden` is covered by the video. True when the rest has changed. */
  async draw(
    background: PlacedPicture,
    shadow: PlacedPicture | null,
    camera: CameraTransform,
    hidden: Rect,
  ): Promise<boolean> {
    const place = shadow && transformRect(shadow, camera);
    const parts = [background, hidden, place ?? {}].flatMap((part) => Object.values(part));
    const key = [...parts, shadow?.image];
    if (key.length === this.key.length && key.every((part, index) => part === this.key[index])) {
      return false;
    }
    this.key = key;
    const { width, height } = this.picture.y;
    const frame = { x: 0, y: 0, width, height };
    await this.readBackground(background);
    for (const part of cutOut(frame, hidden)) {
      const ground = cutPicture(this.picture, part);
      this.memory.copy(cutPicture(this.background, part), ground);
      if (shadow && place) this.darken(ground, shadow.image, place, part);
    }
    return true;
  }

  /** Its image is as large as the frame. A canvas would need ten times as long to give out its pixels. */
  private async readBackground({ image, version }: PlacedPicture): Promise<void> {
    if (this.read?.image === image && this.read.version === version) return;
    this.read = { image, version };
    const { width, height } = this.background.y;
    const frame = new VideoFrame(image, { timestamp: 0, alpha: 'discard' });
    try {
      for (let y = 0; y < height; y += BAND_ROWS) {
        const band = { x: 0, y, width, height: Math.min(BAND_ROWS, height - y) };
        await frame.copyTo(this.pixels.take(band), { rect: band, format: 'RGBX' });
        this.pixels.toPicture(cutPicture(this.background, band));
      }
    } finally {
      frame.close();
    }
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
    const { y: mask } = this.spareRoom.take(area);
    this.scaler.scalePlanes([[shadow.mask, mask]], { picture: place, area }, whole);
    const { y, u, v } = this.black;
    this.memory.blend({ y, u, v, mask, isHalf: ground.isHalf }, ground);
  }
}
