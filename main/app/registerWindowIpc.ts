import type { MainContext } from './context';

/** Channels that open the program's windows. */
export function registerWindowIpc({ ipc, windows }: MainContext): void {
  ipc.handle('quillary:open-home', () => {
    windows.openHomeWindow();
  });
  ipc.handle('quillary:show-recorder', () => windows.showRecorder());
}
