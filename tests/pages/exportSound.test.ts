/*
 * Mixes sounds and writes videos in a browser page, then judges the results by measuring them.
 * FFmpeg makes the inputs as plain tones whose pitch tells which second or which file is heard, so
 * an expected result is a list of stretches with a tone and a level. The local render function
 * covers mixes that must succeed; tests of failures call the page directly, since it returns the
 * error message. The temporary folder and the page are needed before any file can be made.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { measureSound, type SoundMeter } from '../tools/measureSound';
import { openPageModule, type PageModule } from '../tools/pageModule';
import type { SoundEdit } from './exportSound.page';

let folder: string;
let browser: PageModule<typeof import('./exportSound.page')>;
let recording: string;

/**
 * Waits for FFmpeg to finish and returns the address for the page, not the path. Options apply to
 * the output if they follow the last input.
 */
function makeFile(name: string, ...options: string[]): string {
  const path = join(folder, name);
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...options, path]);
  return browser.mediaUrl(path);
}

/** The tone tells the second of the recording: 300 Hz in the first, 400 Hz in the next … */
const STEPS = 'aevalsrc=0.5*sin(2*PI*(300+100*floor(t))*t)';

const tone = (frequency: number, seconds: number, rate = 48_000) => [
  ...['-f', 'lavfi'],
  ...['-i', `aevalsrc=0.5*sin(2*PI*${frequency}*t):s=${rate}:d=${seconds}`],
];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-sound-'));
  browser = await openPageModule('tests/pages/exportSound.page.ts');
  // Each second holds a whole number of waves up to its end, such as 300 in the first and 400 in
  // the next, so the pitch changes without a click.
  recording = makeFile(
    'recording.mp4',
    ...['-f', 'lavfi', '-i', 'color=s=64x64:r=30:d=8', '-f', 'lavfi', '-i', `${STEPS}:s=44100:d=8`],
    ...['-c:v', 'libx264', '-c:a', 'aac', '-b:a', '192k'],
  );
});
afterAll(async () => {
  await browser?.close();
  await rm(folder, { recursive: true, force: true });
});

async function save(name: string, data: Uint8Array): Promise<string> {
  const path = join(folder, name);
  await writeFile(path, data);
  return path;
}

/**
 * Besides measuring, this makes sure that the stream was opened and closed once, without an abort,
 * and that the progress ended at 1.
 */
async function render(edit: Partial<SoundEdit>) {
  const mix = await browser.call.render({ videoUrl: recording, ...edit });
  expect(mix).toMatchObject({ failure: null, calls: ['open', 'close'] });
  expect(mix.progress.at(-1)).toBe(1);
  return measureSound(await save('mix.wav', mix.wav));
}

type Stretch = [startSec: number, endSec: number, tone: number, level: number];

/** A level of 0 is silence, whatever the tone. */
function expectSound(sound: SoundMeter, stretches: readonly Stretch[]) {
  for (const [start, end, tone, level] of stretches) {
    // Leaves out 0.05 s at both ends, where the neighbouring stretch may still be heard.
    const heard = sound.between(start + 0.05, end - 0.05);
    const where = `${start} to ${end} s: ${heard.tone} Hz at ${heard.level}`;
    expect(Math.abs(heard.level - level), where).toBeLessThan(0.02);
    // One percent is 3 Hz at 300 Hz, far less than the 100 Hz between two seconds of the
    // recording. Silence has no tone to compare.
    if (level > 0) expect(Math.abs(heard.tone - tone), where).toBeLessThan(0.01 * tone);
  }
}

const speed = (startMs: number, endMs: number, factor: number) => ({
  id: 'speed-1',
  startMs,
  endMs,
  speed: factor,
});
const trim = (startMs: number, endMs: number) => ({ id: `trim-${startMs}`, startMs, endMs });

test('the sound follows cuts and speeds, and keeps its pitch', async () => {
  const sound = await render({
    trimRegions: [trim(1000, 3000), trim(7000, 8000)],
    speedRegions: [speed(4000, 6000, 2), speed(6000, 7000, 0.5)],
  });
  // 0 to 1 s, 3 to 4 s, 4 to 6 s in one second, 6 to 7 s in two.
  expect(sound.duration).toBeCloseTo(5, 3);
  // Second 3 of the recording has 600 Hz, seconds 4 and 5 have 700 and 800 and take half a second
  // each. Second 6 must stay at 900 Hz at half speed, where plain stretching would give 450.
  expectSound(sound, [
    [0, 1, 300, 0.5],
    [1, 2, 600, 0.5],
    [2, 2.5, 700, 0.5],
    [2.5, 3, 800, 0.5],
    [3, 5, 900, 0.5],
  ]);
});

