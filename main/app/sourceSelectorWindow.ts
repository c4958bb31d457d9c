import type { ShellWindow } from '../../shell';
import { windowIconPath } from './appIcons';
import type { WindowContext } from './context';
import { centredIn } from './hudGeometry';
import { createWindowSlot } from './liveWindow';
import { loadPage } from './loadPage';
import { pageAddress } from './pageAddress';

/** The page fetches its first thumbnails meanwhile, so that it opens filled. */
const showDelayMs = 100;

export interface SourceSelectorWindow {
  getSourceSelectorWindow(): ShellWindow | null;
  createSourceSelectorWindow(): ShellWindow;
}

export function createSourceSelector({
  shell: { platform, windows, screens, env },
  directories,
}: Pick<WindowContext, 'shell' | 'directories'>): SourceSelectorWindow {
  const slot = createWindowSlot();
  return {
    getSourceSelectorWindow: slot.get,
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
      window.page.on('finished-load', () => {
        setTimeout(() => {
          if (!window.isDestroyed()) window.show();
        }, showDelayMs);
      });
      loadPage(window, pageAddress(env, 'source-selector'));
      return window;
    },
  };
}
