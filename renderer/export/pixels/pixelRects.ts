import type { Point, Rect } from '../../scene/geometry';

const fromEdges = (left: number, top: number, right: number, bottom: number): Rect => ({
  x: left,
  y: top,
  width: Math.max(0, right - left),
  height: Math.max(0, bottom - top),
});

/** Without a size when they have nothing in common. */
export function intersectRects(a: Rect, b: Rect): Rect {
  return fromEdges(
    Math.max(a.x, b.x),
    Math.max(a.y, b.y),
    Math.min(a.x + a.width, b.x + b.width),
    Math.min(a.y + a.height, b.y + b.height),
  );
}

export function growRect({ x, y, width, height }: Rect, across: number, down = across): Rect {
  return { x: x - across, y: y - down, width: width + 2 * across, height: height + 2 * down };
}

/** The smallest one with all of these points. */
export function boundPoints(points: readonly Point[]): Rect {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  return fromEdges(Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys));
}

export function uniteRects(rects: readonly Rect[]): Rect {
  return boundPoints(
    rects.flatMap(({ x, y, width, height }) => [
      { x, y },
      { x: x + width, y: y + height },
    ]),
  );
}

export function isInside(inner: Rect, outer: Rect): boolean {
  const { x, y, width, height } = intersectRects(inner, outer);
  return x === inner.x && y === inner.y && width === inner.width && height === inner.height;
}

/** Rectangles of pixels begin and end at even ones: the colours of a video have half its size. */
const roundDown = (value: number) => 2 * Math.floor(value / 2);
const roundUp = (value: number) => 2 * Math.ceil(value / 2);

/** All that the rectangle touches. */
export function touchedPixels({ x, y, width, height }: Rect): Rect {
  return fromEdges(roundDown(x), roundDown(y), roundUp(x + width), roundUp(y + height));
}

/** The same in groups of sixteen. */
export function touchedGroups({ x, y, width, height }: Rect): Rect {
  const {
    x: left,
    y: top,
    ...size
  } = touchedPixels({
    x: x / 8,
    y: y / 8,
    width: width / 8,
    height: height / 8,
  });
  return { x: 8 * left, y: 8 * top, width: 8 * size.width, height: 8 * size.height };
}

/** All that the rectangle covers, with this much less on each side. */
export function coveredPixels({ x, y, width, height }: Rect, margin = 0): Rect {
  return fromEdges(
    roundUp(x + margin),
    roundUp(y + margin),
    roundDown(x + width - margin),
    roundDown(y + height - margin),
  );
}

/** What is left of the area around a hole in it, as up to four rectangles. */
export function cutOut(area: Rect, hole: Rect): Rect[] {
  const { x, y, width, height } = intersectRects(area, hole);
  if (width === 0 || height === 0) return [area];
  const [right, bottom] = [x + width, y + height];
  return [
    fromEdges(area.x, area.y, area.x + area.width, y),
    fromEdges(area.x, bottom, area.x + area.width, area.y + area.height),
    fromEdges(area.x, y, x, bottom),
    fromEdges(right, y, area.x + area.width, bottom),
  ].filter((rect) => rect.width > 0 && rect.height > 0);
}
