/*
 * Follows a waveform from raw samples to what is drawn: collecting and normalising peaks, placing
 * them under the clips, reading them pixel by pixel, and sharing one reading among several
 * callers. The first tests call pure functions with numbers small enough to check by hand. The
 * generator tests put a fake worker in place of the real one and play its answers themselves, so
 * the order of messages is fixed by the test. The last one decides which tracks are shown for a
 * recording.
 */
import { expect, test } from 'vitest';
import { deriveFilm } from '../../../mediaTiming/film';
import { readWaveform } from './drawWaveform';
import { findHeardParts } from './findHeardParts';
import { placeWaveform } from './placeWaveform';
import { arrangeSourceAudio } from './useSourceAudioTracks';
import { WaveformPeakGenerator } from './WaveformPeakGenerator';
import { countPeaks, normalizePeaks, PeakCollector, type WaveformPeaks } from './WaveformPeaks';
import type { WaveformWorkerRequest, WaveformWorkerResponse } from './waveformMessages';

/**
 * The length stays at 1000 ms however many peaks are given, so three peaks are spread over the
 * same second as one.
 */
const sound = (...peaks: number[]): WaveformPeaks => ({
  peaks: new Float32Array(peaks),
  durationMs: 1000,
});

// The counts fit 500 peaks a second between two bounds: 10 s gives 5000, 2 s would give 1000 and
// is raised to the 2048 asked for, and 600 s would give 300,000 but stops at 200,000.
test.each([
  [2, 2048],
  [10, 5000],
  [600, 200_000],
])('a sound of %i s has %i peaks', (seconds, count) => {
  expect(countPeaks(seconds, 2048)).toBe(count);
});

// Four peaks over 1000 samples make stretches of 250. Sample 250 is the first of the second
// stretch and 749 the last of the third, so an error of one at either border would move a peak.
// The -0.5 has to count by its size, as 0.5.
test('each peak is the loudest moment of all channels in its stretch, however it is cut up', () => {
  const left = Float32Array.from({ length: 1000 }, (_, i) => (i === 250 ? -0.5 : 0));
  const right = Float32Array.from({ length: 1000 }, (_, i) => (i === 749 ? 0.75 : 0));
  const collect = (blockLength: number) => {
    const collector = new PeakCollector(1, 4);
    // Blocks of 7 don't fit the stretches: the one from 245 to 251 crosses the border at 250. The
    // last one has 6 samples, as subarray stops at the end of the array.
    for (let from = 0; from < 1000; from += blockLength) {
      const block = [left, right].map((samples) => samples.subarray(from, from + blockLength));
      collector.add(from / 1000, 1000, block);
    }
    return [...collector.read().peaks];
  };
  expect(collect(1000)).toEqual([0, 0.5, 0.75, 0]);
  expect(collect(7)).toEqual([0, 0.5, 0.75, 0]);
});

test('sound from before the start or after the end of the file is left out', () => {
  const collector = new PeakCollector(1, 2);
  // At 10 samples a second, six samples from -0.5 s fall at -0.5 to 0, so the 0.25 alone is
  // inside. Of the next block the 0.5 at 0.9 s counts, while those at 1.0 and 1.1 s lie past the
  // end.
  collector.add(-0.5, 10, [new Float32Array([1, 1, 1, 1, 1, 0.25])]);
  collector.add(0.9, 10, [new Float32Array([0.5, 1, 1])]);
  expect([...collector.read().peaks]).toEqual([0.25, 0.5]);
});

test('a few spikes don’t flatten the rest', () => {
  // The four peaks of 1 are too few to set the scale, so 0.5 becomes full height: 0.25 rises to
  // 0.5, and the spikes are held at 1.
  const peaks = Float32Array.from({ length: 1000 }, (_, i) => (i < 990 ? 0.25 : i < 996 ? 0.5 : 1));
  const normalized = normalizePeaks(peaks);
  expect([normalized[0], normalized[992], normalized[999]]).toEqual([0.5, 1, 1]);
  // A lone sound in silence must still set the scale, although it is as rare as a spike.
  const spike = Float32Array.from({ length: 1000 }, (_, i) => (i === 5 ? 0.25 : 0));
  expect(normalizePeaks(spike)[5]).toBe(1);
  // The peaks 981 to 999 hold 1 to 19, the rest is silent. The scale is 19, so the 10 at index 990
  // becomes 10 / 19; the silence around the words must not shift it.
  const lateWords = Float32Array.from({ length: 1000 }, (_, i) => Math.max(0, i - 980));
  expect(normalizePeaks(lateWords)[990]).toBeCloseTo(10 / 19);
  // Complete silence has no loudest peak to divide by and must stay zero, not become NaN. Faint
  // noise must not be blown up to full height either.
  expect(normalizePeaks(new Float32Array(3))).toEqual(new Float32Array(3));
  expect(normalizePeaks(new Float32Array(3).fill(0.00003))[0]).toBeLessThan(0.05);
});

