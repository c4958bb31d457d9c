import { getBridge } from '../../../bridge/page';
import { pendingLiveTranscriber } from './pendingLiveTranscriber';

async function announceRecording(videoPath: string): Promise<void> {
  const transcriber = pendingLiveTranscriber.current;
  pendingLiveTranscriber.current = null;
  const transcript = await transcriber?.stop();
  await getBridge().quillary.recordingFinished({ videoPath, ...(transcript && { transcript }) });
}

/** Opens the editor on a stored recording; fails only when the editor can't be opened. */
export async function handOverRecording(
  videoPath: string,
  hideOverlayCursorByDefault: boolean,
): Promise<void> {
  const bridge = getBridge();
  const choose = () => bridge.setCurrentVideoPath(videoPath, { hideOverlayCursorByDefault });
  await choose()
    .catch(choose)
    .catch((error) => console.error('The recording could not be made the current video:', error));
  await announceRecording(videoPath).catch((error) =>
    console.error('The finished recording could not be announced:', error),
  );
  await bridge.switchToEditor();
}
