/*
 * Checks the two ways in which the level of a sound is changed: the limiter turns peaks down, and
 * `findMissingGain` tells how far quiet sound is raised. The limiter gets real sine waves, the
 * other only powers and peaks for tenths of a second, so its expected gains can be worked out by
 * hand.
 */
import { expect, test } from 'vitest';
import { Limiter } from '../../scene/audio/Limiter';
import type { Stereo } from '../../scene/audio/stereo';
import { findMissingGain } from './measureLoudness';

const RATE = 48_000;
const tone = (level: number, count = RATE) =>
  Float32Array.from({ length: count }, (_, i) => level * Math.sin((2 * Math.PI * 440 * i) / RATE));

test('loud passages are turned down before they come, and others stay as they are', () => {
  const limiter = new Limiter();
  const levels = [0.5, 1.8, 0.5, 0.5];
  const blocks = levels.map((level): Stereo => [tone(level), tone(level)]);
  // The null at the end fetches what the limiter still holds back: five pushes, but four blocks.
  const heard = [...blocks, null].map((block) => limiter.push(block)).filter((block) => !!block);
  expect(heard).toHaveLength(4);
  const all = heard.flatMap(([left]) => [...left]);
  const loudest = (samples: readonly number[]) =>
    samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  expect(loudest(all)).toBeLessThan(0.9851);
  // No sample of the loud second is cut off flat, which would be heard as distortion.
  const loud = all.slice(1.2 * RATE, 1.3 * RATE);
  // A sine that peaks at 0.985 is above 0.98 for about 6 % of the time; one of 1.8 cut off there
  // would be for about 63 %.
  expect(loud.filter((sample) => Math.abs(sample) > 0.98).length).toBeLessThan(0.08 * loud.length);
  expect(all.slice(0, 0.9 * RATE)).toEqual([...tone(0.5)].slice(0, 0.9 * RATE));
  expect(loudest(all.slice(-0.1 * RATE))).toBeCloseTo(0.5, 2);
});

/** Tones, each for so many seconds and as loud as this, with pauses of two seconds between them. */
function describeTones(...tones: [seconds: number, level: number, peak?: number][]) {
  const parts = tones.flatMap(([seconds, level, peak = level]) =>
    Array.from({ length: 10 * seconds }, (_, part) => {
      // Twenty parts are two seconds, counted anew for each tone.
      const isPause = Math.floor(part / 20) % 2 === 1;
      return isPause ? { power: 0, peak: 0 } : { power: level ** 2 / 2, peak };
    }),
  );
  return {
    powers: Float32Array.from(parts, ({ power }) => power),
    peaks: Float32Array.from(parts, ({ peak }) => peak),
  };
}

// A level of 0.05 has a power of 0.00125, and √(0.01995 / 0.00125) is about 4. Beats are held back
// by their peak: 1.12 / 0.5 = 2.24. The knock is one part of 201, and the two loudest are passed
// over.
test.each<[string, ReturnType<typeof describeTones>, [startMs: number, endMs: number], number]>([
  ['quiet speech with pauses is raised', describeTones([20, 0.05]), [0, 20_000], 4],
  ['what is loud enough stays', describeTones([20, 0.5]), [0, 20_000], 1],
  ['silence stays', describeTones([20, 0]), [0, 20_000], 1],
  ['a clip is measured alone', describeTones([20, 0.5], [20, 0.05]), [20_000, 40_000], 4],
  ['a pause is raised as what is around', describeTones([20, 0.05]), [10_000, 12_000], 4],
  ['strong beats are hardly raised', describeTones([20, 0.05, 0.5]), [0, 20_000], 2.24],
  ['one knock doesn’t count', describeTones([20, 0.05], [0.1, 0.05, 0.9]), [0, 20_100], 4],
])('%s', (_, loudness, [startMs, endMs], gain) => {
  const found = findMissingGain(loudness, [{ startMs, endMs }]);
  // Relative, because windows half in a pause lower the measured level: the pause from 10 to 12 s
  // gets about 4.27.
  expect(Math.abs(found / gain - 1), `${found}`).toBeLessThan(0.1);
});
