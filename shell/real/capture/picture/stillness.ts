import type { Rect } from '../../../index';
import type { X11Connection } from '../../x11/connection';

interface DamageExtension {
  Create(id: number, drawable: number, level: number): void;
  Subtract(id: number, repair: number, parts: number): void;
}

interface DamageNotify {
  damage: number;
  drawable: number;
  area: { x: number; y: number; w: number; h: number };
}

const growingBox = 2;

/** A screen that plays a film is still for shorter times, between two of its pictures. */
const shortestStillnessMs = 200;

/**
 * The browser takes its next picture at the earliest when as much time has passed again, so this is
 * also how late the second picture of a movement can be.
 */
const longestWaitMs = 33;

/**
 * The launch bar's clock changes every second. If not even that is reported within this time, this
 * desktop doesn't report its drawing at all.
 */
const trustMs = 2500;

interface ChangesToSee {
  /** Whether a change in this area can't be seen in the recording. */
  isUnseen(area: Rect): boolean;
  /** Every desktop reports changes of a single window, because compositors need that; not so of the screen. */
  isWindow: boolean;
}

/** From now on the connection is told when something is drawn there; null where no server tells that. */
export async function followDrawing(
  x11: X11Connection,
  drawable: number,
): Promise<DamageExtension | null> {
  const damage = await x11.extension<DamageExtension>('damage');
  damage?.Create(x11.newId(), drawable, growingBox);
  return damage;
}

/** Lets a capture wait while there is nothing new: taking pictures of it costs as much as a film. */
export async function createStillness(
  x11: X11Connection,
  drawable: number,
  { isUnseen, isWindow }: ChangesToSee,
): Promise<() => Promise<void>> {
  const damage = await followDrawing(x11, drawable);
  if (!damage) return async () => {};
  const reported = new Set<number>();
  let lastToldAt = Number.NEGATIVE_INFINITY;
  let lastChangeAt = Number.NEGATIVE_INFINITY;
  let notice: (() => void) | null = null;
  x11.onEvent((event) => {
    if (event.name !== 'DamageNotify') return;
    const { damage: id, drawable: place, area } = event as unknown as DamageNotify;
    const { x, y, w: width, h: height } = area;
    reported.add(id);
    lastToldAt = performance.now();
    // Also the menus of a window are followed, each with an area of its own.
    if (place === drawable && isUnseen({ x, y, width, height })) return;
    lastChangeAt = lastToldAt;
    notice?.();
  });

  return async () => {
    const now = performance.now();
    const isTold = isWindow || now - lastToldAt < trustMs;
    if (isTold && now - lastChangeAt > shortestStillnessMs) {
      await new Promise<void>((resolve) => {
        const limit = setTimeout(resolve, longestWaitMs);
        notice = () => {
          clearTimeout(limit);
          resolve();
        };
      });
      notice = null;
    }
    // The server reports a change only once until it is told that the change was seen.
    for (const id of reported) damage.Subtract(id, 0, 0);
    reported.clear();
  };
}
