/** How loud a sound is over its length. */
export interface WaveformPeaks {
  /** 0 to 1, evenly spread over the duration. */
  peaks: Float32Array<ArrayBuffer>;
  durationMs: number;
}

const PEAKS_PER_SECOND = 500;
const MOST_PEAKS = 200_000;

export function countPeaks(durationSeconds: number, fewest: number): number {
  return Math.min(MOST_PEAKS, Math.max(fewest, Math.floor(PEAKS_PER_SECOND * durationSeconds)));
}

/** Takes decoded sound block by block, so that hours of it never have to be in memory. */
export class PeakCollector {
  private readonly peaks: Float32Array<ArrayBuffer>;
  readonly peaksPerSecond: number;
  private reached = 0;

  constructor(durationSeconds: number, count: number) {
    this.peaks = new Float32Array(count);
    this.peaksPerSecond = count / durationSeconds;
  }

  /** As far as sound has come in. */
  read(): WaveformPeaks {
    const peaks = this.peaks.slice(0, this.reached);
    return { peaks, durationMs: (1000 * peaks.length) / this.peaksPerSecond };
  }

  /** `startTime` is in seconds. */
  add(startTime: number, sampleRate: number, channels: readonly Float32Array[]): void {
    const { peaks, peaksPerSecond } = this;
    const length = channels[0]?.length ?? 0;
    const first = startTime * peaksPerSecond;
    const step = peaksPerSecond / sampleRate;
    let from = Math.max(0, Math.ceil(-first / step));
    while (from < length) {
      const index = Math.floor(first + from * step + 1e-6);
      if (index >= peaks.length) return;
      const to = Math.min(length, Math.max(from + 1, Math.ceil((index + 1 - first) / step - 1e-6)));
      let peak = peaks[index]!;
      for (const samples of channels) {
        for (let i = from; i < to; i++) {
          const level = Math.abs(samples[i]!);
          if (level > peak) peak = level;
        }
      }
      peaks[index] = peak;
      this.reached = Math.max(this.reached, index + 1);
      from = to;
    }
  }
}

/**
 * A few loud moments must not flatten the rest, so nearly the loudest counts as full. Silence doesn't
 * count: most of a sound may be silent, or not be read yet.
 */
const REFERENCE_SHARE = 0.995;
/** The faint noise that codecs make of silence has to look like silence. */
const INAUDIBLE = 0.001;

export function normalizePeaks(peaks: Float32Array<ArrayBuffer>): Float32Array<ArrayBuffer> {
  const heard = peaks.filter((peak) => peak > 0).sort();
  const reference = heard[Math.floor(REFERENCE_SHARE * heard.length)] ?? 0;
  return peaks.map((peak) => Math.min(1, peak / Math.max(reference, INAUDIBLE)));
}
