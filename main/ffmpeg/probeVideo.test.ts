/*
 * Covers the way from a video file to its metadata: `runFfmpegProcess`, the banner parser, the
 * stream counts, and the request through which a page asks for the metadata. A one-second film
 * made during setup serves the tests that need a real one, while the parser's edge cases use text
 * in the form of FFmpeg's banner. Each request test registers the handler on a context of its own
 * and approves its files there.
 */
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { registerExportProbeIpc } from '../nativeExport/registerExportProbeIpc';
import { createTestContext } from '../testContext';
import { describeFfmpegFailure, type FfmpegRun, runFfmpegProcess } from './ffmpegProcess';
import { parseFfmpegBanner } from './parseFfmpegBanner';
import { parseVideoStreamStats, probeVideoStreamStats } from './probeVideo';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

const folder = mkdtempSync(join(tmpdir(), 'quillary-probe-'));
const film = join(folder, 'film.mp4');
const tone = ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=1'];

beforeAll(() => {
  const inputs = ['testsrc=d=1:s=320x240:r=30000/1001', 'sine=d=1'];
  // The title holds the words that mark streams, and a size, to show that only the stream lines
  // are read.
  execFileSync('ffmpeg', [
    ...['-v', 'error', ...inputs.flatMap((input) => ['-f', 'lavfi', '-i', input])],
    ...['-metadata', 'title=Video: 99x99, Audio: none', '-pix_fmt', 'yuv420p', film],
  ]);
});
afterAll(() => rmSync(folder, { recursive: true }));
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
});

