import type { ShellWindow } from '../../shell';

/** Loads a window's page without waiting; a window that closes meanwhile is no failure. */
export function loadPage(window: ShellWindow, url: string): void {
  window.page.load(url).catch((error: unknown) => {
    if (!window.isDestroyed()) console.error(`[windows] Failed to load ${url}:`, error);
  });
}
