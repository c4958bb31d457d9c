import { getBridge } from '../../../bridge/page';
import type { CaptureSource } from '../../../bridge/records/recording';
import { resolveBrowserCaptureSource } from './chooseRecordingSource';
import { createStreamRecorder, type StreamRecorder } from './createStreamRecorder';
import type { FrameTime } from './noticeFirstFrame';
import { openRecordedStream, type SoundChoices } from './openRecordedStream';
import { screenRecorderBitrate, screenRecorderMimeCandidates } from './recorderFormats';

export interface ScreenRecorder
  extends Pick<StreamRecorder, 'stop' | 'cancel'>,
    Record<'pause' | 'resume', () => void | Promise<void>> {
  /** Another program records. It goes on until `stop` has settled, which then tells everybody. */
  isHelper?: boolean;
  isPointerInPicture: boolean;
  /** `name` is the file's without its extension. */
  start(name: string): void | Promise<void>;
  /** When the film's first picture was taken, by `Date.now()`; it comes after this is asked. */
  nextFrameAt(): Promise<number>;
  /** When a camera took a frame, by `Date.now()`. Without this it counts when the frame arrived. */
  takenAt?(frame: FrameTime): number;
  /**
   * Stores what may come after the editor has opened; answers whether the editor has to look for it.
   */
  storeCompanions?(videoPath: string, durationMs: number): Promise<boolean>;
}

/** Opens what the launch bar records by itself; nothing is recorded before the recorder starts. */
export async function openScreenRecorder(
  selected: CaptureSource,
  sound: SoundChoices,
  onEnded: (reason?: string) => void,
  showsPointer = false,
): Promise<ScreenRecorder> {
  const { id } = await resolveBrowserCaptureSource(selected);
  if (/^(screen|window):fallback:/.test(id)) {
    throw new Error('Selected display is not available for browser capture on this system.');
  }
  if (!showsPointer) {
    await getBridge()
      .hideOsCursor()
      .catch(() => {});
  }
  const recorded = await openRecordedStream(id, sound, showsPointer);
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
