import { join } from 'node:path';
import type { ShellWindow, Unsubscribe } from '../../shell';
import type { MainContext } from '../context';
import { say } from '../texts/say';
import { appIconFile } from '../windows/appIcons';
import type { Tray } from './tray';

const opensWork = ({ page }: ShellWindow) => /windowType=(editor|home)/.test(page.getUrl());

/** Lets the launch bar go out of the user's way, and back. */
export function registerLaunchBarHiding(
  { shell, ipc, windows, directories }: MainContext,
  tray: Pick<Tray, 'isTrayShown'>,
): void {
  const isNothingSeen = () =>
    shell.windows.all().every((window) => !window.isVisible() && !window.isMinimized());

  ipc.on('hud-overlay-hide', async () => {
    const hud = windows.getHudWindow();
    if (!hud) return;
    // A minimised window can be found again only where the task bar has a place for it.
    if (shell.platform !== 'linux') {
      hud.minimize();
      return;
    }
    hud.hide();
    if (await tray.isTrayShown()) return;
    const takeBack: Unsubscribe | null = await shell.notifications.show({
      title: say('Quillary is still there'),
      iconPath: join(directories.publicAssets, appIconFile(shell.platform, 128)),
      text: say('Click here to bring the launch bar back.'),
      onClick: windows.revealHudWindow,
      onDismissed() {
        // Nothing else would be left with which the program could be used, or a recording stopped.
        if (windows.isHudNeeded() || isNothingSeen()) windows.revealHudWindow();
      },
    });
    if (hud.isVisible() || hud.isDestroyed()) takeBack?.();
    else if (!takeBack) {
      // Only a window that is shown can be minimised, and Alt+Tab only finds one that takes the keys.
      hud.setFocusable(true);
      hud.showInactive();
      hud.minimize();
    } else for (const event of ['show', 'closed'] as const) hud.on(event, takeBack);
  });

  // The launch bar hides while a project is open. Without a tray, nothing would show afterwards that
  // the program still runs.
  shell.app.on('window-closed', async (closed) => {
    const isUnseen = () => !windows.isRecording() && isNothingSeen();
    if (shell.platform !== 'linux' || !opensWork(closed) || !isUnseen()) return;
    if (!(await tray.isTrayShown()) && isUnseen()) windows.revealHudWindow();
  });
}
