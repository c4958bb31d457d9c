/*
 * Feeds TimeStretcher with sound computed on the spot, so that the right result is known without a
 * file. The first test follows where the energy of each syllable lies at several speeds. The
 * second surrounds a silent clip with a constant level, which would show in the output if a window
 * reached past either edge.
 */
import { expect, test } from 'vitest';
import type { Stereo } from '../../scene/audio/stereo';
import { EXPORT_AUDIO_SAMPLE_RATE as RATE } from './SoundFile';
import { TimeStretcher } from './TimeStretcher';

/** A voice that says a syllable of 0.2 s in the middle of each half second. */
const voice = {
  async read(start: number, count: number): Promise<Stereo> {
    const samples = Float32Array.from({ length: count }, (_, index) => {
      const seconds = (start + index) / RATE;
      const inSyllable = (((seconds + 0.5) % 0.5) - 0.15) / 0.2;
      if (inSyllable < 0 || inSyllable > 1) return 0;
      // The pitch wavers between 103 and 117 Hz, so the distance from wave to wave keeps changing.
      const phase = 2 * Math.PI * (110 * seconds + Math.cos(7 * seconds));
      const tones = [1, 2, 3, 5, 8].map((tone) => Math.sin(tone * phase + tone) / tone);
      return Math.sin(Math.PI * inSyllable) ** 2 * tones.reduce((sum, value) => sum + value);
    });
    return [samples, samples];
  },
};

test.each([0.25, 0.5, 1.5, 4])('at %d× each syllable is heard with its picture', async (speed) => {
  const stretcher = new TimeStretcher(voice, 10 * RATE, 60 * RATE, speed);
  // The start at 10 s is a multiple of half a second, so each read holds one whole syllable around
  // its middle: at 4×, 6,000 samples with the middle at 3,000.
  const halfSecond = Math.round((0.5 * RATE) / speed);
  for (let syllable = 0; syllable < 6; syllable++) {
    const [samples] = await stretcher.read(halfSecond);
    const energy = samples.reduce((sum, sample) => sum + sample ** 2, 0);
    const middle = samples.reduce((sum, sample, index) => sum + index * sample ** 2, 0) / energy;
    const lateMs = (1000 * (middle - halfSecond / 2)) / RATE;
    expect(Math.abs(lateMs), `syllable ${syllable}`).toBeLessThan(12);
  }
});

test.each([0.25, 0.5, 4])(
  'at %d× nothing is heard that is cut away around a clip',
  async (speed) => {
    const [start, end] = [RATE, 2 * RATE];
    const isKept = (place: number) => place >= start && place < end;
    const silentClip = {
      async read(from: number, count: number): Promise<Stereo> {
        const samples = Float32Array.from({ length: count }, (_, i) =>
          isKept(from + i) ? 0 : 0.5,
        );
        return [samples, samples];
      },
    };
    const stretcher = new TimeStretcher(silentClip, start, end, speed);
    // Together the reads cover the whole clip, 1 + 11,999 samples at 4×, so the windows at both
    // edges are heard.
    for (const count of [1, RATE / speed - 1]) {
      const [samples] = await stretcher.read(count);
      expect(samples.every((sample) => sample === 0)).toBe(true);
    }
  },
);
