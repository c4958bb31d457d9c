import type { Place } from '../view/placeSpan';
import type { Waveform } from './drawWaveform';
import type { WaveformPeaks } from './WaveformPeaks';

/** What a block plays. */
export interface BlockSound {
  peaks: WaveformPeaks;
  /** From the block's start on: the sound's own milliseconds. */
  startMs: number;
  speed: number;
  gain: number;
  normalize: boolean;
}

export function placeWaveform(
  { peaks, startMs, speed, gain, normalize }: BlockSound,
  { part, width }: Place,
  left = 0,
): Waveform {
  return {
    peaks,
    startMs: startMs + part.start * speed,
    msPerPx: ((part.end - part.start) * speed) / width,
    left,
    width,
    gain,
    normalize,
  };
}
