/*
 * Records a microphone in the page and keeps the sound in memory until the take ends, then returns
 * it as one block of bytes with details of the device and the timing of its pieces. The device
 * starts opening before the recording does, so most steps hang on two promises, one for the stream
 * and one for the running recorder. Pausing, resuming and ending can come while these are pending;
 * flags hold the latest wish, and are looked at again once the promise has settled.
 */
import type { MicrophoneSidecarMetadata } from '../../../../bridge/records/microphoneSidecar';
import { RecordingClock } from '../RecordingClock';
import { type ChunkTiming, createChunkTiming } from './chunkTiming';

const partMs = 250;
const format = { mimeType: 'audio/webm;codecs=opus', audioBitsPerSecond: 128_000 };

export interface MicrophoneTrack {
  data: Uint8Array;
  metadata: MicrophoneSidecarMetadata;
}

/** A track of its own, for a recording whose helper program can't record the microphone. */
interface FallbackMicrophone {
  /**
   * `startedAt` is when the take's first picture came, by `performance.now()`. The device may need a
   * moment longer.
   */
  start(startedAt: number): void;
  pause(): void;
  resume(): void;
  /** Null when nothing was recorded. */
  stop(): Promise<MicrophoneTrack | null>;
  /** Keeps nothing. */
  cancel(): void;
}

interface Running {
  recorder: MediaRecorder;
  timing: ChunkTiming;
  /** How much of the take had passed. */
  startDelayMs: number;
}

const settingNames = [
  'autoGainControl',
  'channelCount',
  'deviceId',
  'echoCancellation',
  'groupId',
  'noiseSuppression',
  'sampleRate',
  'sampleSize',
] as const;

/**
 * Settings that the browser doesn't report are left out instead of being stored as undefined.
 */
function describeTrack(track: MediaStreamTrack): Record<string, unknown> {
  const settings = track.getSettings();
  return {
    trackId: track.id,
    trackLabel: track.label,
    trackEnabled: track.enabled,
    trackMuted: track.muted,
    trackReadyState: track.readyState,
    ...Object.fromEntries(
      settingNames.filter((name) => name in settings).map((name) => [name, settings[name]]),
    ),
  };
}

async function describeMicrophone(
  stream: MediaStream,
): Promise<Pick<MicrophoneSidecarMetadata, 'mediaTrackSettings' | 'audioInputDevices'>> {
  const [track] = stream.getAudioTracks();
  // A failure here costs only the list of devices, not the recorded sound.
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  return {
    ...(track && { mediaTrackSettings: describeTrack(track) }),
    audioInputDevices: devices
      .filter(({ kind }) => kind === 'audioinput')
      .map(({ deviceId, groupId, label }) => ({ deviceId, ...(groupId && { groupId }), label })),
  };
}

/** Opens the device at once, so that it is ready when the recording starts. */
export function openFallbackMicrophone(
  constraints: MediaStreamConstraints,
  onFailure: (error: unknown) => void,
): FallbackMicrophone {
  const opening = navigator.mediaDevices.getUserMedia(constraints);
  // A failure is reported when the recording starts.
  opening.catch(() => {});
  const take = new RecordingClock();
  const parts: Blob[] = [];
  // Null until the start and after a failure, so pausing or ending then finds no recorder and does
  // nothing to one.
  let running: Promise<Running | null> = Promise.resolve(null);
  let isPaused = false;
  let isEnded = false;

  // While the device is still opening, this waits and then stops its tracks; if opening failed,
  // there is nothing to stop.
  const release = () =>
    opening.then(
      (stream) => {
        for (const track of stream.getTracks()) track.stop();
      },
      () => {},
    );

  async function begin(): Promise<Running | null> {
    const stream = await opening;
    // The take may have ended while the device was opening; no recorder is made then.
    if (isEnded) return null;
    const recorder = new MediaRecorder(stream, format);
    const timing = createChunkTiming();
    recorder.addEventListener('dataavailable', ({ data }) => {
      // Empty pieces are dropped, so that an empty `parts` at the end means no sound at all.
      if (data.size === 0) return;
      parts.push(data);
      timing.addChunk(data.size);
    });
    const startDelayMs = take.elapsed(performance.now());
    recorder.start(partMs);
    // A pause that came during opening is made up for here. The callback waiting in `pause` then
    // finds the recorder paused already and leaves the timing alone.
    if (isPaused) {
      recorder.pause();
      timing.pause();
    }
    return { recorder, timing, startDelayMs };
  }

  async function end(): Promise<Running | null> {
    // Set before the wait, so that a `begin` still waiting for the device gives up, and its
    // failure is no longer reported.
    isEnded = true;
    const current = await running;
    // Closes a pause that is still open, which would otherwise have no end in the metadata.
    current?.timing.resume();
    // The recorder has stopped already when the device was unplugged.
    if (current && current.recorder.state !== 'inactive') {
      // The recorder sends its last piece before `stop`, so `parts` is complete after this wait.
      const stopped = new Promise((resolve) => {
        current.recorder.addEventListener('stop', resolve);
      });
      current.recorder.stop();
      await stopped;
    }
    return current;
  }

  return {
    start(startedAt) {
      take.reset(startedAt);
      running = begin().catch((error: unknown) => {
        void release();
        if (!isEnded) onFailure(error);
        return null;
      });
    },
    pause() {
      isPaused = true;
      take.markPause(performance.now());
      void running.then((current) => {
        if (!isPaused || current?.recorder.state !== 'recording') return;
        current.recorder.pause();
        current.timing.pause();
      });
    },
    resume() {
      isPaused = false;
      take.closePause(performance.now());
      void running.then((current) => {
        if (isPaused || current?.recorder.state !== 'paused') return;
        current.timing.resume();
        current.recorder.resume();
      });
    },
    async stop() {
      const current = await end();
      const stream = await opening.catch(() => null);
      // Comes before the release, after which the track would be described as ended.
      const description = stream ? await describeMicrophone(stream) : {};
      await release();
      if (!current || parts.length === 0) return null;
      const { timing, startDelayMs } = current;
      return {
        data: new Uint8Array(await new Blob(parts).arrayBuffer()),
        metadata: {
          startDelayMs,
          requestedConstraints: constraints,
          ...description,
          mediaRecorder: { ...format, timesliceMs: partMs },
          chunkEvents: timing.chunkEvents,
          pauseIntervals: timing.pauseIntervals,
        },
      };
    },
    cancel() {
      void end().then(release);
    },
  };
}