test.each([
  ['mp4', 'aac'],
  ['webm', 'libopus'],
])('the sound of %s files (%s) stays in step with the picture', async (extension, codec) => {
  // The tone sounds from 2 to 5 s only. Commas separate filters in FFmpeg, so those inside the
  // expression need a backslash.
  const videoUrl = makeFile(
    `gated.${extension}`,
    ...['-f', 'lavfi', '-i', 'color=s=64x64:r=30:d=8'],
    ...['-f', 'lavfi', '-i', 'aevalsrc=0.5*sin(2*PI*440*t)*between(t\\,2\\,5):s=48000:d=8'],
    ...['-c:v', extension === 'webm' ? 'libvpx' : 'libx264', '-c:a', codec],
  );
  const sound = await render({ videoUrl, trimRegions: [trim(3000, 4000)] });
  // Cutting out 3 to 4 s leaves the tone from 2 to 4 s. The limit of 3 ms is strict enough to
  // notice one AAC frame too many, which is 1024 samples or 21 ms.
  expect(Math.abs(sound.start - 2)).toBeLessThan(0.003);
  expect(Math.abs(sound.end - 4)).toBeLessThan(0.003);
});

test('each clip has its level, and added sound plays on over a cut', async () => {
  const clip = (id: string, startMs: number, endMs: number, sourceStartMs: number) => ({
    id,
    startMs,
    endMs,
    sourceStartMs,
    speed: 1,
  });
  // The clips have a gap of two seconds between them, which the output hasn't.
  const sound = await render({
    clipRegions: [
      clip('clip-1', 0, 1000, 0),
      { ...clip('clip-2', 1000, 2000, 1000), muted: true },
      clip('clip-3', 4000, 6000, 4000),
    ],
    sourceAudioTrackSettingsByClip: { 'clip-3': { mixed: { volume: 0.2, normalize: false } } },
    audioRegions: [
      {
        id: 'audio-1',
        startMs: 1500,
        endMs: 4500,
        audioPath: makeFile('music.wav', ...tone(3000, 20)),
        volume: 0.4,
        normalize: false,
        trackIndex: 0,
      },
    ],
  });
  expect(sound.duration).toBeCloseTo(4, 3);
  // The added sound covers 1.5 to 4.5 s of the timeline. Without the gap that is 1.5 to 2.5 s of
  // the output, at 0.5 × 0.4 = 0.2. The last clip plays at 0.5 × 0.2 = 0.1, first with the 700 Hz
  // of second 4.
  expectSound(sound, [
    [0, 1, 300, 0.5],
    [1, 1.5, 0, 0],
    [1.5, 2, 3000, 0.2],
    [2.5, 3, 700, 0.1],
    [3, 4, 800, 0.1],
  ]);
});

test('separate sound files take part from where they start', async () => {
  const system = makeFile('recording.system.wav', ...tone(500, 5.5, 44_100));
  const microphone = makeFile('recording.mic.wav', ...tone(1500, 4, 16_000));
  const sound = await render({
    sourceAudioFallbackPaths: [system, microphone],
    sourceAudioFallbackStartDelayMsByPath: { [system]: 500, [microphone]: 6000 },
  });
  expect(sound.start).toBeCloseTo(0.5, 2);
  // The recording's own 300 Hz must not be heard, so the first half second is silent. The
  // microphone starts at 6 s and would last until 10, but the film ends at 8.
  expectSound(sound, [
    [0, 0.5, 0, 0],
    [0.5, 6, 500, 0.5],
    [6, 8, 1500, 0.5],
  ]);
});

/**
 * Makes HE-AAC out of AAC, which FFmpeg can't write: each frame gets a part for the higher tones. It is
 * empty, but decoders double the rate for it.
 */
