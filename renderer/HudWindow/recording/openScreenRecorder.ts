import { getBridge } from '../../../bridge/page';
import type { CaptureSource } from '../../../bridge/records/recording';
import { resolveBrowserCaptureSource } from './chooseRecordingSource';
import { createStreamRecorder, type StreamRecorder } from './createStreamRecorder';
import { openRecordedStream, type SoundChoices } from './openRecordedStream';
import { screenRecorderBitrate, screenRecorderMimeCandidates } from './recorderFormats';

export interface ScreenRecorder extends StreamRecorder {
  isPointerInPicture: boolean;
  /** When the next picture is recorded, by `Date.now()`. */
  nextFrameAt(): Promise<number>;
}

/** Opens what the launch bar records by itself; nothing is recorded before the recorder starts. */
export async function openScreenRecorder(
  selected: CaptureSource,
  sound: SoundChoices,
  onEnded: (reason?: string) => void,
): Promise<ScreenRecorder> {
  const { id } = await resolveBrowserCaptureSource(selected);
  if (/^(screen|window):fallback:/.test(id)) {
    throw new Error('Selected display is not available for browser capture on this system.');
  }
  await getBridge()
    .hideOsCursor()
    .catch(() => {});
  const recorded = await openRecordedStream(id, sound);
  try {
    const { stream, width, height, audioBitsPerSecond, release, ...capture } = recorded;
    const recorder = createStreamRecorder(stream, {
      mimeCandidates: screenRecorderMimeCandidates,
      videoBitsPerSecond: screenRecorderBitrate(width, height),
      ...(audioBitsPerSecond && { audioBitsPerSecond }),
      release,
      onEnded,
    });
    return { ...recorder, ...capture };
  } catch (error) {
    recorded.release();
    throw error;
  }
}
