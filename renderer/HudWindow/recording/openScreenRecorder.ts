import { getBridge } from '../../../bridge/page';
import type { CaptureSource, PictureArea } from '../../../bridge/records/recording';
import { say } from '../../locales/say';
import { BrowserRecorder } from './BrowserRecorder';
import { resolveBrowserCaptureSource } from './chooseRecordingSource';
import { createStreamRecorder, type StreamRecorder } from './createStreamRecorder';
import type { FrameTime } from './followCamera';
import { openRecordedStream, type SoundChoices } from './openRecordedStream';
import {
  pickRecorderMimeType,
  screenRecorderBitrate,
  screenRecorderMimeCandidates,
} from './recorderFormats';
import { TakeRecorder } from './take/TakeRecorder';

const usualSize = { width: 1920, height: 1080 };

export interface ScreenRecorder
  extends Pick<StreamRecorder, 'stop' | 'throwAway' | 'cancel'>,
    Record<'pause' | 'resume', () => void | Promise<void>> {
  /**
   * A helper program records until `stop` has settled. The main process knows its state without
   * being told.
   */
  isHelper?: boolean;
  isPointerInPicture: boolean;
  /**
   * The name of a take that has a file already, without its extension. Other takes get the name
   * that `start` is called with.
   */
  name?: string;
  /** `name` is the file's without its extension. */
  start(name: string): void | Promise<void>;
  /**
   * Waits for the take's first picture, and answers when it was taken, by `Date.now()`. A picture
   * that comes a little after `since` counts as taken then, so that the sound since then is kept.
   */
  nextFrameAt(since?: number): Promise<number>;
  /** Of a window whose picture has room for its shadow; null when it has none after all. */
  findWindowArea?(): PictureArea | null;
  /** When a camera took a frame, by `Date.now()`. Without this it counts when the frame arrived. */
  takenAt?(frame: FrameTime): number;
  /**
   * Stores what may come after the editor has opened; answers whether the editor has to look for it.
   */
  storeSidecars?(videoPath: string, durationMs: number): Promise<boolean>;
}

async function openRecorder(
  sourceId: string,
  sound: SoundChoices,
  onEnded: (reason?: string) => void,
  showsPointer: boolean,
  signal?: AbortSignal,
): Promise<ScreenRecorder> {
  const recorded = await openRecordedStream(sourceId, sound, showsPointer, signal);
  try {
    const { stream, size, audioBitsPerSecond, finish, release, ...rest } = recorded;
    const { pauseSound, resumeSound, keepColors, hasShadowRoom, pictureLost, ...capture } = rest;
    const { width, height } = size ?? usualSize;
    const bitrates = {
      videoBitsPerSecond: screenRecorderBitrate(width, height),
      ...(audioBitsPerSecond && { audioBitsPerSecond }),
    };
    const take = size && (await TakeRecorder.open(stream, { ...size, ...bitrates, hasShadowRoom }));
    if (take) keepColors();
    const openBrowserRecorder = () => {
      const mimeType = pickRecorderMimeType(screenRecorderMimeCandidates);
      return new BrowserRecorder(new MediaRecorder(stream, { mimeType, ...bitrates }));
    };
    const recorder = createStreamRecorder(stream, take ?? openBrowserRecorder(), {
      lost: pictureLost.then(() => say('launch.permissions.noPictureSent')),
      finish,
      release,
      onEnded,
    });
    return {
      ...recorder,
      ...capture,
      findWindowArea: () => take?.windowArea ?? null,
      async pause() {
        await pauseSound();
        recorder.pause();
      },
      resume() {
        recorder.resume();
        resumeSound();
      },
    };
  } catch (error) {
    recorded.release();
    throw error;
  }
}

/** Opens what the launch bar records by itself; nothing is recorded before the recorder starts. */
export async function openScreenRecorder(
  selected: CaptureSource,
  sound: SoundChoices,
  onEnded: (reason?: string) => void,
  showsPointer = false,
  /** Closes the desktop's question. */
  signal?: AbortSignal,
): Promise<ScreenRecorder> {
  const { id } = await resolveBrowserCaptureSource(selected);
  if (/^(screen|window):fallback:/.test(id)) {
    throw new Error(say('launch.permissions.displayUnavailable'));
  }
  const recorder = await openRecorder(id, sound, onEnded, showsPointer, signal);
  if (showsPointer) return recorder;

  const bridge = getBridge();
  let isPointerHidden = false;
  return {
    ...recorder,
    async start(name) {
      isPointerHidden = true;
      await bridge.hideOsCursor().catch(() => {});
      await recorder.start(name);
    },
    cancel() {
      recorder.cancel();
      // Windows shows its pointer again when it hears that nothing is recorded.
      if (isPointerHidden) bridge.setRecordingState(false).catch(() => {});
    },
  };
}
