import { execFileSync } from 'node:child_process';

const RATE = 48_000;

/** A stretch of a sound: its tone in Hz, counted by its waves, and how loud it is (0 to 1). */
interface MeasuredSound {
  tone: number;
  level: number;
  /** The largest step between two samples: a click has one that the tone lacks. */
  step: number;
}

/** What a file really sounds like, as FFmpeg decodes it. */
export interface SoundMeter {
  /** Seconds. */
  readonly duration: number;
  /** Where something is heard first and last, in seconds. */
  readonly start: number;
  readonly end: number;
  between(startSec: number, endSec: number): MeasuredSound;
  /** How loud one tone is there, whatever else is heard. */
  levelOf(hertz: number, startSec: number, endSec: number): number;
}

/** One channel of 48 kHz, on the file's own clock. */
export function decodeSound(path: string): Float32Array {
  const options = ['-v', 'error', '-i', path, '-map', '0:a:0', '-ac', '1', '-ar', `${RATE}`];
  // Silence stands for what a track leaves out before it begins.
  const pcm = execFileSync(
    'ffmpeg',
    [...options, '-af', 'aresample=async=1:first_pts=0', '-f', 's16le', '-'],
    { maxBuffer: 1 << 30 },
  );
  const integers = new Int16Array(new Uint8Array(pcm).buffer);
  return Float32Array.from(integers, (integer) => integer / 32_768);
}

export function measureSound(path: string): SoundMeter {
  const samples = decodeSound(path);
  const isLoud = (sample: number) => Math.abs(sample) > 0.01;
  return {
    duration: samples.length / RATE,
    start: samples.findIndex(isLoud) / RATE,
    end: (samples.findLastIndex(isLoud) + 1) / RATE,
    between(startSec, endSec) {
      const part = samples.subarray(Math.round(startSec * RATE), Math.round(endSec * RATE));
      let waves = 0;
      let step = 0;
      for (let i = 1; i < part.length; i++) {
        if (part[i - 1]! < 0 && part[i]! >= 0) waves++;
        step = Math.max(step, Math.abs(part[i]! - part[i - 1]!));
      }
      const power = part.reduce((sum, sample) => sum + sample * sample, 0) / part.length;
      return { tone: waves / (endSec - startSec), level: Math.sqrt(2 * power), step };
    },
    levelOf(hertz, startSec, endSec) {
      const part = samples.subarray(Math.round(startSec * RATE), Math.round(endSec * RATE));
      const likeness = (wave: (angle: number) => number) =>
        part.reduce((sum, sample, i) => sum + sample * wave((2 * Math.PI * hertz * i) / RATE), 0);
      return (2 * Math.hypot(likeness(Math.cos), likeness(Math.sin))) / part.length;
    },
  };
}
