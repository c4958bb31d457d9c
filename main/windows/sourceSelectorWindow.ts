/*
 * Makes and closes the frameless window in which a source is chosen. A slot holds the window that
 * currently counts: creating fills it, and closing empties it at once, while the old window lives
 * on hidden until a timer destroys it. The delayed steps therefore keep their own reference to the
 * window they belong to.
 */
import type { ShellWindow } from '../../shell';
import { pageAddress } from '../ground/pageAddress';
import { windowIconPath } from './appIcons';
import { recoverFromCrashes } from './crashRecovery';
import { createWindowSlot } from './liveWindow';
import { loadPage } from './loadPage';
import type { WindowContext } from './windowContext';
import { centredIn } from './windowPlaces';

/** The page fetches its first thumbnails meanwhile, so that it opens filled. */
const showDelayMs = 100;

/** The page still waits for the answer to the choice, and then asks for the highlight. */
const closeDelayMs = 1000;

export interface SourceSelectorWindow {
  getSourceSelectorWindow(): ShellWindow | null;
  createSourceSelectorWindow(): ShellWindow;
  /** It disappears at once and ends a little later. */
  closeSourceSelectorWindow(): void;
}

export function createSourceSelector({
  shell,
  directories,
}: Pick<WindowContext, 'shell' | 'directories'>): SourceSelectorWindow {
  const { platform, windows, screens, env } = shell;
  const slot = createWindowSlot();
  return {
    getSourceSelectorWindow: slot.get,
    closeSourceSelectorWindow() {
      const window = slot.get();
      if (!window) return;
      // Cleared before the delay, so that a new selector can be opened while the old one is still
      // ending. The timer destroys the window captured here, whatever the slot holds by then.
      slot.clear();
      window.hide();
      setTimeout(() => window.destroy(), closeDelayMs);
    },
    createSourceSelectorWindow() {
      const window = windows.create({
        bounds: centredIn(screens.primary().workArea, { width: 620, height: 420 }),
        minSize: { width: 620, height: 350 },
        maxSize: { width: 620, height: 500 },
        title: 'Quillary',
        iconPath: windowIconPath(platform, directories),
        frame: false,
        transparent: true,
        resizable: false,
        alwaysOnTop: 'floating',
        bridge: true,
      });
      slot.set(window);
      recoverFromCrashes(shell, window);
      window.page.on('finished-load', () => {
        setTimeout(() => {
          // The window may have been closed or replaced during the delay. Showing it regardless
          // would bring back one that is about to be destroyed.
          if (slot.get() === window) window.show();
        }, showDelayMs);
      });
      loadPage(window, pageAddress(env, 'source-selector'));
      return window;
    },
  };
}
