import type { Span } from '../../project/types';
import { fetchMeans } from '../../scene/audio/fetchLoudness';
import { resolveStreamableMediaUrl } from '../../scene/media/mediaUrls';
import { EXPORT_AUDIO_SAMPLE_RATE, SoundFile } from './SoundFile';

const PARTS_PER_SECOND = 10;
const PART_MS = 1000 / PARTS_PER_SECOND;
const PART_SAMPLES = EXPORT_AUDIO_SAMPLE_RATE / PARTS_PER_SECOND;

/** How loud a file is, in parts of a tenth of a second. */
export interface Loudness {
  /** Its loudest samples; 1 is full scale. */
  peaks: Float32Array;
  powers: Float32Array;
}

/** Decoding it here takes minutes for hours of sound. */
async function decodeLoudness(path: string): Promise<Loudness> {
  const file = await SoundFile.open(path);
  try {
    const count = Math.max(1, Math.ceil(file.duration * PARTS_PER_SECOND));
    const loudness = { peaks: new Float32Array(count), powers: new Float32Array(count) };
    for (let part = 0; part < count; part++) {
      const [left, right] = await file.read(part * PART_SAMPLES, PART_SAMPLES);
      let sum = 0;
      let peak = 0;
      for (let i = 0; i < PART_SAMPLES; i++) {
        sum += left[i]! ** 2 + right[i]! ** 2;
        peak = Math.max(peak, Math.abs(left[i]!), Math.abs(right[i]!));
      }
      loudness.powers[part] = sum / (2 * PART_SAMPLES);
      loudness.peaks[part] = peak;
    }
    return loudness;
  } finally {
    file.close();
  }
}

export async function readLoudness(path: string): Promise<Loudness> {
  const url = await resolveStreamableMediaUrl(path);
  const levels: number[] = [];
  try {
    const fetched = await fetchMeans(url, PARTS_PER_SECOND);
    for await (const some of fetched ?? []) for (const level of some) levels.push(level);
  } catch (error) {
    console.warn('The loudness is measured here, because the main process can’t:', error);
    levels.length = 0;
  }
  if (levels.length === 0) return decodeLoudness(path);
  return {
    peaks: Float32Array.from({ length: levels.length / 2 }, (_, part) => levels[2 * part]!),
    powers: Float32Array.from(
      { length: levels.length / 2 },
      (_, part) => levels[2 * part + 1]! ** 2,
    ),
  };
}

/** As loud as speech is in videos that people are used to. */
const WANTED_POWER = 10 ** (-17 / 10);
const MOST_GAIN = 8;
/** The limiter turns this down without being heard; more would make music pump. */
const LOUDEST_PEAK = 1.12;
/** So few parts may be louder, like a knock on the table. */
const LOUDER_PARTS = 0.01;
/** Pauses are no part of how loud somebody speaks: what is below this … */
const SILENCE = 10 ** (-50 / 10);
/** … or that much weaker than the rest of the file. */
const BACKGROUND = 10 ** (-30 / 10);
/** Loudness is felt over 0.4 s. */
const FELT_PARTS = 4;
/** Two seconds; a word is too little to tell how loud somebody speaks. */
const ENOUGH = 5;

const average = (values: readonly number[]) =>
  values.reduce((sum, value) => sum + value, 0) / values.length;

/** Quiet passages don't count. */
function findLevel(heard: readonly number[]): number {
  const mean = average(heard);
  return average(heard.filter((power) => power >= mean / 10));
}

function listHeard(powers: Float32Array, from: number, until: number, silence: number): number[] {
  const heard: number[] = [];
  for (let part = from; part + FELT_PARTS <= until; part += FELT_PARTS) {
    let sum = 0;
    for (let i = part; i < part + FELT_PARTS; i++) sum += powers[i]!;
    if (sum / FELT_PARTS > silence) heard.push(sum / FELT_PARTS);
  }
  return heard;
}

/** What was found for the stretches of a clip, which are the same object until it is edited. */
const found = new WeakMap<Loudness, WeakMap<readonly Span[], number>>();

/**
 * By how much these stretches of a file have to be raised to be as loud as others; 1 when they are loud
 * enough. What is short, or only a pause, is raised as what lies around it. The file may start later
 * than the clock of the stretches.
 */
export function findMissingGain(
  loudness: Loudness,
  spans: readonly Span[],
  startDelayMs = 0,
): number {
  const ofFile = found.get(loudness) ?? new WeakMap<readonly Span[], number>();
  found.set(loudness, ofFile);
  const gain = ofFile.get(spans) ?? computeMissingGain(loudness, spans, startDelayMs);
  ofFile.set(spans, gain);
  return gain;
}

function computeMissingGain(
  { peaks, powers }: Loudness,
  spans: readonly Span[],
  startDelayMs: number,
): number {
  const heardInFile = listHeard(powers, 0, powers.length, SILENCE);
  if (heardInFile.length === 0) return 1;
  const silence = Math.max(SILENCE, BACKGROUND * findLevel(heardInFile));
  const listParts = (wider: number) =>
    spans.map(({ startMs, endMs }): [from: number, until: number] => [
      Math.max(0, Math.round((startMs - startDelayMs) / PART_MS) - wider),
      Math.min(powers.length, Math.round((endMs - startDelayMs) / PART_MS) + wider),
    ]);
  let heard: number[] = [];
  for (let wider = 0; heard.length < ENOUGH && wider < powers.length; wider = 2 * wider + 5) {
    heard = listParts(wider).flatMap((parts) => listHeard(powers, ...parts, silence));
  }
  if (heard.length === 0) return 1;
  const tops = listParts(0)
    .flatMap((parts) => [...peaks.subarray(...parts)])
    .sort((a, b) => b - a);
  const top = tops[Math.floor(LOUDER_PARTS * tops.length)] ?? 0;
  const gain = Math.min(MOST_GAIN, Math.sqrt(WANTED_POWER / findLevel(heard)), LOUDEST_PEAK / top);
  return Math.max(1, gain);
}
