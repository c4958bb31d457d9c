import { HeardSound } from './HeardSound';
import workletUrl from './mixer.worklet?worker&url';

/** Exports have the same rate. */
const SAMPLE_RATE = 48_000;
const STEREO: AudioWorkletNodeOptions = {
  channelCount: 2,
  channelCountMode: 'explicit',
  outputChannelCount: [2],
};
/** A silent device keeps a laptop awake. */
const IDLE_MS = 10_000;

/**
 * Plays all sounds of the preview together as exports mix them: faded where a piece begins or ends,
 * and turned down before they are too loud together.
 */
export class SoundMixer {
  private readonly sources = new WeakMap<HTMLMediaElement, MediaElementAudioSourceNode>();
  private readonly playing = new Set<HTMLMediaElement>();
  private idleTimer: ReturnType<typeof setTimeout> | undefined;

  private constructor(
    readonly context: AudioContext,
    /** All that is heard. */
    readonly output: AudioNode,
  ) {
    this.rest();
  }

  static async open(): Promise<SoundMixer> {
    const context = new AudioContext({ sampleRate: SAMPLE_RATE, latencyHint: 'interactive' });
    await context.audioWorklet.addModule(workletUrl);
    const limiter = new AudioWorkletNode(context, 'limiter', STEREO);
    limiter.connect(context.destination);
    return new SoundMixer(context, limiter);
  }

  createGain(volume: number): GainNode {
    const gain = new GainNode(this.context, { gain: volume });
    gain.connect(this.output);
    return gain;
  }

  /**
   * Sends an element's sound through the mixer until the signal comes, after which the element stays
   * silent: browsers can't give it back its own output.
   */
  connect(element: HTMLMediaElement, gain: GainNode, signal: AbortSignal): HeardSound {
    const source = this.sources.get(element) ?? this.context.createMediaElementSource(element);
    this.sources.set(element, source);
    const start = () => {
      clearTimeout(this.idleTimer);
      this.playing.add(element);
      void this.context.resume();
    };
    const stop = () => {
      this.playing.delete(element);
      this.rest();
    };
    element.addEventListener('play', start, { signal });
    element.addEventListener('pause', stop, { signal });
    element.addEventListener('emptied', stop, { signal });
    signal.addEventListener('abort', stop);
    if (!element.paused) start();
    const sound = new HeardSound(source, STEREO, signal);
    sound.output.connect(gain);
    return sound;
  }

  /** Lets the device sleep, unless something is played soon. */
  private rest(): void {
    clearTimeout(this.idleTimer);
    if (this.playing.size > 0) return;
    this.idleTimer = setTimeout(() => void this.context.suspend(), IDLE_MS);
  }
}

let opening: Promise<SoundMixer | null> | null = null;

/** One for the whole page; null where the elements have to play by themselves. */
export function openSoundMixer(): Promise<SoundMixer | null> {
  opening ??=
    typeof AudioContext === 'undefined'
      ? Promise.resolve(null)
      : SoundMixer.open().catch((error) => {
          console.warn('The preview’s sound is not mixed:', error);
          return null;
        });
  return opening;
}
