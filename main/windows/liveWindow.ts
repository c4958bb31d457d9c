/*
 * Keeps one window and hands it out only while it isn't destroyed, so callers get null instead of
 * a dead window.
 */
import type { ShellWindow } from '../../shell';

function liveWindow<W extends ShellWindow>(window: W | null | undefined): W | null {
  return window && !window.isDestroyed() ? window : null;
}

/** Remembers a window until it closes. */
interface WindowSlot {
  get(): ShellWindow | null;
  set(window: ShellWindow): void;
  clear(): void;
}

export function createWindowSlot(): WindowSlot {
  let current: ShellWindow | null = null;
  return {
    get: () => liveWindow(current),
    set(window) {
      if (current === window) return;
      current = window;
      window.on('closed', () => {
        // A late close of a replaced window must not empty the slot of its successor.
        if (current === window) current = null;
      });
    },
    clear() {
      current = null;
    },
  };
}
