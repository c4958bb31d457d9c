/*
 * Makes the countdown's window and keeps it in a slot, from which the getter and the closing
 * function take it. The window is shown once its page has finished loading. Content protection and
 * the page's listeners are set before loading starts, so they already apply to the first load.
 */
import type { ShellWindow } from '../../shell';
import { pageAddress } from '../ground/pageAddress';
import { applyContentProtection } from './hud/hudCaptureProtection';
import { createWindowSlot } from './liveWindow';
import { loadPage } from './loadPage';
import type { WindowContext } from './windowContext';
import { centredIn } from './windowPlaces';

export interface CountdownWindow {
  getCountdownWindow(): ShellWindow | null;
  createCountdownWindow(): ShellWindow;
  closeCountdownWindow(): void;
}

export function createCountdownWindowKeeper({
  shell: { platform, windows, screens, env },
}: Pick<WindowContext, 'shell'>): CountdownWindow {
  const slot = createWindowSlot();
  return {
    getCountdownWindow: slot.get,
    createCountdownWindow() {
      const window = windows.create({
        bounds: centredIn(screens.primary().workArea, { width: 200, height: 200 }, Math.floor),
        frame: false,
        transparent: true,
        resizable: false,
        shadow: false,
        alwaysOnTop: 'screen-saver',
        allWorkspaces: true,
        skipTaskbar: true,
        focusable: true,
        bridge: true,
      });
      slot.set(window);
      // The film may begin before the desktop has closed the window.
      applyContentProtection(window, true);
      window.page.on('finished-load', () => {
        // On Windows the window appears without taking the focus from the program in use, and is
        // then raised because an inactive show need not bring it to the front.
        if (platform === 'win32') {
          window.showInactive();
          window.raise();
        } else window.show();
      });
      // The count goes on without its window, and a message would only disturb the recording.
      window.page.on('crashed', () => window.destroy());
      loadPage(window, pageAddress(env, 'countdown'));
      return window;
    },
    closeCountdownWindow() {
      // The window is fetched before the slot is cleared, as the slot no longer yields it
      // afterwards. With no countdown open, nothing is closed.
      const window = slot.get();
      slot.clear();
      window?.close();
    },
  };
}
