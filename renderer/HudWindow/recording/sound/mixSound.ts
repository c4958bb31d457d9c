import { MediaStreamTrackGenerator, MediaStreamTrackProcessor } from '../trackStreams';
import type { SoundRequest } from './sound.worker';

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
  const askAndWait = (request: SoundRequest) =>
    new Promise<void>((resolve) => {
      worker.addEventListener('message', () => resolve(), { once: true });
      ask(request);
    });
  let pausedAt = 0;
  const output = new MediaStreamTrackGenerator<'audio'>({ kind: 'audio' });
  ask({ name: 'open', output: output.writable }, output.writable);
  const tracks = new Set<MediaStreamTrack>();
  let isClosed = false;
  /** Both are lost together when the sound server goes. */
  let hasTold = false;

  async function openAgain({ reopen }: SoundSource): Promise<MediaStreamTrack | null> {
    for (;;) {
      await new Promise((resolve) => setTimeout(resolve, reopenAfterMs));
      if (isClosed) return null;
      const track = await reopen().catch(() => null);
      if (!track && !hasTold) onLost();
      hasTold = !track;
      if (track) return track;
    }
  }

  function connect(source: SoundSource, track: MediaStreamTrack, volume: number) {
    if (isClosed) {
      track.stop();
      return;
    }
    tracks.add(track);
    const options = { track, maxBufferSize: waitingPieces };
    const { readable: sound } = new MediaStreamTrackProcessor<'audio'>(options);
    ask({ name: 'add', sound, volume }, sound);
    track.addEventListener('ended', async () => {
      tracks.delete(track);
      const next = await openAgain(source);
      if (next) connect(source, next, volume);
    });
  }

  if (system) connect(system, system.track, 1);
  if (microphone) connect(microphone, microphone.track, system ? mixedMicrophoneGain : 1);
  return {
    track: output,
    audioBitsPerSecond: system ? mixedBitrate : microphoneBitrate,
    /**
     * Begins the sound with the film's first picture, which was taken at `startedAt` by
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
      for (const track of tracks) track.stop();
      output.stop();
      ask({ name: 'end' });
    },
  };
}
