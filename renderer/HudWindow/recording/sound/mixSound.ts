import { MediaStreamTrackGenerator, MediaStreamTrackProcessor } from '../trackStreams';
import type { SoundNews, SoundRequest } from './sound.worker';

/** Speech is quiet in comparison with what a computer plays, so it is made louder. */
const mixedMicrophoneGain = 1.4;
const microphoneBitrate = 128_000;
const mixedBitrate = 192_000;
const reopenAfterMs = 1000;
/**
 * How many pieces of sound can wait while a busy machine gives the thread no time. Most are 10 ms
 * long.
 */
const waitingPieces = 500;

export interface SoundSource {
  track: MediaStreamTrack;
  /** Fails as long as the device, or the system's sound server, is away. */
  reopen(): Promise<MediaStreamTrack>;
}

interface SoundSources {
  system: SoundSource | null;
  microphone: SoundSource | null;
  /** Sound is missing from now on, and may come back. */
  onLost(): void;
}

/**
 * One steady sound track. A recorder holds its pictures back until there is sound for them: it loses
 * them when a device takes its time to start, or is unplugged. The browser's own mixer would do that
 * too, but it delays the sound by an unknown time.
 */
export function mixSound({ system, microphone, onLost }: SoundSources) {
  const worker = new Worker(new URL('./sound.worker.ts', import.meta.url), { type: 'module' });
  const ask = (request: SoundRequest, ...moved: Transferable[]) =>
    worker.postMessage(request, moved);
  /** The answers come in the order of the questions. */
  const waiting: (() => void)[] = [];
  const askAndWait = (request: SoundRequest) =>
    new Promise<void>((resolve) => {
      waiting.push(resolve);
      ask(request);
    });
  let pausedAt = 0;
  const output = new MediaStreamTrackGenerator<'audio'>({ kind: 'audio' });
  ask({ name: 'open', output: output.writable }, output.writable);
  /** Each by its number, with what to do when it sends nothing any more. */
  const devices = new Map<number, { track: MediaStreamTrack; replace(): void }>();
  let lastDevice = 0;
  let isClosed = false;
  /** The user is told once when both are lost together, as when the sound server goes. */
  const missing = new Set<SoundSource>();

  worker.addEventListener('message', ({ data }: MessageEvent<SoundNews>) => {
    if (data.name === 'done') waiting.shift()?.();
    else devices.get(data.device)?.replace();
  });

  async function openAgain(source: SoundSource): Promise<MediaStreamTrack | null> {
    // Only another output may have become the default, which is there at once.
    for (let waitMs = 0; ; waitMs = reopenAfterMs) {
      await new Promise((resolve) => setTimeout(resolve, waitMs));
      if (isClosed) return null;
      const track = await source.reopen().catch(() => null);
      if (track) {
        missing.delete(source);
        return track;
      }
      if (waitMs === 0) continue;
      if (missing.size === 0) onLost();
      missing.add(source);
    }
  }

  function connect(source: SoundSource, track: MediaStreamTrack, volume: number) {
    if (isClosed) {
      track.stop();
      return;
    }
    const device = ++lastDevice;
    const replace = async () => {
      if (!devices.delete(device)) return;
      track.stop();
      const next = await openAgain(source);
      if (next) connect(source, next, volume);
    };
    devices.set(device, { track, replace });
    track.addEventListener('ended', replace);
    if (track.readyState === 'ended') {
      // It was unplugged right after it was opened.
      void replace();
      return;
    }
    const options = { track, maxBufferSize: waitingPieces };
    const { readable: sound } = new MediaStreamTrackProcessor<'audio'>(options);
    ask({ name: 'add', sound, volume, device }, sound);
  }

  if (system) connect(system, system.track, 1);
  if (microphone) connect(microphone, microphone.track, system ? mixedMicrophoneGain : 1);
  return {
    track: output,
    audioBitsPerSecond: system ? mixedBitrate : microphoneBitrate,
    /**
     * Begins the sound with the take's first picture, which was taken at `startedAt` by
     * `Date.now()`.
     */
    start: (startedAt: number) => ask({ name: 'start', startedAt }),
    /** Settles when the recorder has all that was heard until now: sound takes its time. */
    finish: () => askAndWait({ name: 'finish' }),
    /** To be awaited right before the recorder is paused. */
    async pause() {
      await askAndWait({ name: 'pause' });
      pausedAt = performance.now();
    },
    /** To be called right after the recorder goes on. */
    resume: () => ask({ name: 'resume', pausedMs: performance.now() - pausedAt }),
    close() {
      isClosed = true;
      for (const { track } of devices.values()) track.stop();
      output.stop();
      ask({ name: 'end' });
    },
  };
}
