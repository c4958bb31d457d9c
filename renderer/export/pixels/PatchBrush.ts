import type { Rect } from '../../scene/geometry';
import type { ColorPixels } from './ColorPixels';
import { PictureRoom } from './PictureRoom';
import { cutPicture, type PixelMemory, type PlanarPicture } from './PixelMemory';
import { cutSprite, type Sprite } from './SpriteRoom';

export type Draw = (context: OffscreenCanvasRenderingContext2D) => void;

/** As long as a patch has the same key, it isn't drawn anew. */
interface PatchName {
  name: string;
  key: readonly unknown[];
}

/** Large pictures are drawn in parts, because a canvas and its pixels need much memory. */
const BAND_ROWS = 256;

/** Canvases come in few sizes, so that few are needed. */
const roundUp = (length: number) => 256 * Math.ceil(length / 256);

/**
 * Draws on a canvas what is small or seldom changes, and turns it into planes. Areas have whole pixels,
 * even ones with halved colours.
 */
export class PatchBrush {
  private readonly canvases = new Map<string, OffscreenCanvasRenderingContext2D>();
  private readonly patches = new Map<string, { room: PictureRoom; key: readonly unknown[] }>();

  constructor(
    private readonly memory: PixelMemory,
    private readonly pixels: ColorPixels,
    private readonly isHalf: boolean,
  ) {}

  /** The picture stays until another one is asked for by the same name. */
  show({ name, key }: PatchName, area: Rect, draw: Draw): PlanarPicture {
    const patch = this.patches.get(name) ?? {
      room: new PictureRoom(this.memory, this.isHalf),
      key: [],
    };
    this.patches.set(name, patch);
    const picture = patch.room.take(area);
    const fullKey = [picture.y.address, ...Object.values(area), ...key];
    if (fullKey.some((part, index) => part !== patch.key[index])) {
      patch.key = fullKey;
      this.drawInBands(area, draw, (band) => this.pixels.toPicture(cutPicture(picture, band)));
    }
    return picture;
  }

  /** Begins at the sprite's first pixel. */
  paintSprite(sprite: Sprite, area: Rect, draw: Draw): void {
    this.drawInBands(area, draw, (band) => this.pixels.toSprite(cutSprite(sprite, band)));
  }

  /** `store` gets each band's place in the area. */
  private drawInBands(area: Rect, draw: Draw, store: (band: Rect) => void): void {
    for (let y = 0; y < area.height; y += BAND_ROWS) {
      const height = Math.min(BAND_ROWS, area.height - y);
      this.draw({ ...area, y: area.y + y, height }, draw);
      store({ x: 0, y, width: area.width, height });
    }
  }

  private draw(area: Rect, draw: Draw): void {
    const { x, y, width, height } = area;
    const context = this.takeCanvas(width, height);
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.clearRect(0, 0, width, height);
    context.translate(-x, -y);
    context.save();
    draw(context);
    context.restore();
    this.pixels.take(area).set(context.getImageData(0, 0, width, height).data);
  }

  /** Reading a small part of a large canvas takes twice as long as reading a small canvas. */
  private takeCanvas(width: number, height: number): OffscreenCanvasRenderingContext2D {
    const [roomyWidth, roomyHeight] = [roundUp(width), roundUp(height)];
    const size = `${roomyWidth} × ${roomyHeight}`;
    const context =
      this.canvases.get(size) ??
      new OffscreenCanvas(roomyWidth, roomyHeight).getContext('2d', { willReadFrequently: true })!;
    this.canvases.set(size, context);
    return context;
  }
}