test('the waveform of music waits in a gap of the clips and goes on behind it', () => {
  const clip = { id: 'clip-1', speed: 1 };
  const film = deriveFilm({
    clipRegions: [
      { ...clip, startMs: 0, endMs: 3000 },
      { ...clip, id: 'clip-2', startMs: 3000, endMs: 4000 },
      { ...clip, id: 'clip-3', startMs: 6000, endMs: 9000 },
    ],
  });
  // The block begins at 1000 of the timeline, and its parts count from there. Clips 1 and 2 touch
  // and make one part from 0 to 3000; the gap from 4000 to 6000 is left out; the next part runs
  // from 5000 to 7000.
  const parts = findHeardParts(film, { start: 1000, end: 8000 });
  // A pixel is 10 ms of the timeline; the first second of the block lies out of sight.
  const place = { left: 0, width: 600, hiddenLeft: 0, hiddenRight: 0 };
  const shown = { ...place, part: { start: 1000, end: 7000 } };
  const music = { peaks: sound(1), speed: 1, gain: 1, normalize: false };
  // The view starts 1000 ms into the block, so the first part shows its last 2000 ms in 200 px.
  // The second starts at (5000 - 1000) / 10 = 400 px, yet its sound goes on at 3000, where the
  // first stopped.
  expect(
    parts
      .map((part) => placeWaveform({ ...music, ...part }, shown))
      .map(({ startMs, left, width }) => [startMs, left, width]),
  ).toEqual([
    [1000, 0, 200],
    [3000, 400, 200],
  ]);
});

test('a waveform shows its part of the sound, and nothing beyond it', () => {
  const waveform = {
    ...{ peaks: sound(0, 1, 0.25), startMs: 0, msPerPx: 250 },
    ...{ left: 0, width: 4, gain: 1, normalize: false },
  };
  const draw = (change = {}) =>
    [0, 1, 2, 3].map((px) => readWaveform({ ...waveform, ...change }, px));
  // The three peaks stand at 0, 500 and 1000 ms, with straight lines between. Pixel 3 lies at 750
  // ms, halfway from 1 to 0.25, which is 0.625.
  expect(draw()).toEqual([0, 0.5, 1, 0.625]);
  // The pixels lie at -1000, -500, 0 and 500 ms: two before the sound, then its first peak, which
  // is 0, and its second.
  expect(draw({ startMs: -1000, msPerPx: 500 })).toEqual([0, 0, 0, 1]);
  // Pixel 0 is at the very end of the sound and still shows the last peak. The gain of 0.5 doesn't
  // lower it when the waveform is normalised.
  expect(draw({ startMs: 1000, normalize: true, gain: 0.5 })).toEqual([0.25, 0, 0, 0]);
});

/**
 * Keeps what is posted instead of acting on it. The generator replaces the two empty handlers, and
 * a test calls them to answer or to crash.
 */
class FakeWorker {
  readonly requests: WaveformWorkerRequest[] = [];
  onmessage: (event: { data: WaveformWorkerResponse }) => void = () => {};
  onerror: (event: { message: string }) => void = () => {};
  postMessage = (request: WaveformWorkerRequest) => this.requests.push(request);
  terminate() {}
}

function createGenerator() {
  const workers: FakeWorker[] = [];
  // A worker is added whenever the generator asks for one, so a second entry in the list shows
  // that the first was replaced.
  const generator = new WaveformPeakGenerator(() => {
    workers.push(new FakeWorker());
    return workers.at(-1) as unknown as Worker;
  });
  return { generator, workers };
}

