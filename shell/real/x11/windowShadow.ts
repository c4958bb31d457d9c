import type { Rect, Size } from '../../index';
import type { X11Connection } from './connection';

/** How far a window reaches beyond what people take for it. */
interface Insets {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Browsers and GNOME's programs draw their own shadows, within their windows. */
export async function readShadow(x11: X11Connection, window: number): Promise<Insets> {
  const extents = await x11.getNumbers(window, '_GTK_FRAME_EXTENTS').catch(() => []);
  const [left = 0, right = 0, top = 0, bottom = 0] = extents;
  return { left, right, top, bottom };
}

export function withoutShadow(place: Rect, { left, right, top, bottom }: Insets): Rect {
  const width = place.width - left - right;
  const height = place.height - top - bottom;
  return width > 0 && height > 0 ? { x: place.x + left, y: place.y + top, width, height } : place;
}

/** Where people see it on the screen; null when it has closed. */
export async function findWindow(x11: X11Connection, id: number): Promise<Rect | null> {
  try {
    const [{ destX: x, destY: y }, { width, height }, shadow] = await Promise.all([
      x11.ask<{ destX: number; destY: number }>('TranslateCoordinates', id, x11.root, 0, 0),
      x11.ask<Size>('GetGeometry', id),
      readShadow(x11, id),
    ]);
    return withoutShadow({ x, y, width, height }, shadow);
  } catch {
    return null;
  }
}
