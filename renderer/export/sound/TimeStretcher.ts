import { clamp } from '../../project/clamp';
import type { Stereo } from '../../scene/audio/stereo';
import { EXPORT_AUDIO_SAMPLE_RATE, type SoundFile } from './SoundFile';

/** Each step takes a window of 40 ms and lays half of it over the one before. */
const STEP = Math.floor(0.02 * EXPORT_AUDIO_SAMPLE_RATE);
/** A window moves to continue the tone of the one before: so far in the file … */
const MOST_MOVED = Math.floor(0.015 * EXPORT_AUDIO_SAMPLE_RATE);
/** … but in a slow sound not so far that it is heard before or after its picture … */
const MOST_HEARD = Math.floor(0.025 * EXPORT_AUDIO_SAMPLE_RATE);
/** … and always by half a wave of the deepest voice. */
const HALF_WAVE = Math.floor(0.006 * EXPORT_AUDIO_SAMPLE_RATE);
/** How much less alike the sound at a place may be for each part of that way that it is nearer. */
const NEARNESS = 0.3;
/** The search looks at every so many samples first, and at each one around the best. */
const COARSE = 4;

const FADE_IN = Float32Array.from(
  { length: STEP },
  (_, i) => Math.sin((Math.PI * i) / (2 * STEP)) ** 2,
);

/** How well the sound at a place continues the one that is fading out: 1 is the same. */
function similarity(fading: Stereo, input: Stereo, place: number, every: number): number {
  let product = 0;
  let fadingEnergy = 1e-9;
  let energy = 1e-9;
  for (let channel = 0; channel < 2; channel++) {
    const [was, is] = [fading[channel]!, input[channel]!];
    for (let i = 0; i < STEP; i += every) {
      product += was[i]! * is[place + i]!;
      fadingEnergy += was[i]! ** 2;
      energy += is[place + i]! ** 2;
    }
  }
  return product / Math.sqrt(fadingEnergy * energy);
}

/** Plays a sound faster or slower without changing its pitch. */
export class TimeStretcher {
  /** What follows the last window in the file; the next window takes over from it. */
  private fading: Stereo | null = null;
  private steps = 0;
  private ready: Stereo = [new Float32Array(0), new Float32Array(0)];
  private readonly tolerance: number;
  /** Where the last window may begin. */
  private readonly last: number;

  /** `start` and `end` are places in the file, in samples of the export's rate. */
  constructor(
    private readonly file: Pick<SoundFile, 'read'>,
    private readonly start: number,
    end: number,
    private readonly speed: number,
  ) {
    this.last = Math.max(start, end - 2 * STEP);
    this.tolerance = Math.min(MOST_MOVED, Math.max(HALF_WAVE, Math.floor(MOST_HEARD * speed)));
  }

  /** The next samples. */
  async read(count: number): Promise<Stereo> {
    while (this.ready[0].length < count) await this.stretch(count - this.ready[0].length);
    const result = this.ready.map((samples) => samples.slice(0, count)) as Stereo;
    this.ready = this.ready.map((samples) => samples.slice(count)) as Stereo;
    return result;
  }

  /**
   * Where a window begins in the file. Its middle is what belongs to its moment: placed by its start, a
   * slow sound would run ahead of its picture. What lies before the start or after the end may have been
   * cut away, so it is never read.
   */
  private placeOf(step: number): number {
    const place = Math.round(this.start + (step + 1) * STEP * this.speed) - STEP;
    return clamp(place, this.start, this.last);
  }

  private async stretch(count: number): Promise<void> {
    const { tolerance } = this;
    const steps = Math.ceil(count / STEP);
    this.fading ??= await this.file.read(this.start, STEP);
    const inputStart = Math.max(this.start, this.placeOf(this.steps) - tolerance);
    const lastPlace = Math.min(this.last, this.placeOf(this.steps + steps) + tolerance);
    const input = await this.file.read(inputStart, lastPlace + 2 * STEP - inputStart);
    const output: Stereo = [new Float32Array(steps * STEP), new Float32Array(steps * STEP)];
    for (let step = 0; step < steps; step++, this.steps++) {
      const wanted = this.placeOf(this.steps) - inputStart;
      const place = findContinuation(this.fading, input, wanted, tolerance);
      for (let channel = 0; channel < 2; channel++) {
        const [fading, samples] = [this.fading[channel]!, input[channel]!];
        for (let i = 0; i < STEP; i++) {
          const share = FADE_IN[i]!;
          output[channel]![step * STEP + i] =
            fading[i]! * (1 - share) + samples[place + i]! * share;
        }
      }
      this.fading = input.map((samples) => samples.slice(place + STEP, place + 2 * STEP)) as Stereo;
    }
    this.ready = this.ready.map((samples, channel) => {
      const joined = new Float32Array(samples.length + output[channel]!.length);
      joined.set(samples);
      joined.set(output[channel]!, samples.length);
      return joined;
    }) as Stereo;
  }
}

/** Of places that fit nearly as well the nearest: the best one would be further off with every step. */
function findContinuation(
  fading: Stereo,
  input: Stereo,
  wanted: number,
  tolerance: number,
): number {
  const rate = (place: number, every: number) =>
    similarity(fading, input, place, every) - NEARNESS * (Math.abs(place - wanted) / tolerance);
  const findBest = (from: number, until: number, every: number): number => {
    let best = { place: wanted, rating: rate(wanted, every) };
    for (let place = from; place <= until; place += every) {
      const rating = rate(place, every);
      if (rating > best.rating) best = { place, rating };
    }
    return best.place;
  };
  const first = Math.max(0, wanted - tolerance);
  const last = Math.min(input[0].length - 2 * STEP, wanted + tolerance);
  const near = findBest(first, last, COARSE);
  return findBest(Math.max(first, near - COARSE + 1), Math.min(last, near + COARSE - 1), 1);
}