test('a file is read once for all its blocks, and anew for a newer version', async () => {
  const { generator, workers } = createGenerator();
  const status = 'done';
  const [first, second] = [generator.generate('/a'), generator.generate('/a')];
  const newer = generator.generate('/a', 1);
  // The handler is taken after generate has run, when the generator's own is in place.
  const { requests, onmessage } = workers[0]!;
  expect(requests).toHaveLength(2);
  // The newer version is answered first, so an answer has to find its callers by its requestId and
  // not by its turn.
  onmessage({ data: { requestId: requests[1]!.requestId, status, ...sound(2) } });
  onmessage({ data: { requestId: requests[0]!.requestId, status, ...sound(1) } });
  expect(await first).toEqual(sound(1));
  expect(await second).toBe(await first);
  expect(await generator.generate('/a', 1)).toBe(await newer);
  expect(requests).toHaveLength(2);
});

test('a waveform grows while its file is read, also for those who come later', async () => {
  const { generator, workers } = createGenerator();
  const seen: string[] = [];
  const watch = (name: string) =>
    generator.generate('/a', 0, ({ peaks }) => seen.push(`${name} ${peaks.length}`));
  const all = [watch('first')];
  workers[0]!.onmessage({ data: { requestId: 1, status: 'reading', ...sound(1) } });
  all.push(watch('second'));
  // The second caller was told of the one known peak as soon as it came. The final peaks go to
  // both callbacks too, besides settling the promises.
  workers[0]!.onmessage({ data: { requestId: 1, status: 'done', ...sound(1, 2) } });
  await Promise.all(all);
  expect(seen).toEqual(['first 1', 'second 1', 'first 2', 'second 2']);
});

test('what is seen of a sound is told until all of it is read', async () => {
  const { generator, workers } = createGenerator();
  const [early, whole] = [sound(1), sound(1, 2)];
  let shown = early;
  const reading = generator.generate('/a', 0, (peaks) => {
    shown = peaks;
  });
  const { onmessage, requests } = workers[0]!;
  onmessage({ data: { requestId: 1, status: 'reading', ...early } });
  // The peaks on display are what the generator gets to tell which reading is meant. After "done"
  // nothing is left to steer, so the look at 7000 sends no message.
  generator.look(shown, 5000);
  onmessage({ data: { requestId: 1, status: 'done', ...whole } });
  await reading;
  generator.look(shown, 7000);
  expect(requests.slice(1)).toEqual([{ requestId: 1, seenMs: 5000 }]);
});

test('what has failed is tried again, with a new worker after a crash', async () => {
  const { generator, workers } = createGenerator();
  const refused = generator.generate('/a');
  workers[0]!.onmessage({
    data: { requestId: 1, status: 'failed', error: 'The file has no sound' },
  });
  await expect(refused).rejects.toThrow('The file has no sound');

  // A failure isn't kept, so '/a' is asked for anew from the same worker. A crash then rejects all
  // that is under way, here two readings at once.
  const [lost, lostToo] = [generator.generate('/a'), generator.generate('/b')];
  workers[0]!.onerror({ message: '' });
  await expect(lost).rejects.toThrow('Worker crashed');
  await expect(lostToo).rejects.toThrow('Worker crashed');
  void generator.generate('/a');
  // The new worker gets the one new request; those lost in the crash aren't sent again.
  expect(workers[1]!.requests).toHaveLength(1);
});

test.each([
  ['both files', { system: true, mic: true }, ['system', 'mic']],
  [
    'a microphone file beside the recording’s own sound',
    { mic: true, mixed: true },
    ['system', 'mic'],
  ],
  ['a microphone file beside a silent recording', { mic: true }, ['mic']],
  ['the recording’s own sound', { mixed: true }, ['mixed']],
  ['silence', {}, []],
])('the tracks of %s', (_, has: Partial<Record<string, boolean>>, ids) => {
  const peaksOf = (id: string) => (has[id] ? sound(1) : null);
  // With a microphone file beside it, the recording's own sound takes the place of the system
  // track. Alone it stays 'mixed'.
  const tracks = arrangeSourceAudio({
    system: peaksOf('system'),
    mic: peaksOf('mic'),
    mixed: peaksOf('mixed'),
  });
  expect(tracks.map(([id]) => id)).toEqual(ids);
});
