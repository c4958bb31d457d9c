import type { Stereo } from '../../scene/audio/stereo';
import { EXPORT_AUDIO_SAMPLE_RATE, type SoundFile } from './SoundFile';

/** Each step takes a window of 40 ms and lays half of it over the one before. */
const STEP = Math.floor(0.02 * EXPORT_AUDIO_SAMPLE_RATE);
/** How far a window may move to continue the tone of the one before. */
const TOLERANCE = Math.floor(0.015 * EXPORT_AUDIO_SAMPLE_RATE);
/** The search looks at every so many samples first, and at each one around the best. */
const COARSE = 4;

const FADE_IN = Float32Array.from(
  { length: STEP },
  (_, i) => Math.sin((Math.PI * i) / (2 * STEP)) ** 2,
);

/** How well the sound at a place continues the one that is fading out. */
function similarity(fading: Stereo, input: Stereo, place: number, every: number): number {
  let product = 0;
  let energy = 1e-9;
  for (let channel = 0; channel < 2; channel++) {
    const [was, is] = [fading[channel]!, input[channel]!];
    for (let i = 0; i < STEP; i += every) {
      product += was[i]! * is[place + i]!;
      energy += is[place + i]! ** 2;
    }
  }
  return product / Math.sqrt(energy);
}

/** Plays a sound faster or slower without changing its pitch. */
export class TimeStretcher {
  /** What follows the last window in the file; the next window takes over from it. */
  private fading: Stereo | null = null;
  private steps = 0;
  private ready: Stereo = [new Float32Array(0), new Float32Array(0)];

  /** `start` is the place in the file, in samples of the export's rate. */
  constructor(
    private readonly file: Pick<SoundFile, 'read'>,
    private readonly start: number,
    private readonly speed: number,
  ) {}

  /** The next samples. */
  async read(count: number): Promise<Stereo> {
    while (this.ready[0].length < count) await this.stretch(count - this.ready[0].length);
    const result = this.ready.map((samples) => samples.slice(0, count)) as Stereo;
    this.ready = this.ready.map((samples) => samples.slice(count)) as Stereo;
    return result;
  }

  private async stretch(count: number): Promise<void> {
    const steps = Math.ceil(count / STEP);
    const placeOf = (step: number) => Math.round(this.start + step * STEP * this.speed);
    const inputStart = placeOf(this.steps) - TOLERANCE;
    const inputEnd = placeOf(this.steps + steps) + TOLERANCE + 2 * STEP;
    const input = await this.file.read(inputStart, inputEnd - inputStart);
    const output: Stereo = [new Float32Array(steps * STEP), new Float32Array(steps * STEP)];
    for (let step = 0; step < steps; step++, this.steps++) {
      const wanted = placeOf(this.steps) - inputStart;
      const place = this.fading ? findContinuation(this.fading, input, wanted) : wanted;
      for (let channel = 0; channel < 2; channel++) {
        const samples = input[channel]!;
        const fading = this.fading?.[channel] ?? samples.subarray(place, place + STEP);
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

function findContinuation(fading: Stereo, input: Stereo, wanted: number): number {
  const findBest = (from: number, until: number, every: number): number => {
    let best = { place: wanted, similarity: similarity(fading, input, wanted, every) };
    for (let place = from; place <= until; place += every) {
      const found = similarity(fading, input, place, every);
      if (found > best.similarity) best = { place, similarity: found };
    }
    return best.place;
  };
  const near = findBest(wanted - TOLERANCE, wanted + TOLERANCE, COARSE);
  return findBest(
    Math.max(wanted - TOLERANCE, near - COARSE + 1),
    Math.min(wanted + TOLERANCE, near + COARSE - 1),
    1,
  );
}
