import type { MainContext } from '../app/context';

const noHelper = {
  success: false,
  message: 'This way of recording is not available yet.',
} as const;
const notActive = {
  success: false,
  message: 'No native screen recording is active.',
} as const;

/**
 * Capturing through a program of its own, as macOS and Windows need it. There is none yet: the
 * launch bar records by itself wherever it can.
 */
export function registerHelperRouteIpc({ ipc, shell: { platform } }: MainContext): void {
  const hasHelper = platform === 'darwin' || platform === 'win32';
  ipc.handle('start-native-screen-recording', () =>
    hasHelper
      ? noHelper
      : { success: false, message: 'Native screen recording is only available on macOS.' },
  );
  ipc.handle('pause-native-screen-recording', () => notActive);
  ipc.handle('resume-native-screen-recording', () => notActive);
  ipc.handle('stop-native-screen-recording', () => notActive);
  ipc.handle('recover-native-screen-recording', () =>
    platform === 'darwin'
      ? {
          success: false,
          message: 'No recoverable native macOS recording output was found.',
        }
      : {
          success: false,
          message: 'Native screen recording recovery is only available on macOS.',
        },
  );
  ipc.handle('get-last-native-capture-diagnostics', () => ({ success: true, diagnostics: null }));
  ipc.handle('is-native-windows-capture-available', () => ({ available: false }));
  ipc.handle('mux-native-windows-recording', () => noHelper);
  ipc.handle('start-ffmpeg-recording', () => noHelper);
  ipc.handle('stop-ffmpeg-recording', () => ({
    success: false,
    message: 'No FFmpeg recording is active.',
  }));
  // Only a recording of such a program has its microphone in a file of its own.
  ipc.handle('store-microphone-sidecar', () => ({ ...noHelper, error: noHelper.message }));
  ipc.handle('get-system-cursor-assets', () => ({ success: true, cursors: {} }));
}
