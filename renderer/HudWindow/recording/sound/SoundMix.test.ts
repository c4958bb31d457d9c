/*
 * Feeds made-up devices into a SoundMix and checks the samples and times that come out. In
 * `record` the clock is a count of 10 ms pieces: each device delivers one, then the mix is asked
 * for what is ready, so no real time passes. The tests of finishing and pausing feed a line by
 * hand, 80 ms behind the clock, because late delivery is what they are about.
 */
import { expect, test } from 'vitest';
import type { Stereo } from '../../../scene/audio/stereo';
import { SoundMix } from './SoundMix';

/** Tells the times of its sound up to 8 ms too late, as real devices do. */
const jitter = (piece: number) => [0, 8, 3, 0, 6][piece % 5]!;

interface Device {
  rate?: number;
  /** How much faster than the computer's its clock is. */
  fastness?: number;
  volume?: number;
  sound(timeMs: number): number;
  /** How much too early it tells the time of its sound. */
  earlyMs?(timeMs: number): number;
  /** Pieces in which it hears nothing and delivers nothing. */
  isAway?(timeMs: number): boolean;
}

/** What a take holds from its first picture at `startMs` on, as one channel. */
function record(devices: Device[], startMs: number, seconds: number): Float32Array {
  const mix = new SoundMix();
  const lines = devices.map((device) => ({ ...device, line: mix.addLine(device.volume ?? 1) }));
  const take = new Float32Array(seconds * 48_000);
  let length = 0;
  let expectedMs = startMs;
  for (let piece = 0; length < take.length; piece++) {
    const nowMs = piece * 10;
    for (const { line, rate = 48_000, fastness = 0, earlyMs, isAway, sound } of lines) {
      const count = rate / 100;
      // At a fastness of 0.0008 a piece of 480 samples spans 9.992 ms, yet the device still claims
      // 48,000 a second. Uncorrected, that adds up to 16 ms in 20 s, more than the 6 ms that a
      // beep may be off.
      const pieceMs = 10 / (1 + fastness);
      const timeMs = piece * pieceMs;
      if (isAway?.(timeMs)) continue;
      const samples = Float32Array.from({ length: count }, (_, index) =>
        sound(timeMs + (index * pieceMs) / count),
      );
      // Only the told time is wrong. The samples follow the true one, so a misplaced piece shows
      // in the take.
      const toldMs = timeMs + jitter(piece) - (earlyMs?.(timeMs) ?? 0);
      line.add(toldMs, rate, [samples, samples]);
    }
    // By now the lines hold sound from before and after the first picture. Until `start` is
    // called, the mix gives nothing.
    if (nowMs < startMs + 100) continue;
    if (expectedMs === startMs && length === 0) mix.start(startMs);
    for (const { timeMs, sound } of mix.take(nowMs)) {
      expect(timeMs).toBeCloseTo(expectedMs);
      const rest = take.length - length;
      take.set((sound as Stereo)[0].subarray(0, rest), length);
      length = Math.min(take.length, length + sound[0].length);
      expectedMs += sound[0].length / 48;
    }
  }
  return take;
}

const tone = (hertz: number, level: number) => (timeMs: number) =>
  level * Math.sin((2 * Math.PI * hertz * timeMs) / 1000);
/** A beep of 100 ms at each full second. */
const beeps = (timeMs: number) => (timeMs % 1000 < 100 ? tone(1000, 0.5)(timeMs) : 0);

/**
 * Gives the start of each beep in ms from the beginning of the take. A tone keeps passing through
 * zero, so a quiet sample doesn't end a beep: a new one needs more than 9600 samples, or 200 ms,
 * since the last loud sample.
 */
function findBeeps(take: Float32Array): number[] {
  const found: number[] = [];
  let lastLoud = Number.NEGATIVE_INFINITY;
  for (const [index, sample] of take.entries()) {
    if (Math.abs(sample) < 0.1) continue;
    if (index - lastLoud > 9600) found.push(index / 48);
    lastLoud = index;
  }
  return found;
}

test.each<[string, Partial<Device>]>([
  ['a device in time', {}],
  ['a device with another rate', { rate: 44_100 }],
  ['a device whose clock is fast', { fastness: 0.0008 }],
  ['a device whose clock is slow', { fastness: -0.0008 }],
])('%s is heard in time from the first picture on', (_, device) => {
  // The take runs from 700 to 20,700 ms and so holds the beeps of 1000 to 20,000 ms, the first of
  // them 300 ms in.
  const found = findBeeps(record([{ sound: beeps, ...device }], 700, 20));
  expect(found).toHaveLength(20);
  for (const [index, atMs] of found.entries()) {
    expect(Math.abs(atMs - (300 + 1000 * index))).toBeLessThan(6);
  }
});

test('sound that a device has lost is silence, and what comes after it is in time', () => {
  const isAway = (timeMs: number) => timeMs > 2450 && timeMs < 4700;
  // The take begins at 500 ms, so the beep of 5000 ms is due at 4500, and those of 3000 and 4000
  // ms are lost. A precision of -1 allows an error below 5 ms.
  expect(findBeeps(record([{ sound: beeps, isAway }], 500, 8)).map(Math.round)).toEqual([
    expect.closeTo(500, -1),
    expect.closeTo(1500, -1),
    expect.closeTo(4500, -1),
    expect.closeTo(5500, -1),
    expect.closeTo(6500, -1),
    expect.closeTo(7500, -1),
  ]);
});

