/*
 * Keeps a toast window that is made when it is first to be shown and reused while the slot holds
 * it. Its place follows from the screen that the HUD window is on, and is worked out at creation,
 * at each change of the screens and before a hidden toast is shown.
 */
import type { ShellWindow } from '../../shell';
import { pageAddress } from '../ground/pageAddress';
import { createWindowSlot } from './liveWindow';
import { loadPage } from './loadPage';
import type { WindowContext } from './windowContext';
import { toastBoundsIn } from './windowPlaces';

/** The update notice, in a corner of the screen: the launch bar stays where it is. */
export interface UpdateToastWindow {
  getUpdateToastWindow(): ShellWindow | null;
  showUpdateToastWindow(): ShellWindow;
  hideUpdateToastWindow(): void;
}

export function createUpdateToastWindowKeeper(
  { shell }: Pick<WindowContext, 'shell'>,
  getHudWindow: () => ShellWindow | null,
): UpdateToastWindow {
  const { platform, screens, windows, env } = shell;
  const slot = createWindowSlot();

  function findPlace() {
    const bar = getHudWindow();
    return toastBoundsIn((bar ? screens.matching(bar.getBounds()) : screens.primary()).workArea);
  }

  function create(): ShellWindow {
    const toast = windows.create({
      bounds: findPlace(),
      frame: false,
      transparent: true,
      resizable: false,
      shadow: false,
      alwaysOnTop: platform === 'darwin' ? 'status' : 'floating',
      skipTaskbar: true,
      focusable: true,
      allWorkspaces: true,
      bridge: true,
    });
    slot.set(toast);
    // `onChanged` returns the function that ends the subscription. It runs when the toast closes,
    // since the listener would otherwise go on moving a closed window.
    const stopFollowing = screens.onChanged(() => toast.setBounds(findPlace()));
    toast.on('closed', stopFollowing);
    loadPage(toast, pageAddress(env, 'update-toast'));
    return toast;
  }

  return {
    getUpdateToastWindow: slot.get,
    showUpdateToastWindow() {
      const toast = slot.get() ?? create();
      // A toast that is already visible is neither moved nor raised again.
      if (toast.isVisible()) return toast;
      // The HUD window may have moved to another screen meanwhile, and the subscription reports
      // only changes of the screens themselves.
      toast.setBounds(findPlace());
      // Shown without the keyboard, so that a user who is typing isn't interrupted.
      toast.showInactive();
      toast.raise();
      return toast;
    },
    hideUpdateToastWindow: () => slot.get()?.hide(),
  };
}
