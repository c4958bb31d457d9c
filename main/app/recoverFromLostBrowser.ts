import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import { type DesktopText, say } from '../texts/say';
import { isUnattendedExport } from '../windows/editor/editorWindowQuery';

/** A browser that ends again within this time would only go on ending. */
const hopelessMs = 15_000;

/** Opens the windows again after the browser behind them has died, and says what has happened. */
export function recoverFromLostBrowser({ shell, windows }: Pick<MainContext, 'shell' | 'windows'>) {
  const { app, dialogs, env } = shell;
  let openedAt = Number.NEGATIVE_INFINITY;

  const tell = (message: DesktopText, detail: DesktopText, parent: ShellWindow | null = null) =>
    dialogs
      .showMessageBox({
        kind: 'error',
        title: 'Quillary',
        message: say(message),
        detail: say(detail),
        buttons: [say('OK')],
        parent,
      })
      .catch((error) => console.error('[windows] The user could not be told:', error));

  async function giveUp() {
    await tell(
      'Quillary has to close.',
      'The browser behind its windows keeps ending. What was saved or recorded is still there.',
    );
    app.quit(1);
  }

  async function openAgain({ hadEditor, wasRecording }: Record<string, boolean>) {
    await app.startAgain();
    openedAt = performance.now();
    if (hadEditor) windows.openEditorWindow();
    // The launch bar offers what was recorded.
    if (wasRecording) windows.showRecorder();
    else if (!hadEditor) windows.ensureHudWindow();
    const window = windows.getMainWindow();
    // Shown earlier, the message would be covered by the window that opens.
    const stop = window?.on('show', () => {
      stop?.();
      void tell(
        'Quillary had to open its windows again.',
        'The browser behind them has ended unexpectedly. What was saved or recorded until then is still there.',
        window,
      );
    });
  }

  app.on('browser-lost', () => {
    if (isUnattendedExport(env)) {
      app.quit(1);
      return;
    }
    if (windows.isQuittingBySignal()) {
      // The same signal has ended the browser, too. Its windows could still refuse to close, but
      // they are gone in a moment.
      setImmediate(() => app.quit());
      return;
    }
    const isHopeless = performance.now() - openedAt < hopelessMs;
    const before = {
      hadEditor: windows.findEditorWindow() !== null,
      wasRecording: windows.isRecording(),
    };
    if (isHopeless) void giveUp();
    else openAgain(before).catch(giveUp);
  });
}
