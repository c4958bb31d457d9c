/*
 * Connects the messages of the launch bar's page to the window functions, and handles how the bar
 * goes away. A close message destroys it at once, while a done message may first wait for the
 * editor to be seen and may end in a new bar. Both paths go through closeHud, which quits the
 * program if no window is left shortly afterwards.
 */
import type { ShellWindow } from '../../../shell';
import type { AppWindows } from '../appWindows';
import type { WindowContext } from '../windowContext';
import { createHudDrag } from './hudDrag';
import { isMousePassthroughSupported } from './hudLayout';

const quitCheckDelayMs = 100;

/** The launch bar's own channels. */
export function registerHudIpc({
  ipc,
  shell,
  windows,
}: Pick<WindowContext, 'ipc' | 'shell'> & { windows: AppWindows }): void {
  const { platform, app } = shell;
  const supportsPassthrough = isMousePassthroughSupported(platform);

  ipc.on('hud-overlay-set-ignore-mouse', (_, ignore) =>
    windows.setHudMousePassthrough(Boolean(ignore)),
  );
  ipc.on('hud-overlay-set-source-selection-active', (_, active) =>
    windows.setHudSourceSelectionActive(Boolean(active)),
  );
  if (supportsPassthrough) {
    const handleHudDrag = createHudDrag(windows.getHudWindow);
    ipc.on('hud-overlay-drag', (_, phase, x, y) => handleHudDrag(phase, x, y));
  }
  ipc.on('hud-overlay-keep-in-view', (_, isNeeded) => windows.keepHudInView(isNeeded === true));
  ipc.on('hud-overlay-close', closeHud);
  ipc.on('hud-overlay-done', (hud) => {
    const editor = windows.findEditorWindow();
    // A minimised editor doesn't count as coming, so the bar leaves at once instead of waiting for
    // a show event.
    const isEditorComing = editor && !editor.isVisible() && !editor.isMinimized();
    // The editor takes the launch bar's place, so that one of them is on the screen at any time.
    if (isEditorComing) leaveWhenShown(editor, hud);
    else leave(hud);
  });

  function leaveWhenShown(editor: ShellWindow, hud: ShellWindow) {
    // Whichever event comes first removes both listeners, so the bar leaves once. If the editor
    // closes unseen, the bar leaves too. It may also have been destroyed during the wait, hence
    // the check in end.
    const endings = [editor.on('show', end), editor.on('closed', end)];
    function end() {
      for (const stop of endings) stop();
      if (!hud.isDestroyed()) leave(hud);
    }
  }

  /** Its page ends with its recording, so whoever has called for the launch bar since gets a new one. */
  function leave(hud: ShellWindow) {
    closeHud(hud);
    if (windows.isHudWanted()) windows.showRecorder();
  }

  function closeHud(hud: ShellWindow) {
    console.log('[main] Closing HUD window');
    hud.destroy();
    // The windows are counted after a delay, not right after the destroy, so a bar that leave
    // opens as a replacement keeps the program running.
    setTimeout(() => {
      if (shell.windows.all().length > 0) return;
      console.log('[main] No windows left, quitting app');
      app.quit();
    }, quitCheckDelayMs);
  }

  ipc.handle('get-hud-overlay-mouse-passthrough-supported', () => ({
    success: true,
    supported: supportsPassthrough,
  }));
  ipc.handle('get-hud-overlay-capture-protection', async () => ({
    success: true,
    supported: await shell.capture.canLeaveWindowsOut(),
    enabled: windows.isHudHiddenFromCapture(),
  }));
  ipc.handle('set-hud-overlay-capture-protection', async (_, enabled) => {
    await windows.writeHudOverlaySettings(Boolean(enabled));
    // The answer comes from the remembered setting, which is changed before the write and holds
    // even if the disk refuses it. Applying it here changes the open bar at once.
    return { success: true, enabled: windows.applyHudCaptureProtection() };
  });
}
