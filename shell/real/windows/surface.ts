import type { Rect, SolidPart, WindowOptions } from '../../index';

/** What stands on the desktop for a window. Without a desktop there is nothing to move or show. */
export interface Surface {
  /** The desktop's own number of the window. */
  readonly id: number | null;
  show(options: { focus: boolean }): void;
  hide(): void;
  minimize(): void;
  restore(): void;
  focus(): void;
  setFocusable(enabled: boolean): void;
  raise(): void;
  setBounds(bounds: Rect): void;
  setClickThrough(enabled: boolean): void;
  /** Keeps all keys from the browser, or not any more. */
  holdKeys(areHeld: boolean): void;
  /** Cuts a transparent window to its parts; what lies between them belongs to the desktop. */
  setShape(parts: SolidPart[]): void;
  /** What is seen of the window until the browser has painted it: "#rrggbb", or "#aarrggbb". */
  setGround(color: string): void;
  /** The browser has closed the window. */
  forget(): void;
}

/** What the desktop does to a window by itself, or because someone else asked. */
export interface SurfaceEvents {
  moved(bounds: Rect): void;
  minimized(isMinimized: boolean): void;
  titled(title: string): void;
}

/** One of the browser's windows, hidden before it appeared; it waits for its purpose. */
export interface CaughtSurface {
  become(options: WindowOptions, events: SurfaceEvents): Surface;
}

/** Finds the desktop's side of the browser's windows. */
export interface SurfaceFinder {
  /** The window that the browser opens at an address with this token. */
  catch(token: string): Promise<CaughtSurface>;
  onFocusChanged(listener: (surface: Surface | null) => void): void;
}

export const noSurface: Surface = {
  id: null,
  show() {},
  hide() {},
  minimize() {},
  restore() {},
  focus() {},
  setFocusable() {},
  raise() {},
  setBounds() {},
  setClickThrough() {},
  holdKeys() {},
  setShape() {},
  setGround() {},
  forget() {},
};
