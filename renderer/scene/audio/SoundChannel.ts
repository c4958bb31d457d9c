import { enablePreservesPitch } from '../../mediaTiming/mediaTime';
import { clamp } from '../../project/clamp';
import type { HeardSound } from './HeardSound';
import { openSoundMixer } from './soundMixer';

/** A change of volume within a wave would be heard as a click. */
const VOLUME_SECONDS = 0.003;

/** One sound of the preview, whichever of its elements plays it. */
export class SoundChannel {
  private volume = 1;
  /** Null for an element that plays without the mixer. */
  private readonly elements = new Map<HTMLMediaElement, HeardSound | null>();
  private gain: GainNode | null = null;
  private listening = new AbortController();

  add(element: HTMLMediaElement): void {
    enablePreservesPitch(element);
    this.elements.set(element, null);
    this.setVolume(this.volume);
    const { signal } = this.listening;
    void openSoundMixer().then((mixer) => {
      if (!mixer || signal.aborted) return;
      this.gain ??= mixer.createGain(this.volume);
      this.elements.set(element, mixer.connect(element, this.gain, signal));
      element.volume = 1;
    });
  }

  /** An element that plays falls silent after so many seconds, however busy the page is then. */
  hear(element: HTMLMediaElement, seconds: number): void {
    this.elements.get(element)?.hear(seconds);
  }

  /** 1 is as loud as the file; only mixed sounds get louder than that. */
  setVolume(volume: number): void {
    this.volume = volume;
    for (const [element, mixed] of this.elements) {
      if (!mixed) element.volume = clamp(volume, 0, 1);
    }
    const { gain } = this;
    gain?.gain.setTargetAtTime(volume, gain.context.currentTime, VOLUME_SECONDS);
  }

  /** Silences all elements until they are added again. */
  close(): void {
    this.listening.abort();
    this.listening = new AbortController();
    this.elements.clear();
    this.gain?.disconnect();
    this.gain = null;
  }
}
