import type { MainContext } from './context';
import { isUnattendedExport } from './editorWindowQuery';

/** Channels that open the program's windows, or end with them. */
export function registerWindowIpc({ ipc, windows, shell }: MainContext): void {
  ipc.handle('quillary:open-home', () => {
    windows.openHomeWindow();
  });
  ipc.handle('quillary:show-recorder', () => windows.showRecorder());
  ipc.on('end-unattended-export', (_, isSaved) => {
    if (isUnattendedExport(shell.env)) shell.app.quit(isSaved === true ? 0 : 1);
  });
}
