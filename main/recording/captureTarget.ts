/*
 * Turns the source a user chose into what is captured: a window by its number, or a display by its
 * id and bounds. Whether it is a window is decided first, so one without a usable number ends as
 * invalid and is never taken for a display. Nothing is kept between calls; the displays and the
 * conversion of points come from the caller.
 */
import type { CaptureSource } from '../../bridge/records/recording';
import type { Display, Point, Rect } from '../../shell';

/** What the capture routes and the cursor telemetry measure. */
export type CaptureTarget =
  | { kind: 'window'; windowHandle: number }
  | { kind: 'invalid-window' }
  | { kind: 'display'; displayId: number; bounds: Rect };

type SourceIdentity = Pick<CaptureSource, 'id' | 'sourceType' | 'display_id'>;

/** The number after "window:", also 0; null for any other id. */
function parseWindowSourceId(id: string | null | undefined): number | null {
  // "window:42:0" gives "42"; what follows the digits is ignored.
  const [, digits] = id?.match(/^window:(\d+)/) ?? [];
  return digits ? Number(digits) : null;
}

export function windowHandleFromSourceId(id: string | null | undefined): number | null {
  const handle = parseWindowSourceId(id);
  // Zero is falsy and so counts as no handle; digits too many for a number become Infinity and are
  // refused as well.
  return handle && Number.isFinite(handle) ? handle : null;
}

/** For comparing titles that come from different programs. */
export function normalizeWindowName(name: string): string {
  return name.trim().replace(/\s+/g, ' ').toLowerCase();
}

export function isWindowCaptureSource({ id, sourceType }: SourceIdentity): boolean {
  return sourceType === 'window' || id.startsWith('window:');
}

export function resolveSourceDisplay(
  source: Pick<CaptureSource, 'display_id'>,
  displays: Display[],
  primary: Display,
): { displayId: number; bounds: Rect } {
  const given = Number(source.display_id);
  // A missing `display_id` becomes NaN and leads to the primary display.
  const displayId = Number.isFinite(given) && given > 0 ? given : primary.id;
  // An id that isn't listed is still answered, but with the primary's bounds.
  const display = displays.find(({ id }) => String(id) === String(displayId)) ?? primary;
  return { displayId, bounds: display.bounds };
}

export function resolveCaptureTarget(
  source: SourceIdentity,
  displays: Display[],
  primary: Display,
): CaptureTarget {
  if (!isWindowCaptureSource(source)) {
    return { kind: 'display', ...resolveSourceDisplay(source, displays, primary) };
  }
  const windowHandle = windowHandleFromSourceId(source.id);
  return windowHandle === null ? { kind: 'invalid-window' } : { kind: 'window', windowHandle };
}

/** From screen pixels to device-independent ones; never empty. */
export function screenRectToDip(rect: Rect, toDip: (point: Point) => Point): Rect {
  // Both corners are converted, not the size, because `toDip` may shift points as well as scale
  // them.
  const start = toDip({ x: rect.x, y: rect.y });
  const end = toDip({ x: rect.x + rect.width, y: rect.y + rect.height });
  return {
    ...start,
    width: Math.max(1, end.x - start.x),
    height: Math.max(1, end.y - start.y),
  };
}
