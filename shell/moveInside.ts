import type { Rect } from './index';

/** The nearest place where all of it can be seen. */
export function moveInside({ x, y, width, height }: Rect, area: Rect): Rect {
  const clamp = (value: number, start: number, room: number) =>
    Math.max(start, Math.min(value, start + room));
  return {
    x: clamp(x, area.x, area.width - width),
    y: clamp(y, area.y, area.height - height),
    width,
    height,
  };
}
