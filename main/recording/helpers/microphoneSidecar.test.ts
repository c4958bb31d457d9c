/*
 * Checks how a microphone track is cleaned, stored and described, with a real ffmpeg and a fresh
 * temporary folder for each test. A generated track with a hole in its timestamps and a tone from
 * the first second on goes through storeMicrophoneSidecar, and the onset in the stored WAV shows
 * whether time was kept. The other tests cover input that is no sound, a lack of ffmpeg, and the
 * reading of a page's metadata.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FfmpegPrograms } from '../../ffmpeg/ffmpegPrograms';
import { readMicrophoneMetadata } from './microphoneMetadata';
import { storeMicrophoneSidecar } from './microphoneSidecar';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000 });

let folder: string;
/**
 * Bare names, so the system looks the programs up in PATH.
 */
const programs = { resolveFfmpegPath: () => 'ffmpeg', resolveFfprobePath: () => 'ffprobe' };

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quillary-microphone-'));
  // Failed cleaning is logged with console.error, and some tests cause it on purpose.
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await rm(folder, { recursive: true });
});

const store = (data: Uint8Array, metadata: object, found: FfmpegPrograms = programs) =>
  storeMicrophoneSidecar(data, join(folder, 'take.mp4'), metadata, { env: {}, programs: found });

/** Silence with a gap, and a tone from the first second on. */
async function recordTone(): Promise<Uint8Array> {
  const path = join(folder, 'tone.webm');
  const tone = "aevalsrc='if(gte(t,1),0.5*sin(2*PI*880*t),0)':s=48000:d=2";
  // Dropping the frames from 0.3 to 0.6 leaves the later timestamps as they are. Cleaning that
  // merely closed the hole would move the tone to about 700 ms.
  const input = ['-f', 'lavfi', '-i', tone, '-af', "aselect='not(between(t,0.3,0.6))'"];
  execFileSync('ffmpeg', ['-v', 'error', ...input, '-c:a', 'libopus', path]);
  const data = await readFile(path);
  await rm(path);
  return data;
}

test.each(['processed', 'no-agc'])('cleaned speech stays in step: %s', async (profile) => {
  const path = await store(await recordTone(), {
    startDelayMs: 12.4,
    browserMicrophoneProfile: profile,
  });
  const wav = await readFile(path);
  // The samples start after the four letters of 'data' and four bytes of size. slice copies them,
  // so the Int16Array begins at an aligned offset.
  const samples = new Int16Array(wav.buffer.slice(wav.byteOffset + wav.indexOf('data') + 8));
  // At 48000 Hz a millisecond has 48 samples. If no sample is loud enough, findIndex gives -1 and
  // the next check fails.
  const onsetMs = samples.findIndex((sample) => Math.abs(sample) > 2000) / 48;
  expect(Math.abs(onsetMs - 1000)).toBeLessThan(12);
  expect(JSON.parse(await readFile(`${path}.json`, 'utf8')).startDelayMs).toBe(12);
});

test('what can not be cleaned is kept as it came, and what is no sound is refused', async () => {
  // Both filter chains fail on these bytes and no audio stream is found, so the track is refused.
  await expect(store(Buffer.from('noise'), { startDelayMs: 3 })).rejects.toThrow('no sound');
  // The temporary copy of the received bytes must be gone after a refusal too.
  expect(await readdir(folder)).toEqual([]);

  const withoutFfmpeg = {
    ...programs,
    // Without a path to ffmpeg neither cleaning nor the check for sound can run, so the bytes are
    // copied unchanged.
    resolveFfmpegPath: () => Promise.reject(new Error('FFmpeg binary is unavailable.')),
  };
  const path = await store(Buffer.from('tone'), { startDelayMs: -3 }, withoutFfmpeg);
  expect(await readFile(path, 'utf8')).toBe('tone');
  expect(await readdir(folder)).toContain('take.mic.webm');
});

test('what a page tells of its recorder is made usable, and gaps are explained', () => {
  expect(
    readMicrophoneMetadata({ startDelayMs: -1, mediaTrackSettings: { a: {} } }),
  ).toBeUndefined();
  const chunk = (index: number, elapsedMs: number, deltaMs: number, recordedDeltaMs = deltaMs) => ({
    index,
    size: 10,
    elapsedMs,
    deltaMs,
    recordedDeltaMs,
  });
  // The delta of -5 becomes 0, the chunk with elapsedMs -1 and the text entry are dropped, and so
  // are the numeric mimeType and the end before its start.
  const paused = readMicrophoneMetadata({
    mediaRecorder: { timesliceMs: 250, mimeType: 7 },
    chunkEvents: [chunk(0, 250, -5), chunk(1, -1, 0), chunk(2, 2250, 2000, 250), 'noise'],
    pauseIntervals: [{ startElapsedMs: 300, endElapsedMs: 200, durationMs: 1750 }],
  });
  expect(paused).toEqual({
    mediaRecorder: { timesliceMs: 250 },
    chunkEvents: [chunk(0, 250, 0), chunk(2, 2250, 2000, 250)],
    pauseIntervals: [{ startElapsedMs: 300, durationMs: 1750 }],
    chunkTiming: expect.objectContaining({
      status: 'pause-accounted',
      thresholdMs: 625,
      wallClockGaps: [{ index: 2, deltaMs: 2000, elapsedMs: 2250 }],
      recordedGapCount: 0,
    }),
  });
  // No pause and no recorder are given, so the usual threshold of 625 applies and 900 is a gap in
  // recorded time.
  const broken = readMicrophoneMetadata({ chunkEvents: [chunk(0, 900, 900)] });
  expect(broken?.chunkTiming?.status).toBe('needs-review');
});
