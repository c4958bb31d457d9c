import { getBridge } from '../../../bridge/page';
import type { RecordingPreferences } from '../../../bridge/records/settings';

const maxSize = { width: 3840, height: 2160 };
const usualSize = { width: 1920, height: 1080 };
const frameRate = 60;
const sampleRate = 48_000;
/** Beside what a computer plays, speech is quiet. */
const mixedMicrophoneGain = 1.4;
const microphoneBitrate = 128_000;
const mixedBitrate = 192_000;
const firstPictureLimitMs = 2000;

/** Everything that goes into the file of a screen recording. */
export interface RecordedStream {
  stream: MediaStream;
  width: number;
  height: number;
  /** Missing without sound. */
  audioBitsPerSecond?: number;
  /** The editor need not draw a pointer of its own. */
  isPointerInPicture: boolean;
  /** When the next picture comes, by `Date.now()`. */
  nextFrameAt(): Promise<number>;
  release(): void;
}

export interface SoundChoices
  extends Pick<RecordingPreferences, 'microphoneEnabled' | 'systemAudioEnabled'> {
  microphoneConstraints: MediaStreamConstraints;
  /** The recording waits for these, and goes on without the sound. */
  onMicrophoneRefused(): Promise<void>;
  onSystemAudioRefused(): Promise<void>;
}

async function openScreen(sourceId: string, choices: SoundChoices, showsPointer: boolean) {
  const open = (audio: boolean) =>
    getBridge().openDesktopStream(sourceId, {
      cursor: showsPointer ? 'always' : 'never',
      maxWidth: maxSize.width,
      maxHeight: maxSize.height,
      frameRate,
      audio,
    });
  if (!choices.systemAudioEnabled) return open(false);
  try {
    return await open(true);
  } catch {
    // When the source itself is at fault, this fails as well, and tells why.
    const silent = await open(false);
    await choices.onSystemAudioRefused();
    return silent;
  }
}

async function openMicrophone(choices: SoundChoices): Promise<MediaStream | null> {
  if (!choices.microphoneEnabled) return null;
  try {
    return await navigator.mediaDevices.getUserMedia(choices.microphoneConstraints);
  } catch {
    await choices.onMicrophoneRefused();
    return null;
  }
}

/**
 * One steady sound track. A recorder holds its pictures back until there is sound for them: it loses
 * them when a device takes its time to start, or is unplugged. Without an output device this graph
 * depends on none.
 */
function mixSound(system: MediaStreamTrack | undefined, microphone: MediaStreamTrack | undefined) {
  // With less time for each piece of sound, a busy machine makes it crackle.
  const options = { sampleRate, latencyHint: 'playback', sinkId: { type: 'none' } } as const;
  const graph = new AudioContext(options);
  const output = graph.createMediaStreamDestination();
  const connect = (track: MediaStreamTrack, volume: number) => {
    const gain = new GainNode(graph, { gain: volume });
    graph
      .createMediaStreamSource(new MediaStream([track]))
      .connect(gain)
      .connect(output);
  };
  if (system) connect(system, 1);
  if (microphone) connect(microphone, system ? mixedMicrophoneGain : 1);
  return {
    tracks: output.stream.getAudioTracks(),
    audioBitsPerSecond: system ? mixedBitrate : microphoneBitrate,
    close: () => void graph.close().catch(() => {}),
  };
}

/** A track doesn't tell its size before its first picture has come. */
async function measurePicture(track: MediaStreamTrack): Promise<{ width: number; height: number }> {
  const video = document.createElement('video');
  video.muted = true;
  video.srcObject = new MediaStream([track]);
  await new Promise((resolve) => {
    video.addEventListener('loadedmetadata', resolve);
    setTimeout(resolve, firstPictureLimitMs);
  });
  const { videoWidth: width, videoHeight: height } = video;
  video.srcObject = null;
  return width > 0 ? { width, height } : usualSize;
}

export async function openRecordedStream(
  sourceId: string,
  choices: SoundChoices,
  showsPointer: boolean,
): Promise<RecordedStream> {
  const opened: { release(): void }[] = [];
  const release = () => {
    for (const resource of opened.splice(0)) resource.release();
  };
  const keep = (stream: MediaStream) => {
    opened.push({
      release() {
        for (const track of stream.getTracks()) track.stop();
      },
    });
    return stream;
  };

  try {
    const { stream: screen, ...capture } = await openScreen(sourceId, choices, showsPointer);
    keep(screen);
    const [picture] = screen.getVideoTracks();
    if (!picture) throw new Error('Video track is not available.');
    const microphone = await openMicrophone(choices);
    if (microphone) keep(microphone);

    const [system] = screen.getAudioTracks();
    const [voice] = microphone?.getAudioTracks() ?? [];
    const sound = system || voice ? mixSound(system, voice) : null;
    if (sound) opened.push({ release: sound.close });
    return {
      stream: new MediaStream([picture, ...(sound?.tracks ?? [])]),
      ...(await measurePicture(picture)),
      ...(sound && { audioBitsPerSecond: sound.audioBitsPerSecond }),
      ...capture,
      release,
    };
  } catch (error) {
    release();
    throw error;
  }
}
