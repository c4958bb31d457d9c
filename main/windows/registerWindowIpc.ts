/*
 * Lets pages open the home window, show the recorder, or end an unattended export, which prints
 * its outcome and quits.
 */
import type { AppWindows } from './appWindows';
import { isUnattendedExport } from './editor/editorWindowQuery';
import { tellExportOutcome } from './tellExportOutcome';
import type { WindowContext } from './windowContext';

/** Channels that open the program's windows, or end with them. */
export function registerWindowIpc({
  ipc,
  windows,
  shell,
}: Pick<WindowContext, 'ipc' | 'shell'> & { windows: AppWindows }): void {
  ipc.handle('quillary:open-home', () => {
    windows.openHomeWindow();
  });
  ipc.handle('quillary:show-recorder', () => windows.showRecorder());
  ipc.on('end-unattended-export', (_, isSaved) => {
    // In a program with a user the message does nothing.
    if (!isUnattendedExport(shell.env)) return;
    // Only a literal `true` counts as saved; anything else gives exit code 1.
    tellExportOutcome(shell.env.QUILLARY_SMOKE_EXPORT_OUTPUT ?? '', isSaved === true);
    shell.app.quit(isSaved === true ? 0 : 1);
  });
}
