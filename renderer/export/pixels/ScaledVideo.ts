import type { Rect } from '../../scene/geometry';
import type { Size } from '../types';
import type { ColorPixels } from './ColorPixels';
import { DecodedPicture, findSize } from './DecodedPicture';
import { PictureRoom } from './PictureRoom';
import { type PicturePlace, PictureScaler } from './PictureScaler';
import type { PixelMemory, PlanarPicture } from './PixelMemory';
import { growRect, intersectRects, touchedGroups, touchedPixels } from './pixelRects';

/** Beyond its own size a picture's filters reach so far, in pixels of the larger one: colours are halved. */
const FILTER_REACH = 5;

/** A video at the size in which it is shown. Only what is seen and has changed is computed anew. */
export class ScaledVideo {
  private readonly decoded: DecodedPicture;
  private readonly scaler: PictureScaler;
  private readonly room: PictureRoom;
  private key = '';

  constructor(
    memory: PixelMemory,
    pixels: ColorPixels,
    isHalf: boolean,
    /** No area is larger. */
    largest: Size,
  ) {
    this.decoded = new DecodedPicture(memory, pixels);
    this.scaler = new PictureScaler(memory);
    this.room = new PictureRoom(memory, isHalf, largest);
  }

  /** To be called when the last picture has been written over. */
  forget(): void {
    this.key = '';
  }

  /** The picture is as large as the area, where the parts lie that differ from the last one. */
  async show(
    frame: VideoFrame,
    place: PicturePlace,
  ): Promise<{ picture: PlanarPicture; changed: readonly Rect[] }> {
    const { area } = place;
    const size = findSize(frame);
    const part = findSeenPart(size, place);
    const { picture: source, changed } = await this.decoded.read(frame, part);
    const partPlace = { ...place, picture: findPlace(part, size, place) };
    const scaled = this.room.take(area);
    const key = [scaled.y.address, size.width, size.height, JSON.stringify(partPlace)].join();
    const isNew = key !== this.key;
    this.key = key;
    const whole = { ...area, x: 0, y: 0 };
    const parts = isNew
      ? [whole]
      : changed
          .map((change) => intersectRects(whole, findScaledPart(change, part, partPlace)))
          .filter(({ width, height }) => width > 0 && height > 0);
    this.scaler.scale(source, scaled, partPlace, parts);
    return { picture: scaled, changed: parts };
  }
}

const mirror = (part: Rect, { width }: Size, { isMirrored }: PicturePlace): Rect =>
  isMirrored ? { ...part, x: width - part.x - part.width } : part;

/** All pixels of a frame that count for the area, in groups that can be halved. */
function findSeenPart(size: Size, place: PicturePlace): Rect {
  const { picture, area } = place;
  const [scaleX, scaleY] = [picture.width / size.width, picture.height / size.height];
  const part = {
    x: (area.x - picture.x) / scaleX,
    y: (area.y - picture.y) / scaleY,
    width: area.width / scaleX,
    height: area.height / scaleY,
  };
  const reach = FILTER_REACH * Math.max(1, 1 / scaleX, 1 / scaleY);
  const seen = growRect(mirror(part, size, place), reach);
  return intersectRects({ x: 0, y: 0, ...size }, touchedGroups(seen));
}

/** Where a part of a picture lies in the output. */
function findPlace(part: Rect, size: Size, place: PicturePlace): Rect {
  const { picture } = place;
  const [scaleX, scaleY] = [picture.width / size.width, picture.height / size.height];
  const { x, y, width, height } = mirror(part, size, place);
  return {
    x: picture.x + x * scaleX,
    y: picture.y + y * scaleY,
    width: width * scaleX,
    height: height * scaleY,
  };
}

/** All pixels of the area that a part of a picture counts for. */
function findScaledPart(part: Rect, size: Size, place: PicturePlace): Rect {
  const { picture, area } = place;
  const { x, y, ...scaled } = findPlace(part, size, place);
  const reach =
    FILTER_REACH * Math.max(1, picture.width / size.width, picture.height / size.height);
  return touchedPixels(growRect({ ...scaled, x: x - area.x, y: y - area.y }, reach));
}
