import { expect, test } from 'vitest';
import { SeamFader } from './SeamFader';
import { createStereo, type Stereo } from './stereo';

const BLOCK = 128;

/** What comes out of the fader, without its delay. */
function fade(sound: Float32Array): Float32Array {
  const fader = new SeamFader(BLOCK);
  const heard = new Float32Array(sound.length + 4 * BLOCK);
  for (let start = 0; start < heard.length; start += BLOCK) {
    const input = createStereo(BLOCK);
    for (const samples of input) samples.set(sound.subarray(start, start + BLOCK));
    const output: Stereo = createStereo(BLOCK);
    fader.process(input, output);
    heard.set(output[0], start);
  }
  return heard.subarray(SeamFader.DELAY_SAMPLES, SeamFader.DELAY_SAMPLES + sound.length);
}

const largestStep = (sound: Float32Array) =>
  sound.reduce((most, sample, i) => Math.max(most, Math.abs(sample - (sound[i - 1] ?? 0))), 0);

test('a wave that breaks off and sets in again is faded on both sides, and nothing else', () => {
  const tone = Float32Array.from({ length: 12_800 }, (_, i) => 0.5 * Math.cos(i / 20));
  // As a player leaves it that changes its place: 10 ms of silence.
  const cut = tone.map((sample, i) => (i >= 6001 && i < 6481 ? 0 : sample));
  const heard = fade(cut);
  expect(largestStep(cut)).toBeGreaterThan(0.2);
  expect(largestStep(heard)).toBeLessThan(0.03);
  expect(heard.subarray(300, 5700)).toEqual(cut.subarray(300, 5700));
  expect(heard.subarray(6800, 12_500)).toEqual(cut.subarray(6800, 12_500));

  // Silence that a sound itself grows out of and fades to is left alone.
  const swelling = tone.map((_, i) =>
    i % 2000 < 1000 ? 0 : Math.sin(((i % 1000) * Math.PI) / 500),
  );
  expect(fade(swelling.map((sample) => sample / 10))).toEqual(swelling.map((s) => s / 10));
});