function announceHigherTones(aac: Buffer): Buffer {
  const frames: Buffer[] = [];
  for (let start = 0; start < aac.length; ) {
    // A copy, so that the new length doesn't get into the input. The header is taken to be 7 bytes
    // long.
    const header = Buffer.from(aac.subarray(start, start + 7));
    // The length has 13 bits spread over three bytes, and it includes the header.
    const end = start + ((header.readUInt32BE(3) >> 13) & 0x1fff);
    // The parts of a frame don't begin at whole bytes, so they are cut and joined as text made of
    // ones and zeros.
    const bits = Array.from(aac.subarray(start + 7, end), (byte) =>
      byte.toString(2).padStart(8, '0'),
    ).join('');
    // A frame ends with three ones, and zeros up to the next byte.
    const sound = bits.slice(0, bits.lastIndexOf('1') - 2);
    const longer = `${sound}11000101101${'0'.repeat(12)}111`;
    // The added part has 23 bits, so the last byte is seldom full and gets zeros at its right end.
    const bytes = longer.match(/.{1,8}/g)!.map((byte) => Number.parseInt(byte.padEnd(8, '0'), 2));
    const size = 7 + bytes.length;
    // Clears the old length and puts in the new one, leaving the bits around it. Bit operations
    // give signed numbers, and the shift by zero makes the result one that can be written as
    // unsigned.
    header.writeUInt32BE(((header.readUInt32BE(3) & ~(0x1fff << 13)) | (size << 13)) >>> 0, 3);
    frames.push(header, Buffer.from(bytes));
    start = end;
  }
  return Buffer.concat(frames);
}

test('HE-AAC sounds as it does elsewhere, although its file names half of its rate', async () => {
  makeFile('plain.aac', ...tone(440, 6, 24_000), '-ac', '2');
  const music = await save(
    'music.aac',
    announceHigherTones(await readFile(join(folder, 'plain.aac'))),
  );
  const region = { id: 'a', startMs: 0, endMs: 5000, volume: 1, normalize: false, trackIndex: 0 };
  const sound = await render({
    clipRegions: [{ id: 'clip-1', startMs: 0, endMs: 5000, speed: 1, muted: true }],
    audioRegions: [{ ...region, audioPath: browser.mediaUrl(music) }],
  });
  // FFmpeg spreads one channel over two at 0.707 of its level, which gives 0.354. A rate wrong by
  // a factor of two would move the tone to 220 or 880 Hz.
  expectSound(sound, [[1, 5, 440, 0.5 * Math.SQRT1_2]]);
});

test('a sound that cannot be read ends the export with its name', async () => {
  const missing = browser.mediaUrl(join(folder, 'gone.mic.wav'));
  const broken = browser.mediaUrl(await save('broken.mic.wav', Buffer.from('no sound')));
  for (const path of [missing, broken]) {
    const edit = { videoUrl: recording, sourceAudioFallbackPaths: [path] };
    const { failure, calls } = await browser.call.render(edit);
    // The name must be followed by a reason, of whatever wording.
    expect(failure).toMatch(/(gone|broken)\.mic\.wav” can’t be read: ./);
    expect(calls).toEqual(['open', 'abort']);
  }
  // Cancelling goes the same way as a failure: the stream is aborted and not closed.
  expect(await browser.call.render({ videoUrl: recording }, 0.3)).toMatchObject({
    failure: 'Export cancelled',
    calls: ['open', 'abort'],
  });
});

test.each(['stream', 'buffer'] as const)('a video is written, index first (%s)', async (mode) => {
  const { video, ...result } = await browser.call.writeVideo(mode);
  // A stream must report exactly as many bytes as the file has. A buffer has no such number.
  expect(result).toEqual(mode === 'stream' ? { mode, bytesWritten: video.length } : { mode });
  const streams = execFileSync(
    'ffprobe',
    [
      ...['-v', 'error', '-count_frames', '-show_entries', 'stream=codec_name,nb_read_frames'],
      await save(`${mode}.mp4`, video),
    ],
    { encoding: 'utf8' },
  );
  expect(streams).toContain('codec_name=h264\nnb_read_frames=240');
  const bytes = Buffer.from(video);
  // With the index in front of the pictures, a player can start before it has the whole file.
  expect(bytes.indexOf('moov')).toBeLessThan(bytes.indexOf('mdat'));
});

test('an export that fails or is cancelled leaves no file', async () => {
  // Nothing may have been written by the time of the cancelling, as the streams keep their bytes
  // after an abort.
  expect(await browser.call.giveUpVideos()).toEqual({
    failure: 'The disk is full',
    full: ['open', 'abort'],
    cancelled: ['open', 'abort'],
    left: 0,
  });
});
