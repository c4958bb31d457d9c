import { expect, test } from 'vitest';
import { Limiter } from '../../scene/audio/Limiter';
import type { Stereo } from '../../scene/audio/stereo';
import { measureMissingGain } from './measureLoudness';
import type { SoundFile } from './SoundFile';

const RATE = 48_000;
const tone = (level: number, count = RATE) =>
  Float32Array.from({ length: count }, (_, i) => level * Math.sin((2 * Math.PI * 440 * i) / RATE));

test('loud passages are turned down before they come, and others stay as they are', () => {
  const limiter = new Limiter();
  const levels = [0.5, 1.8, 0.5, 0.5];
  const blocks = levels.map((level): Stereo => [tone(level), tone(level)]);
  const heard = [...blocks, null].map((block) => limiter.push(block)).filter((block) => !!block);
  expect(heard).toHaveLength(4);
  const all = heard.flatMap(([left]) => [...left]);
  const loudest = (samples: readonly number[]) =>
    samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  expect(loudest(all)).toBeLessThan(0.9851);
  // No sample of the loud second is cut off flat, which would be heard as distortion.
  const loud = all.slice(1.2 * RATE, 1.3 * RATE);
  expect(loud.filter((sample) => Math.abs(sample) > 0.98).length).toBeLessThan(0.08 * loud.length);
  expect(all.slice(0, 0.9 * RATE)).toEqual([...tone(0.5)].slice(0, 0.9 * RATE));
  expect(loudest(all.slice(-0.1 * RATE))).toBeCloseTo(0.5, 2);
});

test.each([
  ['quiet speech with pauses is raised', 0.05, 4],
  ['what is loud enough stays', 0.5, 1],
  ['silence stays', 0, 1],
])('%s', async (_, level, gain) => {
  const file = {
    duration: 20,
    read: async (start: number, count: number): Promise<Stereo> => {
      const samples = (start / RATE) % 4 < 2 ? tone(level, count) : new Float32Array(count);
      return [samples, samples];
    },
  };
  expect(await measureMissingGain(file as unknown as SoundFile)).toBeCloseTo(gain, 1);
});