test('a device that is unsure of its times at first is heard without holes', () => {
  // The error shrinks from 60 ms to nothing at 3000 ms, so until then pieces of 10 ms are told
  // 10.2 ms apart, besides the jitter. Placed just as told, they would leave holes.
  const earlyMs = (timeMs: number) => Math.max(0, 60 - timeMs / 50);
  const take = record([{ sound: () => 0.5, earlyMs }], 500, 6);
  expect(take.subarray(1440).filter((sample) => sample < 0.4)).toHaveLength(0);
});

/** How much of a take's sound is anything but this tone. */
function measureDistortion(take: Float32Array, hertz: number): number {
  // Compares the take with a sine and a cosine, so that the tone's phase doesn't matter. For a
  // pure tone of level 0.5 their squares add up to 0.25, as does `power`, which gives 0. The tone
  // has to fit in a whole number of times, as 500 Hz does in 72,000 samples.
  let [sine, cosine, power] = [0, 0, 0];
  for (const [index, sample] of take.entries()) {
    const angle = (2 * Math.PI * hertz * index) / 48_000;
    sine += (2 * sample * Math.sin(angle)) / take.length;
    cosine += (2 * sample * Math.cos(angle)) / take.length;
    power += (2 * sample ** 2) / take.length;
  }
  return Math.sqrt(1 - (sine ** 2 + cosine ** 2) / power);
}

test('a loud voice beside system sound is turned down, not cut off', () => {
  // The voice would peak at 0.85 × 1.4 = 1.19, above full scale.
  const voice = { sound: tone(500, 0.85), volume: 1.4 };
  const take = record([voice, { sound: () => 0 }], 500, 2).subarray(24_000);
  expect(Math.max(...take)).toBeGreaterThan(0.9);
  // Cut off at the top, it would be 0.07.
  expect(measureDistortion(take, 500)).toBeLessThan(0.04);
});

test('what was heard until the end is in the take, though devices deliver it later', () => {
  const mix = new SoundMix();
  const line = mix.addLine(1);
  const piece = new Float32Array(480).fill(0.5);
  const blocks: Float32Array[] = [];
  const take = (nowMs: number) => blocks.push(...[...mix.take(nowMs)].map(({ sound }) => sound[0]));
  for (let timeMs = 0; timeMs < 1000; timeMs += 10) {
    line.add(timeMs, 48_000, [piece, piece]);
    if (timeMs === 100) mix.start(100);
    // The clock stands at 980 ms, but only the sound up to 910 ms has been delivered. Of the 880
    // ms since the start, less than one may be missing in the end.
    if (timeMs === 900) mix.finish(980);
    take(timeMs + 80);
  }
  expect(mix.isFinished).toBe(true);
  const loud = blocks.flatMap((block) => [...block]).filter((sample) => sample > 0.4);
  expect(loud.length / 48).toBeGreaterThan(879);
});

test('the sound goes on after a pause exactly where it was paused, though devices deliver it later', () => {
  const mix = new SoundMix();
  const line = mix.addLine(1);
  const startMs = 100;
  const pauses = [
    // Longer than the sound of a device is kept.
    { startMs: 1000, endMs: 7000 },
    // It ends before what was heard ahead of it has arrived.
    { startMs: 7100, endMs: 7150 },
    { startMs: 8000, endMs: Number.POSITIVE_INFINITY },
  ];
  let pausedMs = 0;
  const take: number[] = [];
  for (let nowMs = 0; nowMs < 9000; nowMs += 10) {
    // Each sample tells when it was heard.
    const heardMs = nowMs - 80;
    const piece = Float32Array.from({ length: 480 }, (_, index) => (heardMs + index / 48) / 10_000);
    if (heardMs >= 0) line.add(heardMs, 48_000, [piece, piece]);
    if (nowMs === startMs) mix.start(startMs);
    for (const pause of pauses) {
      if (nowMs === pause.startMs) mix.pause(nowMs);
      if (nowMs !== pause.endMs) continue;
      mix.resume(pause.endMs - pause.startMs);
      pausedMs += pause.endMs - pause.startMs;
    }
    // The last pause is still open, so the sound ends where that began, at 8000 ms.
    if (nowMs === 8500) mix.finish(nowMs);
    for (const { timeMs, sound } of mix.take(nowMs)) {
      expect(timeMs).toBeCloseTo(startMs + take.length / 48 + pausedMs);
      take.push(...sound[0]);
    }
  }
  expect(mix.isFinished).toBe(true);
  // The stretches from 100 to 1000, 7000 to 7100 and 7150 to 8000 ms make 1850 ms, or 185 steps of
  // 10 ms. Each is read in its middle, away from the edges of the pauses.
  const moments = [...Array(185).keys()].map((index) => take[(index * 10 + 5) * 48]! * 10_000);
  const heard = [...Array(900).keys()]
    .map((index) => index * 10 + 5)
    .filter(
      (ms) => ms > startMs && !pauses.some((pause) => ms > pause.startMs && ms < pause.endMs),
    );
  expect(moments.map(Math.round)).toEqual(heard);
});
