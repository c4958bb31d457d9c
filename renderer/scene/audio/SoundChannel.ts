import { enablePreservesPitch } from '../../mediaTiming/mediaTime';
import { clamp } from '../../project/clamp';
import { openSoundMixer, type SoundMixer } from './soundMixer';

/** A change of volume within a wave would be heard as a click. */
const VOLUME_SECONDS = 0.003;

/** One sound of the preview, whichever of its elements plays it. */
export class SoundChannel {
  private volume = 1;
  /**
   * For each element, how to disconnect it from the mixer; null while it plays without the mixer.
   */
  private readonly elements = new Map<HTMLMediaElement, (() => void) | null>();
  private gain: GainNode | null = null;

  add(element: HTMLMediaElement): void {
    enablePreservesPitch(element);
    this.elements.set(element, null);
    this.setVolume(this.volume);
    void openSoundMixer().then((mixer) => {
      if (mixer && this.elements.has(element)) this.mix(element, mixer);
    });
  }

  /** 1 is as loud as the file; only mixed sounds get louder than that. */
  setVolume(volume: number): void {
    this.volume = volume;
    for (const [element, disconnect] of this.elements) {
      if (!disconnect) element.volume = clamp(volume, 0, 1);
    }
    const { gain } = this;
    gain?.gain.setTargetAtTime(volume, gain.context.currentTime, VOLUME_SECONDS);
  }

  /** Silences all elements until they are added again. */
  close(): void {
    for (const disconnect of this.elements.values()) disconnect?.();
    this.elements.clear();
    this.gain?.disconnect();
    this.gain = null;
  }

  private mix(element: HTMLMediaElement, mixer: SoundMixer): void {
    this.gain ??= mixer.createGain(this.volume);
    this.elements.set(element, mixer.connect(element, this.gain));
    element.volume = 1;
  }
}
