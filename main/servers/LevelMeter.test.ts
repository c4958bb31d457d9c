/*
 * Feeds a short WAV file from FFmpeg to the meter in pieces of 1 to 700 bytes, which can split the
 * head or a sample; the seed shown on failure lets the same pieces be repeated.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { LevelMeter } from './LevelMeter';

test('a sound is as loud as it is, in whatever pieces it comes', () => {
  // Both channels sound only from 0.01 to 0.02 s, where the mean is √((0.5² + 0.25²) / 2) ≈ 0.40.
  const sound = 'aevalsrc=0.5*gte(t\\,0.01)|0.25*lt(t\\,0.02):s=48000:d=0.025';
  const format = ['-c:a', 'pcm_s16le', '-f', 'wav', '-'];
  const wav = execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', sound, ...format]);
  const seed = Math.floor(Math.random() * 1e9);
  let random = seed;
  const meter = new LevelMeter({ samplesPerLevel: 480, hasMeans: true });
  const levels: number[] = [];
  for (let from = 0; from < wav.length; ) {
    random = (random * 48_271) % 2_147_483_647;
    const to = from + 1 + (random % 700);
    levels.push(...meter.read(wav.subarray(from, to)));
    from = to;
  }
  levels.push(...meter.end());
  const rounded = levels.map((level) => Math.round(100 * level));
  // Of each hundredth of a second, the loudest moment and the mean of both channels.
  expect(rounded, `seed ${seed}`).toEqual([25, 18, 50, 40, 50, 35]);
});
