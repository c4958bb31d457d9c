import type { Rect, RoundedRect } from '../../scene/geometry';
import { MemoryRoom } from './MemoryRoom';
import {
  cutPicture,
  cutPlane,
  type PixelMemory,
  type PlanarPicture,
  type Plane,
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
  private edges: Rect[] = [];
  private key = '';
  /** As large as the frame. */
  private readonly mask: Plane;
  private readonly rows: MemoryRoom;

  constructor(
    private readonly memory: PixelMemory,
    private readonly frame: Rect,
  ) {
    this.mask = memory.allocatePlane(frame);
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
    this.edges = cutOut(this.area, this.inner);
    this.drawEdges(shape);
    return true;
  }

  private drawEdges(shape: RoundedRect): void {
    const { memory, area, edges, mask } = this;
    const rowBytes = Float32Array.BYTES_PER_ELEMENT * ROW_LENGTH;
    const rows = this.rows.take(rowBytes * area.height);
    const { buffer } = memory.routines.memory;
    writeShapeRows(new Float32Array(buffer, rows, ROW_LENGTH * area.height), shape, area.y);
    for (const edge of edges) {
      const first = rows + rowBytes * (edge.y - area.y);
      const { address, stride, width, height } = cutPlane(mask, edge);
      memory.routines.coverRows(first, edge.x, address, stride, width, height);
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
    for (const edge of this.edges) {
      const open = intersectRects(edge, part);
      if (!open.width || !open.height) continue;
      const mask = cutPlane(this.mask, open);
      this.memory.blend({ ...cutSource(open), mask }, cutPicture(frame, open));
    }
  }
}
