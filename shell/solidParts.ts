import type { Point, Rect, SolidPart } from './index';

const holds = ({ x, y, width, height }: Rect, point: Point) =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height;

/** Whether a window that is cut to `parts` is there at a point of the screen; null is uncut. */
export function isPartAt(bounds: Rect, parts: readonly SolidPart[] | null, point: Point): boolean {
  const inWindow = { x: point.x - bounds.x, y: point.y - bounds.y };
  return holds(bounds, point) && (!parts || parts.some((part) => holds(part, inWindow)));
}
