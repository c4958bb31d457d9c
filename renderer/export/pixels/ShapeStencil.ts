import type { Rect, RoundedRect } from '../../scene/geometry';
import { MemoryRoom } from './MemoryRoom';
import {
  cutPicture,
  cutPlane,
  type PixelMemory,
  type PlanarPicture,
  type Plane,
  roundUp,
} from './PixelMemory';
import { coveredPixels, cutOut, intersectRects, touchedPixels } from './pixelRects';
import { ROW_LENGTH, writeShapeRows } from './shapeRows';

/** Rounded corners leave less than this part of their radius open. */
const OPEN_SHARE = 0.15;

/** Lays pictures into a rounded shape. Only its edges take more than copying. */
export class ShapeStencil {
  /** All that the shape touches of the frame. */
  area: Rect = { x: 0, y: 0, width: 0, height: 0 };
  /** What it covers for sure. */
  inner = this.area;
  /** With how much the shape covers of each pixel. */
  private edges: { place: Rect; mask: Plane }[] = [];
  private key = '';
  private readonly masks: MemoryRoom;
  private readonly rows: MemoryRoom;

  constructor(
    private readonly memory: PixelMemory,
    private readonly frame: Rect,
  ) {
    this.masks = new MemoryRoom(memory);
    this.rows = new MemoryRoom(memory);
  }

  /** True when the shape is another one than before. */
  cut(shape: RoundedRect): boolean {
    const key = JSON.stringify(shape);
    if (key === this.key) return false;
    this.key = key;
    const { frame } = this;
    this.area = intersectRects(frame, touchedPixels(shape));
    this.inner = intersectRects(frame, coveredPixels(shape, OPEN_SHARE * shape.radius + 1));
    this.edges = this.placeMasks(cutOut(this.area, this.inner));
    this.drawEdges(shape);
    return true;
  }

  private placeMasks(places: Rect[]): { place: Rect; mask: Plane }[] {
    const strides = places.map(({ width }) => roundUp(width));
    const lengths = places.map(({ height }, index) => strides[index]! * height);
    let end = this.masks.take(lengths.reduce((sum, length) => sum + length, 0));
    return places.map((place, index) => {
      const address = end;
      end += lengths[index]!;
      const { width, height } = place;
      return { place, mask: { address, stride: strides[index]!, width, height } };
    });
  }

  private drawEdges(shape: RoundedRect): void {
    const { memory, area, edges } = this;
    const rowBytes = Float32Array.BYTES_PER_ELEMENT * ROW_LENGTH;
    const rows = this.rows.take(rowBytes * area.height);
    const { buffer } = memory.routines.memory;
    writeShapeRows(new Float32Array(buffer, rows, ROW_LENGTH * area.height), shape, area.y);
    for (const { place, mask } of edges) {
      const first = rows + rowBytes * (place.y - area.y);
      const { address, stride, width, height } = mask;
      memory.routines.coverRows(first, place.x, address, stride, width, height);
    }
  }

  /** Lays a picture over a frame, into the shape and this part. The picture begins at `origin`. */
  lay(picture: PlanarPicture, origin: Rect, frame: PlanarPicture, part: Rect): void {
    const cutSource = (seen: Rect) =>
      cutPicture(picture, { ...seen, x: seen.x - origin.x, y: seen.y - origin.y });
    const inner = intersectRects(this.inner, part);
    if (inner.width && inner.height) {
      this.memory.copy(cutSource(inner), cutPicture(frame, inner));
    }
    for (const { place, mask } of this.edges) {
      const open = intersectRects(place, part);
      if (!open.width || !open.height) continue;
      const inside = { ...open, x: open.x - place.x, y: open.y - place.y };
      const covered = { ...cutSource(open), mask: cutPlane(mask, inside) };
      this.memory.blend(covered, cutPicture(frame, open));
    }
  }
}
