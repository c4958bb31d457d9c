import type { MainContext } from '../context';
import type { RecordingStateListener } from '../recording/recordingStateKeeper';
import type { Tray } from './tray';

/** What the program's own windows and icons do when a recording starts or stops. */
export function createRecordingStateHandler(
  { windows }: MainContext,
  tray: Tray,
): RecordingStateListener {
  return function handleRecordingStateChange(isRecording, sourceName) {
    windows.setHudRecordingLayout(isRecording);
    tray.createTray();
    tray.updateTrayMenu(isRecording ? sourceName : null);
    if (isRecording) windows.refreshHudMousePassthrough();
    else windows.focusAppWindow(windows.getMainWindow());
  };
}
