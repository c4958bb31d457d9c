/*
 * Lays pictures over a frame by way of two kept sprites for each name: the image in its own size,
 * and the same image moved, scaled and faded as the frame needs it. The second is drawn from the
 * first, so the first is brought up to date before it. A picture that stands still only has to be
 * laid again.
 */
import { transformRect } from '../../scene/annotations/annotationPlacement';
import { identityCamera } from '../../scene/camera/cameraTransform';
import type { PlacedPicture } from '../picture/frameContent';
import type { PaintedFrame } from './PaintedFrame';
import type { PixelMemory } from './PixelMemory';
import { intersectRects, touchedPixels } from './pixelRects';
import type { SpriteBrush } from './SpriteBrush';
import { type Sprite, SpriteRoom } from './SpriteRoom';

/** A sprite that stays until it has another key. */
class KeptSprite {
  private readonly room: SpriteRoom;
  private sprite: Sprite | null = null;
  private key: readonly unknown[] = [];

  constructor(memory: PixelMemory) {
    this.room = new SpriteRoom(memory);
  }

  get(key: readonly unknown[], make: (room: SpriteRoom) => Sprite): Sprite {
    // Only the parts of the new key are compared, so the keys of one sprite must keep their
    // length: a shorter one could pass for the old.
    if (!this.sprite || key.some((part, index) => part !== this.key[index])) {
      this.sprite = make(this.room);
      this.key = key;
    }
    return this.sprite;
  }
}

/** Paints pictures that are drawn once, and then only move or fade. */
export class PictureBrush {
  private readonly kept = new Map<string, { image: KeptSprite; placed: KeptSprite }>();

  constructor(
    private readonly memory: PixelMemory,
    private readonly brush: SpriteBrush,
  ) {}

  /** A picture replaces the one that was painted before under the same name. */
  paint(frame: PaintedFrame, name: string, picture: PlacedPicture, camera = identityCamera): void {
    const { image, version, opacity = 1 } = picture;
    const { x, y, width, height } = transformRect(picture, camera);
    const whole = { x: 0, y: 0, width: frame.picture.y.width, height: frame.picture.y.height };
    const area = intersectRects(whole, touchedPixels({ x, y, width, height }));
    if (area.width === 0 || area.height === 0) return;
    const kept = this.kept.get(name) ?? {
      image: new KeptSprite(this.memory),
      placed: new KeptSprite(this.memory),
    };
    this.kept.set(name, kept);
    const sprite = kept.image.get([image, version], (room) =>
      this.brush.read(room, image, (context) => context.drawImage(image, 0, 0)),
    );
    const key = [image, version, opacity, x, y, width, height];
    const placed = kept.placed.get(key, (room) => {
      const target = room.take(area);
      // Leads from image to frame: with 200 columns shown 100 wide at x 30, column 50 lands at 0.5
      // * 50 + 30 = 55.
      const matrix = new DOMMatrix([width / image.width, 0, 0, height / image.height, x, y]);
      this.brush.draw(sprite, matrix, target, area);
      if (opacity < 1) this.brush.mix(target, target, [{ x: 0, y: 0, part: opacity }]);
      return target;
    });
    // Covering saves what lies there, so it must come before the sprite is laid; uncover() then
    // brings it back.
    this.brush.lay(placed, frame.cover(area));
  }
}
