import type { Rect } from '../../scene/geometry';
import { MemoryRoom } from './MemoryRoom';
import { PictureRoom } from './PictureRoom';
import { type PixelMemory, type PlanarPicture, type Plane, pairPlanes } from './PixelMemory';
import {
  countFilters,
  countTaps,
  FILTER_LENGTH,
  SMALLEST_SCALE,
  writeScaleFilters,
} from './scaleFilters';

/** What the weights of a filter add up to, for the two passes. */
const COLUMN_UNIT = 16_384;
const ROW_UNIT = 32_768;
/** The routine remembers eight rows, each with two bytes a pixel and its number, and more of columns. */
const COLUMN_BYTES = 8 * 2 + 24;
const NUMBER_BYTES = 8 * 4;
/** Columns begin at multiples of it. */
const GROUP = 32;
const FILTER_BYTES = 2 * FILTER_LENGTH;

/** Where a picture lies, and which part of the output is wanted of it. */
export interface PicturePlace {
  /** Of the whole picture. */
  picture: Rect;
  /** Whole pixels, even ones with halved colours. */
  area: Rect;
  isMirrored?: boolean;
}

/** Where the filters for the columns and the rows of a plane lie. */
interface PlaneFilters {
  columns: number;
  rows: number;
  taps: number;
}

/** Brings pictures to another size. The filters stay as long as the place does. */
export class PictureScaler {
  private readonly halved: PictureRoom[] = [];
  private readonly filterRoom: MemoryRoom;
  private readonly scratch: MemoryRoom;
  private filters: { key: string; ofPlanes: PlaneFilters[] } = { key: '', ofPlanes: [] };

  constructor(private readonly memory: PixelMemory) {
    this.filterRoom = new MemoryRoom(memory);
    this.scratch = new MemoryRoom(memory);
  }

  /** `to` is as large as the area; what lies around these parts of it may be written too. */
  scale(from: PlanarPicture, to: PlanarPicture, place: PicturePlace, parts: readonly Rect[]): void {
    this.scalePlanes(pairPlanes(this.shrink(from, place.picture), to), place, parts);
  }

  /** The first plane has the full size. */
  scalePlanes(
    planes: readonly [Plane, Plane][],
    place: PicturePlace,
    parts: readonly Rect[],
  ): void {
    const to = planes[0]![1];
    const filters = this.prepareFilters(planes, place);
    const scratch = this.scratch.take(COLUMN_BYTES * countFilters(to.width) + NUMBER_BYTES);
    for (const [index, [a, b]] of planes.entries()) {
      const { columns, rows, taps } = filters[index]!;
      const [shareX, shareY] = [b.width / to.width, b.height / to.height];
      for (const { x, y, width, height } of parts) {
        // Whole groups, also of halved colours.
        const start = shareX * GROUP * Math.floor(x / GROUP);
        const end = Math.min(b.width, Math.ceil(shareX * (x + width)));
        this.memory.routines.scalePlane(
          ...[a.address, a.stride, b.address + start, b.stride],
          columns + start * FILTER_BYTES,
          end - start,
          rows,
          Math.floor(shareY * y),
          Math.ceil(shareY * (y + height)),
          scratch,
          taps,
        );
      }
    }
  }

  /** Halves the picture until the filters reach far enough. */
  private shrink(picture: PlanarPicture, place: Rect, step = 0): PlanarPicture {
    const { width, height } = picture.y;
    const isLarge = Math.max(place.width / width, place.height / height) < SMALLEST_SCALE;
    if (!isLarge || Math.min(width, height) < 16) return picture;
    this.halved[step] ??= new PictureRoom(this.memory, true);
    // Even, so that the colours can be halved too.
    const size = { width: 2 * (width >> 2), height: 2 * (height >> 2) };
    const half = this.halved[step].take(size);
    for (const [a, b] of pairPlanes(picture, half)) {
      const way = [a.address, a.stride, b.address, b.stride] as const;
      this.memory.routines.halvePlane(...way, b.width, b.height);
    }
    return this.shrink(half, place, step + 1);
  }

  private prepareFilters(planes: readonly [Plane, Plane][], place: PicturePlace): PlaneFilters[] {
    const { picture, area, isMirrored } = place;
    const sizes = planes.flatMap(([a, b]) => [a.width, a.height, b.width, b.height]);
    const key = [...Object.values(picture), ...Object.values(area), isMirrored, sizes].join();
    if (key === this.filters.key) return this.filters.ofPlanes;
    const lengths = planes.map(([, b]) => [countFilters(b.width), countFilters(b.height)] as const);
    const count = lengths.reduce((sum, [columns, rows]) => sum + columns + rows, 0);
    let end = this.filterRoom.take(count * FILTER_BYTES);
    const [, full] = planes[0]!;
    const ofPlanes = planes.map(([from, to], index) => {
      const [columnCount, rowCount] = lengths[index]!;
      const columns = end;
      const rows = columns + columnCount * FILTER_BYTES;
      end = rows + rowCount * FILTER_BYTES;
      const [partX, partY] = [to.width / full.width, to.height / full.height];
      const scale = (picture.width * partX) / from.width;
      writeScaleFilters(
        this.viewFilters(columns, columnCount),
        {
          scale,
          offset: picture.x * partX,
          oldLength: from.width,
          start: area.x * partX,
          length: to.width,
          isMirrored,
        },
        COLUMN_UNIT,
      );
      writeScaleFilters(
        this.viewFilters(rows, rowCount),
        {
          scale: (picture.height * partY) / from.height,
          offset: picture.y * partY,
          oldLength: from.height,
          start: area.y * partY,
          length: to.height,
        },
        ROW_UNIT,
      );
      return { columns, rows, taps: countTaps(scale) };
    });
    this.filters = { key, ofPlanes };
    return ofPlanes;
  }

  private viewFilters(address: number, count: number): Int16Array {
    return new Int16Array(this.memory.routines.memory.buffer, address, count * FILTER_LENGTH);
  }
}
