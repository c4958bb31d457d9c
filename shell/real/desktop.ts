/*
 * Gathers what the shell needs of a desktop, either from a real X11 display or made up for
 * headless work. Both ways give the same `Desktop`, so callers need only look at `x11` and
 * `surfaces`, which are null in the made-up one.
 */
import {
  type Display,
  type Environment,
  NoDisplayError,
  NoXwaylandError,
  type ShellPointer,
} from '../index';
import { isWayland } from './isWayland';
import { createPointer } from './pointer';
import type { SurfaceFinder } from './windows/surface';
import { X11Connection } from './x11/connection';
import { createScreens, readScreens, type X11Screens } from './x11/screens';
import { createSurfaceFinder, rootEvents } from './x11/surfaceFinder';

/** What the layer has of the desktop; without one, the least that pages can run with. */
export interface Desktop {
  x11: X11Connection | null;
  screens: X11Screens;
  pointer: ShellPointer;
  surfaces: SurfaceFinder | null;
}

export async function openDesktop(env: Environment): Promise<Desktop> {
  if (!env.DISPLAY) throw isWayland(env) ? new NoXwaylandError() : new NoDisplayError();
  // Only a failure to connect becomes a `NoDisplayError`; errors from the later steps pass
  // unchanged.
  const x11 = await X11Connection.open(env.DISPLAY).catch((error: unknown) => {
    throw new NoDisplayError(error);
  });
  x11.selectEvents(x11.root, rootEvents);
  // Read before the next two are made, because both need the scale factor.
  const screens = await readScreens(x11);
  const [pointer, surfaces] = await Promise.all([
    createPointer(x11, screens.scaleFactor, env),
    createSurfaceFinder(x11, screens.scaleFactor, !isWayland(env)),
  ]);
  return { x11, screens, pointer, surfaces };
}

/** For work that nobody watches, such as an export on a server. */
export function imagineDesktop(): Desktop {
  const area = { x: 0, y: 0, width: 1920, height: 1080 };
  const display: Display = { id: 0, bounds: area, workArea: area, scaleFactor: 1 };
  return {
    x11: null,
    screens: {
      ...createScreens(
        () => [display],
        () => () => {},
      ),
      scaleFactor: 1,
      monitors: () => [{ display, place: area }],
    },
    pointer: {
      getPosition: () => ({ x: 0, y: 0 }),
      watchMouse({ onError }) {
        // Reported in a microtask, so that the caller already holds the function that ends the
        // watching when `onError` runs.
        queueMicrotask(() => onError?.(new Error('There is no mouse without a display')));
        return () => {};
      },
      getCursorName: () => null,
    },
    surfaces: null,
  };
}
