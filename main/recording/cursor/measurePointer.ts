import type { CaptureSource } from '../../../bridge/records/recording';
import type { Point, Rect, Shell, Size } from '../../../shell';

/** The source that is recorded when the user hasn't chosen one. */
const entireScreenId = 'screen:linux-portal';

type Screens = Pick<Shell['screens'], 'all' | 'primary' | 'nearestTo'>;

/** X11 tells where windows are in pixels of its screen, the other systems as displays are told. */
function toDisplayUnits(bounds: Rect, { platform, screens }: Pick<Shell, 'platform' | 'screens'>) {
  if (platform !== 'linux') return bounds;
  const primaryScale = screens.primary().scaleFactor || 1;
  const corner = { x: bounds.x / primaryScale, y: bounds.y / primaryScale };
  const scale = screens.nearestTo(corner).scaleFactor || 1;
  return {
    x: bounds.x / scale,
    y: bounds.y / scale,
    width: bounds.width / scale,
    height: bounds.height / scale,
  };
}

function displayOf(source: CaptureSource | null, pointer: Point, screens: Screens): Rect {
  if (source?.id === entireScreenId) return screens.primary().bounds;
  const displayId = Number.parseFloat(source?.display_id ?? '');
  const display = screens.all().find(({ id }) => id === displayId);
  return (display ?? screens.nearestTo(pointer)).bounds;
}

/** The part of the desktop that is in the picture. */
export function findCapturedArea(
  shell: Pick<Shell, 'platform' | 'screens'>,
  source: CaptureSource | null,
  windowBounds: Rect | null,
  pointer: Point,
): Rect {
  const isWindow = source?.id.startsWith('window:');
  return isWindow && windowBounds
    ? toDisplayUnits(windowBounds, shell)
    : displayOf(source, pointer, shell.screens);
}

export function isInside({ x, y }: Point, area: Rect): boolean {
  return x >= area.x && y >= area.y && x < area.x + area.width && y < area.y + area.height;
}

/**
 * Where the pointer is in the picture, as fractions of it; at its very edge when it is outside. A
 * picture keeps the size it began with: a window or a display that changes its own is fitted into the
 * middle.
 */
export function measurePointer(
  pointer: Point,
  area: Rect,
  picture: Size = area,
): { cx: number; cy: number } {
  const width = Math.max(1, area.width);
  const height = Math.max(1, area.height);
  const scale = Math.min(picture.width / width, picture.height / height);
  const place = (offset: number, size: number, pictureSize: number) => {
    if (offset < 0) return 0;
    if (offset >= size) return 1;
    const share = (size * scale) / pictureSize;
    return (offset / size) * share + (1 - share) / 2;
  };
  return {
    cx: place(pointer.x - area.x, width, picture.width),
    cy: place(pointer.y - area.y, height, picture.height),
  };
}