test('a page learns what an approved film holds, and nothing of other files', async () => {
  const context = createTestContext();
  const resolveFfmpegPath = vi.fn(() => 'ffmpeg');
  registerExportProbeIpc(context, { resolveFfmpegPath });
  const page = context.page();
  const probe = (path: string) => page.request('probe-native-video-metadata', path);
  expect(await probe(film)).toEqual({
    success: false,
    error: 'Native metadata probe is not an approved readable media file',
  });
  expect(await probe(' ')).toMatchObject({ success: false });
  // Checked before the approval, because a refusal must not even look for FFmpeg.
  expect(resolveFfmpegPath).not.toHaveBeenCalled();

  await context.approvedMedia.approveMediaPathWithRealpath(film);
  // 30 frames at 30000/1001 last 1.001 seconds, so the lengths are compared loosely, to within
  // 0.05. The rate is exactly 29.97, as the banner prints two decimals.
  expect(await probe(film)).toEqual({
    success: true,
    metadata: {
      width: 320,
      height: 240,
      duration: expect.closeTo(1, 1),
      mediaStartTime: 0,
      streamStartTime: 0,
      streamDuration: expect.closeTo(1, 1),
      frameRate: 29.97,
      codec: expect.stringMatching(/^h264 \(High\) \(avc1/),
      hasAudio: true,
      audioCodec: expect.stringMatching(/^aac \(LC\)/),
      audioSampleRate: 44100,
    },
  });
});

// The film's index is written at its end, so the first 10,000 bytes lack it and FFmpeg can't open
// them. The sound does open but has no picture, so its request fails too, without a message.
test.each([
  ['half of a film', () => readFileSync(film).subarray(0, 10_000), 'damaged or incomplete'],
  ['an empty file', () => '', 'damaged or incomplete'],
  ['a text', () => 'Dear Ada,', 'no video'],
  // It may be heard, and the page itself knows that there is nothing to see.
  ['a sound', () => execFileSync('ffmpeg', [...tone, '-f', 'wav', '-']), undefined],
])('%s that is opened as a film is named for what it is', async (_, read, message) => {
  const context = createTestContext();
  registerExportProbeIpc(context, { resolveFfmpegPath: () => 'ffmpeg' });
  const path = join(folder, 'opened.mp4');
  writeFileSync(path, read());
  const probe = () => context.page().request('probe-native-video-metadata', path);
  // Before the approval the reply must not give away what the file holds.
  expect((await probe()).message).toBeUndefined();
  await context.approvedMedia.approveMediaPathWithRealpath(path);
  const reply = await probe();
  expect(reply.success).toBe(false);
  expect(reply.message).toEqual(message && expect.stringContaining(message));
});

test('a film is told to be renamed when no path leads to it', async () => {
  const context = createTestContext();
  registerExportProbeIpc(context, { resolveFfmpegPath: () => 'ffmpeg' });
  // A lone byte E9 isn't valid UTF-8, so `String(path)` holds a replacement character and no
  // longer names the copied file. The second name ends in a space.
  const latin = Buffer.from(join(folder, 'caf\xe9.mp4'), 'latin1');
  for (const path of [latin, join(folder, 'at home.mp4 ')]) {
    copyFileSync(film, path);
    await context.approvedMedia.approveMediaPathWithRealpath(String(path));
    const reply = await context.page().request('probe-native-video-metadata', String(path));
    expect(reply.message).toContain('rename it');
  }
});

/**
 * One video stream in a container that starts at -0.021; the stream gives no start, so the parser
 * hands it the container's.
 */
const banner = (video: string, duration = '01:02:03.50') =>
  `  Duration: ${duration}, start: -0.021000, bitrate: 151 kb/s\n  Stream #0:0: Video: ${video}`;

test.each([
  ['59.94 fps, 60 tbr', 59.94],
  ['25 tbr, 1k tbn', 25],
  ['1k tbn', 60],
])('a stream with "%s" runs at %d frames a second', (rates, frameRate) => {
  expect(parseFfmpegBanner(banner(`vp8, yuv420p(tv), 1920x1080, ${rates}`))).toMatchObject({
    width: 1920,
    height: 1080,
    duration: 3723.5,
    mediaStartTime: -0.021,
    streamStartTime: -0.021,
    frameRate,
    hasAudio: false,
  });
});

// Turned by 90, the sides swap. With two SARs the last counts: 720 × 64 / 45 = 1024. High pixels
// stretch the height, 480 × 9 / 8 = 540, and a half turn swaps nothing.
test.each([
  ['lies on its side', '1920x1080 [SAR 1:1 DAR 16:9]', '-90.00', { width: 1080, height: 1920 }],
  ['has wide pixels', '720x576 [SAR 1:1 DAR 5:4], SAR 64:45 DAR 16:9', '0.00', { width: 1024 }],
  ['has high pixels', '720x480, SAR 8:9 DAR 4:3', '180.00', { width: 720, height: 540 }],
])('a picture that %s is as large as it is seen', (_, size, angle, expected) => {
  const details = `    Side data:\n      displaymatrix: rotation of ${angle} degrees`;
  const text = `${banner(`h264, yuv420p(tv, bt709/unknown/unknown), ${size}, 25 fps`)}\n${details}`;
  expect(parseFfmpegBanner(text)).toMatchObject({
    ...expected,
    ...{ needsReshaping: true, colorMatrix: 'bt709' },
  });
});

test.each([
  ['has no known length', banner('vp8, 1920x1080, 30 fps', 'N/A')],
  ['is empty', banner('vp8, 1920x1080, 30 fps', '00:00:00.00')],
  ['has no picture size', banner('vp8, 30 fps')],
  ['has no picture', '  Duration: 00:00:01.00, start: 0.000000\n  Stream #0:0: Audio: mp3'],
])('a file that %s is no video', (_, text) => {
  expect(parseFfmpegBanner(text)).toBeNull();
});

test('frames are counted, and taken from the file’s own notes when they can’t be', async () => {
  expect(await probeVideoStreamStats('ffprobe', film)).toEqual({
    durationSec: expect.closeTo(1, 1),
    frameCount: 30,
    frameRate: expect.closeTo(29.97, 2),
  });
  // Zero packets count as not told, so `nb_frames` steps in; `0/0` has no usable parts, and there
  // is no `r_frame_rate` to fall back on.
  const stream = { nb_read_packets: '0', nb_frames: '120', avg_frame_rate: '0/0' };
  expect(parseVideoStreamStats(JSON.stringify({ streams: [stream] }))).toEqual({
    durationSec: null,
    frameCount: 120,
    frameRate: null,
  });
  expect(() => parseVideoStreamStats('{"streams": []}')).toThrow('Unable to parse');
});

test('a run ends with its program, its time limit or a cancel', async () => {
  // `-re` reads at the film's own pace and `testsrc` has no end here, so nothing but a kill stops
  // it.
  const endless = ['-v', 'error', '-re', '-f', 'lavfi', '-i', 'testsrc', '-f', 'null', '-'];
  const killed = { success: false, code: null, signal: 'SIGKILL' };
  expect(await runFfmpegProcess('ffmpeg', endless, 200)).toMatchObject(killed);

  const run: FfmpegRun = { terminating: false, currentProcess: null };
  const running = runFfmpegProcess('ffmpeg', endless, 10_000, run);
  // The child is already there, as `runFfmpegProcess` sets it before it returns its promise.
  run.terminating = true;
  run.currentProcess?.kill('SIGKILL');
  expect(await running).toMatchObject(killed);
  expect(run.currentProcess).toBeNull();
  // The same run is still terminating, so the new program is killed as soon as it is spawned.
  expect(await runFfmpegProcess('ffmpeg', endless, 10_000, run)).toMatchObject(killed);

  const failed = await runFfmpegProcess('ffmpeg', ['-v', 'error', '-i', '/missing'], 10_000);
  expect(describeFfmpegFailure(failed)).toMatch(/No such file/);
  // Nothing was started: the spawn error's text becomes `stderr`, and there is no exit code.
  expect(await runFfmpegProcess('/missing/ffmpeg', [], 10_000)).toMatchObject({
    success: false,
    stderr: expect.stringContaining('ENOENT'),
    code: null,
  });
  expect(describeFfmpegFailure({ stderr: ' ', code: null, signal: 'SIGKILL' })).toBe(
    'FFmpeg exited with code unknown (signal SIGKILL)',
  );
});
