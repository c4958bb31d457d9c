import { getBridge } from '../../../bridge/page';
import type { LiveTranscript } from '../../../bridge/records/cloud';
import type { RecordingSession } from '../../../bridge/records/recording';
import { pendingLiveTranscriber } from './pendingLiveTranscriber';

/** The text of what was said in the finished recording; undefined when there is none. */
export async function takeLiveTranscript(): Promise<LiveTranscript | undefined> {
  const transcriber = pendingLiveTranscriber.current;
  pendingLiveTranscriber.current = null;
  return transcriber?.stop().catch(() => undefined);
}

/** Opens the editor on a stored recording; fails only when the editor can't be opened. */
export async function handOverRecording(
  videoPath: string,
  look: Pick<RecordingSession, 'hideOverlayCursorByDefault' | 'windowArea'>,
): Promise<void> {
  const bridge = getBridge();
  const options = { ...look, isNewRecording: true };
  const choose = () => bridge.setCurrentVideoPath(videoPath, options);
  await choose()
    .catch(choose)
    .catch((error) => console.error('The recording could not be made the current video:', error));
  await bridge.switchToEditor();
}

/**
 * To be called once every file of the recording is complete, because the recording may be sent to
 * the online service now.
 */
export async function announceRecording(
  videoPath: string,
  transcript: LiveTranscript | undefined,
): Promise<void> {
  await getBridge()
    .quillary.recordingFinished({ videoPath, ...(transcript && { transcript }) })
    .catch((error) => console.error('The finished recording could not be announced:', error));
}
