/**
 * The outline of the framed picture and of the webcam bubble: straight edges joined by superellipse
 * arcs, flatter than a circle near the edges. Page styles, 2D canvases and the scene graph each need
 * it in their own form; all forms follow the same points.
 */

import type { Point, Rect, RoundedRect } from '../geometry';

const EXPONENT = 4.5;
/** With fewer, the corners of a large picture look like those of a polygon. */
const POINTS_PER_CORNER = 32;

function superellipsePoint(cx: number, cy: number, radius: number, angle: number): Point {
  const reach = (part: number) => Math.sign(part) * radius * Math.abs(part) ** (2 / EXPONENT);
  return { x: cx + reach(Math.cos(angle)), y: cy + reach(Math.sin(angle)) };
}

/** Clockwise from the right end of the top edge. */
export function squirclePoints({ x, y, width, height, radius }: RoundedRect): Point[] {
  if (!(width > 0 && height > 0)) return [];
  const right = x + width;
  const bottom = y + height;
  const arc = Math.min(Math.max(0, radius), Math.min(width, height) / 2);
  if (!(arc > 0.5)) {
    return [
      { x, y },
      { x: right, y },
      { x: right, y: bottom },
      { x, y: bottom },
    ];
  }
  const centres: Point[] = [
    { x: right - arc, y: y + arc },
    { x: right - arc, y: bottom - arc },
    { x: x + arc, y: bottom - arc },
    { x: x + arc, y: y + arc },
  ];
  const points: Point[] = [];
  for (const [corner, centre] of centres.entries()) {
    // Both ends of a corner belong to it: the long edges between them would otherwise be slanted.
    for (let step = 0; step <= POINTS_PER_CORNER; step++) {
      const angle = (corner - 1 + step / POINTS_PER_CORNER) * (Math.PI / 2);
      points.push(superellipsePoint(centre.x, centre.y, arc, angle));
    }
  }
  return points;
}

/** Whether one of the rectangle's corners lies beyond the shape's round ones. */
export function isCutBySquircle(
  { x, y, width, height }: Rect,
  { radius, ...shape }: RoundedRect,
): boolean {
  if (!(radius > 0.5)) return false;
  /** 0 where the edge is straight, and 1 at its end. */
  const findReach = (place: number, start: number, length: number) =>
    Math.max(0, 1 - Math.min(place - start, start + length - place) / radius) ** EXPONENT;
  const across = [x, x + width].map((place) => findReach(place, shape.x, shape.width));
  const down = [y, y + height].map((place) => findReach(place, shape.y, shape.height));
  return Math.max(...across) + Math.max(...down) > 1 + ROUNDING;
}

const ROUNDING = 0.01;

/** For page clip paths. */
export function squircleSvgPath(rect: RoundedRect): string {
  const points = squirclePoints(rect);
  if (points.length === 0) return '';
  return `M ${points.map(({ x, y }) => `${x} ${y}`).join(' L ')} Z`;
}

interface PathTarget {
  moveTo(x: number, y: number): unknown;
  lineTo(x: number, y: number): unknown;
  closePath(): unknown;
}

function trace(target: PathTarget, points: Point[]): void {
  const [first, ...others] = points;
  if (!first) return;
  target.moveTo(first.x, first.y);
  for (const { x, y } of others) target.lineTo(x, y);
  target.closePath();
}

/** The caller fills or clips. */
export function traceSquircleCanvasPath(
  context: PathTarget & { beginPath(): void },
  rect: RoundedRect,
): void {
  context.beginPath();
  trace(context, squirclePoints(rect));
}

/** The caller fills. */
export function traceSquircleGraphicsPath(graphics: PathTarget, rect: RoundedRect): void {
  trace(graphics, squirclePoints(rect));
}

/** `percent` of the shorter side; 50 makes it fully round. */
export function cornerRadiusFromPercent(width: number, height: number, percent = 0): number {
  if (!(width > 0 && height > 0)) return 0;
  return (Math.min(width, height) * Math.min(50, Math.max(0, percent))) / 100;
}
