const sampleRate = 48_000;
/** Beside what a computer plays, speech is quiet. */
const mixedMicrophoneGain = 1.4;
const microphoneBitrate = 128_000;
const mixedBitrate = 192_000;
const reopenAfterMs = 1000;

export interface SoundSource {
  track: MediaStreamTrack;
  /** Fails as long as the device, or the system's sound server, is away. */
  reopen(): Promise<MediaStreamTrack>;
}

export interface SoundSources {
  system: SoundSource | null;
  microphone: SoundSource | null;
  /** Sound is missing from now on, and may come back. */
  onLost(): void;
}

/**
 * One steady sound track. A recorder holds its pictures back until there is sound for them: it loses
 * them when a device takes its time to start, or is unplugged. Without an output device this graph
 * depends on none.
 */
export function mixSound({ system, microphone, onLost }: SoundSources) {
  // With less time for each piece of sound, a busy machine makes it crackle.
  const options = { sampleRate, latencyHint: 'playback', sinkId: { type: 'none' } } as const;
  const graph = new AudioContext(options);
  const output = graph.createMediaStreamDestination();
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
    const gain = new GainNode(graph, { gain: volume });
    const input = graph.createMediaStreamSource(new MediaStream([track]));
    input.connect(gain).connect(output);
    // Its silence stays connected: without any input the track would have a hole.
    track.addEventListener('ended', async () => {
      tracks.delete(track);
      const next = await openAgain(source);
      if (next) connect(source, next, volume);
    });
  }

  if (system) connect(system, system.track, 1);
  if (microphone) connect(microphone, microphone.track, system ? mixedMicrophoneGain : 1);
  return {
    tracks: output.stream.getAudioTracks(),
    audioBitsPerSecond: system ? mixedBitrate : microphoneBitrate,
    close() {
      isClosed = true;
      for (const track of tracks) track.stop();
      void graph.close().catch(() => {});
    },
  };
}
