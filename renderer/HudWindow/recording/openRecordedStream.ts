import { getBridge } from '../../../bridge/page';
import type { RecordingPreferences } from '../../../bridge/records/settings';
import type { FrameTime } from './followCamera';
import { isRefusal } from './isRefusal';
import { mixSound, type SoundSource } from './sound/mixSound';

const maxSize = { width: 3840, height: 2160 };
const frameRate = 60;
const firstPictureLimitMs = 2000;

interface PictureSize {
  width: number;
  height: number;
}

/** Everything that goes into the file of a screen recording. */
interface RecordedStream {
  stream: MediaStream;
  /** The size of the pictures; null for a window that hasn't had one yet. */
  size: PictureSize | null;
  /** Missing without sound. */
  audioBitsPerSecond?: number;
  /** True when the recording shows the pointer, so that the editor doesn't draw one. */
  isPointerInPicture: boolean;
  /** Whether it may be a window with the room for its shadow, in black. */
  hasShadowRoom: boolean;
  /** When the next picture was taken, by `Date.now()`. None is handed on before this is asked. */
  nextFrameAt(since?: number): Promise<number>;
  /** Settles when no pictures come any more, right before the stream ends for that. */
  pictureLost: Promise<void>;
  /** The pictures' colours aren't corrected from now on. */
  keepColors(): void;
  takenAt(frame: FrameTime): number;
  /** Settles when all that was heard until now has been recorded. */
  finish(): Promise<void>;
  /** To be awaited right before the recorder is paused. */
  pauseSound(): Promise<void>;
  /** To be called right after the recorder goes on. */
  resumeSound(): void;
  release(): void;
}

export interface SoundChoices
  extends Pick<RecordingPreferences, 'microphoneEnabled' | 'systemAudioEnabled'> {
  microphoneConstraints: MediaStreamConstraints;
  /**
   * These are called when a sound is refused. The recording waits until they settle, and goes on
   * without the sound.
   */
  onMicrophoneRefused(): Promise<void>;
  onSystemAudioRefused(): Promise<void>;
  /** The recording goes on, and the sound comes back as soon as it can. */
  onSoundLost(): void;
}

async function openScreen(
  sourceId: string,
  choices: SoundChoices,
  showsPointer: boolean,
  signal?: AbortSignal,
) {
  const open = (audio: boolean) =>
    getBridge().openDesktopStream(sourceId, {
      cursor: showsPointer ? 'always' : 'never',
      maxWidth: maxSize.width,
      maxHeight: maxSize.height,
      frameRate,
      audio,
      signal,
    });
  if (!choices.systemAudioEnabled) return open(false);
  try {
    return await open(true);
  } catch (error) {
    if (isRefusal(error)) throw error;
    // When the source itself is at fault, this fails as well, and tells why.
    const silent = await open(false);
    await choices.onSystemAudioRefused();
    return silent;
  }
}

async function openMicrophone(choices: SoundChoices): Promise<SoundSource | null> {
  if (!choices.microphoneEnabled) return null;
  async function open() {
    const stream = await navigator.mediaDevices.getUserMedia(choices.microphoneConstraints);
    return stream.getAudioTracks()[0]!;
  }
  try {
    return { track: await open(), reopen: open };
  } catch {
    await choices.onMicrophoneRefused();
    return null;
  }
}

/** A track doesn't tell its size before its first picture has come. */
async function measurePicture(track: MediaStreamTrack): Promise<PictureSize | null> {
  const video = document.createElement('video');
  video.muted = true;
  video.srcObject = new MediaStream([track]);
  await new Promise((resolve) => {
    video.addEventListener('loadedmetadata', resolve);
    setTimeout(resolve, firstPictureLimitMs);
  });
  const { videoWidth: width, videoHeight: height } = video;
  video.srcObject = null;
  return width > 0 ? { width, height } : null;
}

export async function openRecordedStream(
  sourceId: string,
  choices: SoundChoices,
  showsPointer: boolean,
  signal?: AbortSignal,
): Promise<RecordedStream> {
  const opened: { release(): void }[] = [];
  const release = () => {
    for (const resource of opened.splice(0)) resource.release();
  };
  const keep = (track: MediaStreamTrack) => opened.push({ release: () => track.stop() });

  try {
    const {
      stream: screen,
      reopenSound,
      hold,
      nextFrameAt,
      ...capture
    } = await openScreen(sourceId, choices, showsPointer, signal);
    screen.getTracks().forEach(keep);
    const [picture] = screen.getVideoTracks();
    if (!picture) throw new Error('Video track is not available.');
    const microphone = await openMicrophone(choices);
    if (microphone) keep(microphone.track);

    const [systemTrack] = screen.getAudioTracks();
    const system = systemTrack ? { track: systemTrack, reopen: reopenSound } : null;
    const sound =
      system || microphone ? mixSound({ system, microphone, onLost: choices.onSoundLost }) : null;
    if (sound) opened.push({ release: sound.close });
    const size = await measurePicture(picture);
    await hold();
    return {
      stream: new MediaStream([picture, ...(sound ? [sound.track] : [])]),
      size,
      ...(sound && { audioBitsPerSecond: sound.audioBitsPerSecond }),
      ...capture,
      async nextFrameAt(since) {
        const takenAt = await nextFrameAt(since);
        sound?.start(takenAt);
        return takenAt;
      },
      finish: async () => sound?.finish(),
      pauseSound: async () => sound?.pause(),
      resumeSound: () => sound?.resume(),
      release,
    };
  } catch (error) {
    release();
    throw error;
  }
}
