import { createStereo, type Stereo } from './stereo';

/** 5 ms at 48 kHz, as exports fade their pieces. */
const FADE_SAMPLES = 240;
/** Shorter silence is a part of the sound. */
const SILENCE_SAMPLES = 16;
/** A step of this size is heard as a click. */
const CLICK_LEVEL = 0.002;

/**
 * Fades a sound that breaks off or sets in within a wave, as players do at every cut. What comes out
 * is a little later than what goes in, because a break is only known when it is there.
 */
export class SeamFader {
  static readonly DELAY_SAMPLES = FADE_SAMPLES + SILENCE_SAMPLES;
  private readonly heard: Stereo;
  private silentSamples = SILENCE_SAMPLES;
  private lastLevel = 0;
  private fadedIn = FADE_SAMPLES;

  constructor(private readonly blockSamples: number) {
    this.heard = createStereo(SeamFader.DELAY_SAMPLES + blockSamples);
  }

  /** Both have the length of a block. Without an input there is silence. */
  process(input: Readonly<Stereo> | null, output: Readonly<Stereo>): void {
    const { heard, blockSamples } = this;
    for (const [channel, samples] of heard.entries()) {
      samples.copyWithin(0, blockSamples);
      if (input) samples.set(input[channel]!, SeamFader.DELAY_SAMPLES);
      else samples.fill(0, SeamFader.DELAY_SAMPLES);
    }
    for (let i = SeamFader.DELAY_SAMPLES; i < heard[0].length; i++) this.follow(i);
    for (const [channel, samples] of heard.entries()) {
      output[channel]!.set(samples.subarray(0, blockSamples));
    }
  }

  private follow(i: number): void {
    const [left, right] = this.heard;
    const level = Math.max(Math.abs(left[i]!), Math.abs(right[i]!));
    if (level === 0) {
      this.silentSamples++;
      const hasBrokenOff = this.silentSamples === SILENCE_SAMPLES && this.lastLevel > CLICK_LEVEL;
      if (hasBrokenOff) this.fadeOut(i + 1 - SILENCE_SAMPLES);
      return;
    }
    if (this.silentSamples >= SILENCE_SAMPLES && level > CLICK_LEVEL) this.fadedIn = 0;
    this.silentSamples = 0;
    this.lastLevel = level;
    if (this.fadedIn === FADE_SAMPLES) return;
    const gain = this.fadedIn / FADE_SAMPLES;
    this.fadedIn++;
    left[i]! *= gain;
    right[i]! *= gain;
  }

  private fadeOut(end: number): void {
    for (const samples of this.heard) {
      for (let toEnd = 1; toEnd <= FADE_SAMPLES; toEnd++) {
        samples[end - toEnd]! *= (toEnd - 1) / FADE_SAMPLES;
      }
    }
  }
}
