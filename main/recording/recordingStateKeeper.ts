/*
 * Switches everything that must accompany a recording on and off. Each change first releases what
 * the previous one acquired, then steers the cursor telemetry, and last tells the windows and the
 * listener. A page that goes away takes the same path as a normal end.
 */
import type { ShellWindow, Unsubscribe } from '../../shell';
import type { MainContext } from '../context';
import { onPageGone } from '../ground/pageBelongings';
import { say } from '../texts/say';
import { clampEpochMs } from './cursor/clampEpochMs';
import type { CursorTelemetry } from './cursor/cursorTelemetry';
import { followRecordedScreen } from './followRecordedScreen';

export type RecordingStateListener = (isRecording: boolean, sourceName: string) => void;

/** Answers the function that is called when a window begins or ends a recording. */
export function createRecordingStateKeeper(
  { ipc, shell, activeMedia }: MainContext,
  telemetry: Pick<CursorTelemetry, 'startTelemetry' | 'stopTelemetry'>,
  onRecordingState: RecordingStateListener,
): (window: ShellWindow, isRecording: boolean, startedAt?: number) => void {
  // Belongs to the current recording only and is empty between recordings.
  let endings: Unsubscribe[] = [];

  function begin(window: ShellWindow) {
    const end = () => setRecordingState(window, false);
    endings = [
      // The screen saver would be in the picture.
      shell.app.blockPowerSave('Recording the screen'),
      // A page that is closed or reloaded can't report that its recording has stopped.
      onPageGone(window, end),
      followRecordedScreen(shell, activeMedia, (isLost) =>
        ipc.send(window, 'recorded-screen-lost', isLost),
      ),
    ];
  }

  function setRecordingState(window: ShellWindow, isRecording: boolean, startedAt?: number) {
    // This also runs on a start, so two starts in a row don't leave a second power block or page
    // watcher behind.
    for (const end of endings) end();
    endings = [];
    if (isRecording) begin(window);
    // A telemetry failure is only logged, so the windows and the listener still learn of the new
    // state.
    try {
      if (isRecording) telemetry.startTelemetry(clampEpochMs(startedAt));
      else telemetry.stopTelemetry();
    } catch (error) {
      console.error('The cursor telemetry could not follow the recording:', error);
    }
    const sourceName = activeMedia.selectedSource?.name ?? say('Screen');
    ipc.broadcast('recording-state-changed', { recording: isRecording, sourceName });
    onRecordingState(isRecording, sourceName);
  }

  return setRecordingState;
}
