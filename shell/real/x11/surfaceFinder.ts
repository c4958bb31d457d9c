import type { CaughtSurface, Surface, SurfaceFinder } from '../windows/surface';
import { ClippedWindow } from './ClippedWindow';
import { followCompositor } from './compositor';
import { eventMask, type X11Connection } from './connection';
import { DesktopWindow, type DesktopWindowParts, holdWindow } from './desktopWindow';
import { followFocus } from './focusHistory';
import type { ShapeExtension } from './windowCut';

interface Search {
  token: string;
  resolve(caught: CaughtSurface): void;
}

/** Smaller ones are the browser's own, for the clipboard and the like. */
const smallestWindow = 50;

/** Sway and its relatives put every window that changes its size into the middle of the screen. */
async function isCentring(x11: X11Connection): Promise<boolean> {
  const [check = 0] = await x11.getNumbers(x11.root, '_NET_SUPPORTING_WM_CHECK');
  return (await x11.getProperty(check, '_NET_WM_NAME')).toString() === 'wlroots wm';
}

/**
 * Catches the browser's windows between their creation and the moment they would appear, which is
 * some 30 ms, so that nobody sees one before it is ready.
 */
export async function createSurfaceFinder(
  x11: X11Connection,
  scaleFactor: number,
  /** Whether the desktop shows only those parts of a window that the window was cut to. */
  knowsShapes: boolean,
): Promise<SurfaceFinder> {
  const holder = x11.newId();
  x11.tell('CreateWindow', holder, x11.root, -10, -10, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });
  const shape = await x11.extension<ShapeExtension>('shape');
  const centresWindows = !knowsShapes && (await isCentring(x11).catch(() => false));
  const compositor = followCompositor(x11);
  const focusHistory = followFocus(x11);
  const parts: DesktopWindowParts = { x11, shape, scaleFactor, focusHistory, holder };
  const searches = new Set<Search>();
  const windows = new Map<number, Surface>();

  async function readToken(id: number): Promise<Search | undefined> {
    const windowClass = await x11.getProperty(id, 'WM_CLASS').catch(() => '');
    return [...searches].find(({ token }) => windowClass.includes(token));
  }

  /** The browser writes the class a moment after it has made the window. */
  async function inspect(id: number): Promise<void> {
    const stopListening = x11.onWindowEvent(id, async (event) => {
      if (event.name === 'DestroyNotify') stopListening();
      if (event.name !== 'PropertyNotify' || event.atom !== x11.atom('WM_CLASS')) return;
      take(id, await readToken(id));
    });
    x11.selectEvents(id, eventMask.structureNotify | eventMask.propertyChange);
    take(id, await readToken(id));

    function take(id: number, search: Search | undefined) {
      if (!search || !searches.delete(search)) return;
      stopListening();
      holdWindow(parts, id);
      search.resolve({
        become(options, events) {
          // On a desktop that doesn't know shapes, other windows than the launch bar's have hardly any empty
          // room that could cover it. Sway shows even that, in grey.
          const isClipped =
            options.transparent &&
            options.bridge === true &&
            (knowsShapes || centresWindows || options.focusable === 'by-click');
          const window = isClipped
            ? new ClippedWindow(id, parts, options, events, {
                knowsShapes,
                centresWindows,
                compositor,
              })
            : new DesktopWindow(id, parts, options, events);
          windows.set(window.id, window);
          return window;
        },
      });
    }
  }

  x11.onEvent((event) => {
    if (event.name === 'DestroyNotify') windows.delete(event.wid);
    if (event.name !== 'CreateNotify' || event.parent !== x11.root || searches.size === 0) return;
    if (Number(event.width) >= smallestWindow) void inspect(event.wid);
  });

  return {
    catch: (token) =>
      new Promise((resolve) => {
        searches.add({ token, resolve });
      }),
    onFocusChanged(listener) {
      x11.onEvent(async (event) => {
        if (event.name !== 'PropertyNotify') return;
        if (event.wid !== x11.root || event.atom !== x11.atom('_NET_ACTIVE_WINDOW')) return;
        const [active = 0] = await x11.getNumbers(x11.root, '_NET_ACTIVE_WINDOW').catch(() => []);
        listener(windows.get(active) ?? null);
      });
    },
  };
}

/** What has to be heard about the whole screen: new windows, the active one, the work area. */
export const rootEvents =
  eventMask.structureNotify | eventMask.substructureNotify | eventMask.propertyChange;
