/*
 * Listens for the crash of a window's page, asks the user in a dialog and then reloads the page or
 * destroys the window. Dismissing the dialog counts as Close. Whether a recording is running is
 * asked at the moment of the crash, not when the listener is set.
 */
import type { Shell, ShellWindow } from '../../shell';
import { say } from '../texts/say';

/** Tells the user that a window's page has died, and lets him start it again. */
export function recoverFromCrashes(
  { dialogs }: Pick<Shell, 'dialogs'>,
  window: ShellWindow,
  isRecording = () => false,
): void {
  window.page.on('crashed', async ({ reason }) => {
    console.error(`[windows] The page of window ${window.id} has stopped:`, reason);
    if (window.isDestroyed()) return;
    const answer = await dialogs.showMessageBox({
      kind: 'error',
      title: 'Quillary',
      message: say('This window has stopped working.'),
      detail: isRecording()
        ? say('The recording is saved up to this moment. Reload the window to open it.')
        : say('Reload it to go on from what was last saved.'),
      buttons: [say('Reload'), say('Close')],
      defaultId: 0,
      cancelId: 1,
      parent: window,
    });
    // The window may have gone while the dialog was open.
    if (window.isDestroyed()) return;
    if (answer === 0) window.page.reload();
    else window.destroy();
  });
}
