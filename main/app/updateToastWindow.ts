import type { Rect, ShellWindow } from '../../shell';
import { toastBoundsIn } from './hudGeometry';
import { createWindowSlot } from './liveWindow';
import { loadPage } from './loadPage';
import { pageAddress } from './pageAddress';
import type { WindowContext } from './windowContext';

/** The update notice. It stands where the launch bar does, so only one of them shows at a time. */
export interface UpdateToastWindow {
  getUpdateToastWindow(): ShellWindow | null;
  createUpdateToastWindow(): ShellWindow;
  updateToastBounds(): Rect;
  /** Moves a live toast to its place, in front. */
  placeUpdateToast(): void;
  showUpdateToastWindow(): ShellWindow;
  hideUpdateToastWindow(): void;
  /** While the toast is visible, keeps the launch bar hidden until it goes; answers whether so. */
  holdBackHud(): boolean;
  restoreHudAfterToast(): void;
}

export function createUpdateToast(
  { shell }: Pick<WindowContext, 'shell'>,
  hud: {
    getHudWindow(): ShellWindow | null;
    /** Brings the launch bar back as it was before the toast. */
    showHudAgain(): void;
  },
): UpdateToastWindow {
  const { platform, screens, windows, env } = shell;
  const slot = createWindowSlot();
  let showsHudAfterwards = false;

  function updateToastBounds(): Rect {
    const bar = hud.getHudWindow();
    return toastBoundsIn((bar ? screens.matching(bar.getBounds()) : screens.primary()).workArea);
  }

  function placeUpdateToast() {
    const toast = slot.get();
    toast?.setBounds(updateToastBounds());
    toast?.raise();
  }

  function restoreHudAfterToast() {
    if (!showsHudAfterwards) return;
    showsHudAfterwards = false;
    if (hud.getHudWindow()) hud.showHudAgain();
  }

  function createUpdateToastWindow(): ShellWindow {
    const toast = windows.create({
      bounds: updateToastBounds(),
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
    toast.on('closed', restoreHudAfterToast);
    loadPage(toast, pageAddress(env, 'update-toast'));
    return toast;
  }

  return {
    getUpdateToastWindow: slot.get,
    createUpdateToastWindow,
    updateToastBounds,
    placeUpdateToast,
    restoreHudAfterToast,
    showUpdateToastWindow() {
      const toast = slot.get() ?? createUpdateToastWindow();
      const bar = hud.getHudWindow();
      if (bar?.isVisible()) {
        showsHudAfterwards = true;
        bar.hide();
      }
      placeUpdateToast();
      if (!toast.isVisible()) {
        if (platform === 'darwin') toast.showInactive();
        else toast.show();
      }
      toast.raise();
      return toast;
    },
    hideUpdateToastWindow() {
      slot.get()?.hide();
      restoreHudAfterToast();
    },
    holdBackHud() {
      const isHeld = slot.get()?.isVisible() ?? false;
      if (isHeld) showsHudAfterwards = true;
      return isHeld;
    },
  };
}
