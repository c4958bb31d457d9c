import { traceSquircleCanvasPath } from '../../scene/frame/squircle';
import type { Rect, RoundedRect } from '../../scene/geometry';
import type { PatchBrush } from './PatchBrush';
import {
  cutPicture,
  cutPlane,
  type PixelMemory,
  type PlanarPicture,
  type Plane,
} from './PixelMemory';
import { coveredPixels, cutOut, intersectRects, touchedPixels } from './pixelRects';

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

  constructor(
    private readonly memory: PixelMemory,
    private readonly brush: PatchBrush,
    private readonly frame: Rect,
  ) {
    this.mask = memory.allocatePlane(frame);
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
    for (const edge of this.edges) {
      this.brush.paintMask(cutPlane(this.mask, edge), edge, (context) => {
        traceSquircleCanvasPath(context, shape);
        context.fill();
      });
    }
    return true;
  }

  /** Lays a picture over a frame, into the shape and these rows. The picture begins at `origin`. */
  lay(picture: PlanarPicture, origin: Rect, frame: PlanarPicture, rows: Rect): void {
    const cutSource = (part: Rect) =>
      cutPicture(picture, { ...part, x: part.x - origin.x, y: part.y - origin.y });
    const inner = intersectRects(this.inner, rows);
    if (inner.width && inner.height) {
      this.memory.copy(cutSource(inner), cutPicture(frame, inner));
    }
    for (const edge of this.edges) {
      const part = intersectRects(edge, rows);
      if (!part.width || !part.height) continue;
      const mask = cutPlane(this.mask, part);
      this.memory.blend({ ...cutSource(part), mask }, cutPicture(frame, part));
    }
  }
}
