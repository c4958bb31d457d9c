import { createStereo, type Stereo } from '../../../scene/audio/stereo';

export const sampleRate = 48_000;

/** How many samples on each side make up one that lies between two. */
const reach = 8;
const phases = 1024;
const memorySeconds = 5;
/** One part in a thousand is more than any device is off, and less than anybody hears. */
const mostStretch = 0.001;
/** Devices tell the time of their sound only roughly: the average of so many pieces is right. */
const averagedPieces = 300;
/** A device that is so far off for so many pieces has lost sound. */
const lostMs = 30;
const lostPieces = 10;

const sinc = (x: number) => (x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x));

/** One filter for each of the places between two samples. */
function createFilters(cutoff: number): Float32Array[] {
  return Array.from({ length: phases }, (_, phase) => {
    const filter = Float32Array.from({ length: 2 * reach }, (_, index) => {
      const distance = index - reach + 1 - phase / phases;
      return sinc(distance * cutoff) * Math.cos((Math.PI * distance) / (2 * reach)) ** 2;
    });
    const sum = filter.reduce((total, value) => total + value, 0);
    return filter.map((value) => value / sum);
  });
}

/**
 * The sound of one device, by the computer's clock. A device has a clock of its own: after an hour
 * it can be a quarter of a second ahead.
 */
export class SoundLine {
  private rate = sampleRate;
  private filters = createFilters(1);
  /** The latest samples, each at its number modulo the length. */
  private memory = createStereo(memorySeconds * sampleRate);
  /** The number of the next sample. */
  private end = 0;
  /** When sample 0 was heard. */
  private zeroMs = 0;
  /** How many pieces `zeroMs` is the average of. */
  private pieces = 0;
  private strayPieces = 0;
  /** The number of the sample that is read next; it may lie between two. */
  private place = Number.NaN;
  /** When that sample was heard by the mix. */
  private placeMs = 0;

  /** `timeMs` is when the first sample was heard. */
  add(timeMs: number, rate: number, sound: Stereo): void {
    if (rate !== this.rate) this.begin(rate);
    const missingMs = timeMs - this.timeOf(this.end);
    const isStray = this.pieces > 0 && Math.abs(missingMs) > lostMs;
    this.strayPieces = isStray ? this.strayPieces + 1 : 0;
    const hasRunDry = this.place > this.end;
    if (this.strayPieces >= (hasRunDry ? 1 : lostPieces)) {
      const missing = Math.round((missingMs * rate) / 1000);
      // Without silence in its place, old sound would be heard once more.
      this.append(createStereo(Math.min(Math.max(0, missing), this.memory[0].length)));
      this.pieces = 0;
    }
    this.pieces = Math.min(this.pieces + 1, averagedPieces);
    this.zeroMs += (timeMs - this.timeOf(this.end)) / this.pieces;
    this.append(sound);
  }

  /** The time up to which the sound has arrived. */
  get endMs(): number {
    if (this.pieces === 0) return Number.NEGATIVE_INFINITY;
    // While a device corrects its times, the mix reads ahead of them, and would find nothing at the end.
    const aheadMs = this.timeOf(this.place) - this.placeMs;
    const isAhead = aheadMs > 0 && aheadMs < lostMs;
    return this.timeOf(this.end - reach) - (isAhead ? aheadMs : 0);
  }

  /** Adds the sound from `startMs` on to a mix. Where sound is missing, the mix stays as it is. */
  addTo(mix: Stereo, startMs: number, volume: number): void {
    const count = mix[0].length;
    const wanted = ((startMs - this.zeroMs) * this.rate) / 1000;
    const isNear = Math.abs(wanted - this.place) < (lostMs * this.rate) / 1000;
    if (!isNear) this.place = wanted;
    const step = this.rate / sampleRate;
    const stretch = (wanted - this.place) / (count * step);
    const stretchedStep = step * (1 + Math.max(-mostStretch, Math.min(mostStretch, stretch)));
    for (let index = 0; index < count; index++) {
      this.addSample(mix, index, this.place + index * stretchedStep, volume);
    }
    this.place += count * stretchedStep;
    this.placeMs = startMs + (count * 1000) / sampleRate;
  }

  private addSample(mix: Stereo, index: number, place: number, volume: number): void {
    const nearest = Math.round(place * phases);
    const first = Math.floor(nearest / phases) - reach + 1;
    const { length } = this.memory[0];
    if (first < Math.max(0, this.end - length) || first + 2 * reach > this.end) return;
    const filter = this.filters[nearest % phases]!;
    let left = 0;
    let right = 0;
    for (let tap = 0; tap < filter.length; tap++) {
      const slot = (first + tap) % length;
      left += filter[tap]! * this.memory[0][slot]!;
      right += filter[tap]! * this.memory[1][slot]!;
    }
    mix[0][index]! += volume * left;
    mix[1][index]! += volume * right;
  }

  private append([left, right]: Stereo): void {
    const { length } = this.memory[0];
    for (let index = 0; index < left.length; index++) {
      const slot = (this.end + index) % length;
      this.memory[0][slot] = left[index]!;
      this.memory[1][slot] = right[index]!;
    }
    this.end += left.length;
  }

  private timeOf(sample: number): number {
    return this.zeroMs + (sample * 1000) / this.rate;
  }

  private begin(rate: number): void {
    this.rate = rate;
    this.filters = createFilters(Math.min(1, sampleRate / rate));
    this.memory = createStereo(memorySeconds * rate);
    this.end = 0;
    this.pieces = 0;
    this.place = Number.NaN;
  }
}
