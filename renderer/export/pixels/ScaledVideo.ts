import type { Rect } from '../../scene/geometry';
import type { ColorPixels } from './ColorPixels';
import { DecodedPicture, type Rows } from './DecodedPicture';
import { PictureRoom } from './PictureRoom';
import { type PicturePlace, PictureScaler } from './PictureScaler';
import type { PixelMemory, PlanarPicture } from './PixelMemory';

/** Beyond its own size a picture's filters reach so far, in pixels of the larger one. */
const FILTER_REACH = 3;

/** A video at the size in which it is shown. Only what has changed is computed anew. */
export class ScaledVideo {
  private readonly decoded: DecodedPicture;
  private readonly scaler: PictureScaler;
  private readonly room: PictureRoom;
  private key = '';

  constructor(memory: PixelMemory, pixels: ColorPixels, isHalf: boolean) {
    this.decoded = new DecodedPicture(memory, pixels);
    this.scaler = new PictureScaler(memory);
    this.room = new PictureRoom(memory, isHalf);
  }

  /** The picture is as large as the area, as are the rows that differ from the last one. */
  async show(
    frame: VideoFrame,
    place: PicturePlace,
  ): Promise<{ picture: PlanarPicture; changed: readonly Rows[] }> {
    const { picture: source, changed } = await this.decoded.read(frame);
    const { area, picture } = place;
    const scaled = this.room.take(area);
    const key = [scaled.y.address, source.y.width, source.y.height, JSON.stringify(place)].join();
    const isNew = key !== this.key;
    this.key = key;
    const rows = isNew
      ? [{ start: 0, end: area.height }]
      : changed.flatMap((span) => findScaledRows(span, picture, source.y.height, area));
    this.scaler.scale(source, scaled, place, rows);
    return { picture: scaled, changed: rows };
  }
}

/** Even ones, so that they hold for halved colours too. */
function findScaledRows(
  { start, end }: Rows,
  picture: Rect,
  sourceHeight: number,
  area: Rect,
): Rows[] {
  const scale = picture.height / sourceHeight;
  const reach = FILTER_REACH * Math.max(1, scale);
  const first = 2 * Math.floor((picture.y + start * scale - reach - area.y) / 2);
  const last = 2 * Math.ceil((picture.y + end * scale + reach - area.y) / 2);
  const rows = { start: Math.max(0, first), end: Math.min(area.height, last) };
  return rows.end > rows.start ? [rows] : [];
}
