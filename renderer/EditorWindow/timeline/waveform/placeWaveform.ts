import type { TimelineSpan } from '../../../mediaTiming/TimelineSpan';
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
  /** Where it is heard, in milliseconds from the block's start; absent means everywhere. */
  heard?: TimelineSpan;
}

export function placeWaveform(
  { peaks, startMs, speed, gain, normalize, heard }: BlockSound,
  { part, width }: Place,
  left = 0,
): Waveform {
  const msPerPx = (part.end - part.start) / width;
  const start = Math.max(part.start, heard?.start ?? part.start);
  const end = Math.min(part.end, heard?.end ?? part.end);
  return {
    peaks,
    startMs: startMs + start * speed,
    msPerPx: msPerPx * speed,
    left: left + (start - part.start) / msPerPx,
    width: (end - start) / msPerPx,
    gain,
    normalize,
  };
}
