/** Zero crossings of the filter on each side: enough that nothing of the change is heard. */
const HALF_WIDTH = 16;

const sinc = (x: number) => (x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x));

function greatestCommonDivisor(a: number, b: number): number {
  return b === 0 ? a : greatestCommonDivisor(b, a % b);
}

/**
 * Changes the rate of a sound. Each new sample depends on its place alone, so a sound can be worked
 * through in parts of any length without a seam.
 */
export class Resampler {
  /** How far around its place a new sample looks, in old ones. */
  readonly reach: number;
  /** Old and new samples after which both rates meet again. */
  private readonly oldPeriod: number;
  private readonly newPeriod: number;
  private readonly filters: Float32Array[];

  constructor(oldRate: number, newRate: number) {
    const divisor = greatestCommonDivisor(oldRate, newRate);
    this.oldPeriod = oldRate / divisor;
    this.newPeriod = newRate / divisor;
    // What the new rate can't hold would come back as a wrong tone.
    const cutoff = Math.min(1, newRate / oldRate);
    this.reach = Math.ceil(HALF_WIDTH / cutoff);
    this.filters = Array.from({ length: this.newPeriod }, (_, phase) =>
      this.createFilter(((phase * this.oldPeriod) % this.newPeriod) / this.newPeriod, cutoff),
    );
  }

  /** The old samples that new ones are made of: the first, and the one after the last. */
  rangeFor(start: number, count: number): [start: number, end: number] {
    const first = Math.floor((start * this.oldPeriod) / this.newPeriod);
    const last = Math.floor(((start + count - 1) * this.oldPeriod) / this.newPeriod);
    return [first - this.reach + 1, last + this.reach + 1];
  }

  /** `samples` are those of `rangeFor`. */
  resample(samples: Float32Array, start: number, count: number): Float32Array {
    const [rangeStart] = this.rangeFor(start, count);
    const result = new Float32Array(count);
    const width = 2 * this.reach;
    for (let i = 0; i < count; i++) {
      const place = (start + i) * this.oldPeriod;
      const phase = (((start + i) % this.newPeriod) + this.newPeriod) % this.newPeriod;
      const filter = this.filters[phase]!;
      const first = Math.floor(place / this.newPeriod) - this.reach + 1 - rangeStart;
      let sum = 0;
      for (let k = 0; k < width; k++) sum += samples[first + k]! * filter[k]!;
      result[i] = sum;
    }
    return result;
  }

  /** For a place that lies this part of a sample after an old one. */
  private createFilter(offset: number, cutoff: number): Float32Array {
    const filter = new Float32Array(2 * this.reach);
    let sum = 0;
    for (let k = 0; k < filter.length; k++) {
      const distance = k - this.reach + 1 - offset;
      const window = Math.cos((Math.PI * distance) / (2 * this.reach)) ** 2;
      filter[k] = sinc(distance * cutoff) * window;
      sum += filter[k]!;
    }
    // Keeps the loudness the same at every place.
    return filter.map((value) => value / sum);
  }
}
