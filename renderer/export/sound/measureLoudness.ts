import type { SoundFile } from './SoundFile';
import { EXPORT_AUDIO_SAMPLE_RATE } from './SoundFile';

/** As loud as speech is in videos that people are used to. */
const WANTED_LEVEL = 10 ** (-17 / 20);
const MOST_GAIN = 8;
/** Pauses are no part of how loud somebody speaks. */
const SILENCE = 10 ** (-50 / 20);
const BLOCK_SAMPLES = 0.4 * EXPORT_AUDIO_SAMPLE_RATE;
/** Enough of an hour of sound to know how loud it is. */
const MOST_PLACES = 60;
const PLACE_SECONDS = 2;

/** By how much a sound has to be raised to be as loud as others; 1 when it is loud enough. */
export async function measureMissingGain(file: SoundFile): Promise<number> {
  const places = Math.max(1, Math.min(MOST_PLACES, Math.floor(file.duration / PLACE_SECONDS)));
  const powers: number[] = [];
  for (let place = 0; place < places; place++) {
    const start = Math.floor((place * file.duration * EXPORT_AUDIO_SAMPLE_RATE) / places);
    const [left, right] = await file.read(start, PLACE_SECONDS * EXPORT_AUDIO_SAMPLE_RATE);
    for (let from = 0; from + BLOCK_SAMPLES <= left.length; from += BLOCK_SAMPLES) {
      let sum = 0;
      for (let i = from; i < from + BLOCK_SAMPLES; i++) sum += left[i]! ** 2 + right[i]! ** 2;
      powers.push(sum / (2 * BLOCK_SAMPLES));
    }
  }
  const average = (values: readonly number[]) =>
    values.reduce((sum, value) => sum + value, 0) / values.length;
  const heard = powers.filter((power) => power > SILENCE ** 2);
  if (heard.length === 0) return 1;
  // Quiet passages don't count either.
  const level = Math.sqrt(average(heard.filter((power) => power >= average(heard) / 10)));
  return Math.min(MOST_GAIN, Math.max(1, WANTED_LEVEL / level));
}
