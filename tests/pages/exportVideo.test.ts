/*
 * Checks finished videos from outside the page: the exporter runs in the browser, and FFmpeg reads
 * back what it has written. One recording, made once and shared, carries the number of each frame
 * in its brightness, so cuts, lost frames and wrong order show in a list of numbers. The last test
 * makes recordings of its own and compares a video drawn by one thread with the same one drawn by
 * three.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { deriveFilm } from '../../renderer/mediaTiming/film';
import { openPageModule, type PageModule } from '../tools/pageModule';
import { record } from './compareFrames';

let folder: string;
let browser: PageModule<typeof import('./exportVideo.page')>;
let recording: string;

/** How bright frame n of the recording is, from 0 to 255. */
const brightnessOf = (frame: number) => 20 + 2 * frame;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-video-'));
  browser = await openPageModule('tests/pages/exportVideo.page.ts');
  const path = join(folder, 'recording.mp4');
  // Three seconds at 30 frames per second, so 90 frames, each of one even grey: frame 0 has 20,
  // frame 30 has 80 and the last one 198. The low qp keeps compression from shifting these values.
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'color=black:s=160x90:r=30:d=3'],
    ...['-f', 'lavfi', '-i', 'sine=d=3', '-vf', "format=gray,geq='20+2*N',format=yuv420p"],
    ...['-c:v', 'libx264', '-qp', '10', '-color_range', 'tv', path],
  ]);
  recording = browser.mediaUrl(path);
});
afterAll(async () => {
  await browser?.close();
  await rm(folder, { recursive: true, force: true });
});

async function readBrightness(video: Uint8Array, name: string): Promise<number[]> {
  const path = join(folder, name);
  await writeFile(path, video);
  // Each frame shrinks to a single grey pixel, so byte i of the output is frame i. Passthrough
  // keeps FFmpeg from repeating or dropping frames to even out the rate, which would hide a gap.
  const pixels = execFileSync('ffmpeg', [
    ...['-v', 'error', '-i', path, '-fps_mode', 'passthrough'],
    ...['-vf', 'scale=1:1,format=gray', '-f', 'rawvideo', '-'],
  ]);
  return [...pixels];
}

function expectFrames(shown: number[], frames: number[]) {
  expect(shown.length).toBe(frames.length);
  // Frame 60 should read 140, so 138 to 142 pass.
  const wrong = shown.filter((value, i) => Math.abs(value - brightnessOf(frames[i]!)) > 2);
  expect(wrong, shown.join()).toEqual([]);
}

const range = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => from + i);

/**
 * Takes the second of three seconds out. Frames 30 to 59 go, and the 60 that stay fill two
 * seconds.
 */
const cuts = { film: deriveFilm({ trimRegions: [{ id: 'trim-1', startMs: 1000, endMs: 2000 }] }) };
const frames = [...range(0, 30), ...range(60, 90)];

test.each([
  ['the browser', false, 'export.mp4', 'webcodecs'],
  ['FFmpeg in the main process', true, 'export.h264', 'ffmpeg'],
] as const)('a cut recording is written by %s, frame by frame', async (...written) => {
  const [, hasHardwareEncoder, name, by] = written;
  const { video, files, muxOptions, metrics, progress, ...done } = await browser.call.exportVideo({
    videoUrl: recording,
    hasHardwareEncoder,
    config: cuts,
  });
  expect(done.error).toBeNull();
  expectFrames(await readBrightness(video!, name), frames);
  expect(files.length).toBe(1);
  expect(muxOptions).toMatchObject({ audioMode: 'trim-source', outputDurationSec: 2 });
  expect(metrics).toMatchObject({ frameCount: 60, encodeBackend: by });
  const steps = progress.map(({ phase, percentage }) => [phase, percentage] as const);
  // Sorting keeps equal percentages in their order, so the list equals its sorted copy only if
  // progress never goes back.
  expect(steps.toSorted((a, b) => a[1] - b[1])).toEqual(steps);
  expect(steps.at(-1)).toEqual(['finalizing', 99]);
});

test.each([
  ['at the start', false, 0],
  ['while its file is opened', false, 0],
  ['while drawing', false, 20],
  ['at the end', false, 60],
  ['at the start', true, 0],
  ['while drawing', true, 20],
  ['at the end', true, 60],
] as const)(
  'an export that is cancelled %s ends at once and leaves no file (session: %s)',
  async (cancels, hasHardwareEncoder, frameCount) => {
    const { error, files, calls, painted } = await browser.call.exportVideo({
      videoUrl: recording,
      hasHardwareEncoder,
      config: cuts,
      cancels,
    });
    // A count of 20 means that nothing more was painted after the cancel. The files are listed
    // after a short wait for the deletions.
    expect([error, painted, files]).toEqual(['Export cancelled', frameCount, []]);
    expect(calls).not.toContain('sound');
    if (hasHardwareEncoder) expect(calls.at(-1)).toBe('cancel');
  },
);

test.each([false, true])(
  'a sound that fails is made again without drawing anything anew (session: %s)',
  async (hasHardwareEncoder) => {
    const { error, silent, files, painted } = await browser.call.exportVideo({
      videoUrl: recording,
      hasHardwareEncoder,
      config: cuts,
      soundFails: true,
    });
    expect(silent).toMatchObject({ error: expect.stringContaining('Reason: No sound') });
    // One file before the second try and one after it; 60 painted frames rather than 120 show that
    // the pictures were used again.
    expect([error, silent!.files.length, files.length, painted]).toEqual([null, 1, 1, 60]);
  },
);

test('what a graphics card has painted gets the colours of videos', async () => {
  const { video, metrics } = await browser.call.exportEdit({
    ...{ videoUrl: recording, webcamUrl: null, laneCount: 1 },
    edit: { padding: 0, borderRadius: 0, shadowIntensity: 0, showCursor: false },
    config: { preferredRenderBackend: 'webgl' },
  });
  expect(metrics?.renderBackend).toBe('webgl');
  // Frame 30 is stored as 80 and comes out as 1.164 * 64, about 74.5; the factor is 255 / 219. The
  // call also leaves card.mp4 in the folder, which ffprobe needs below.
  const shown = await readBrightness(video!, 'card.mp4');
  // Videos keep brightness from 16 to 235.
  const wrong = shown.filter((value, i) => Math.abs(value - 1.164 * (brightnessOf(i) - 16)) > 5);
  expect([shown.length, wrong]).toEqual([90, []]);
  const entries = 'stream=color_range,color_space,color_transfer,color_primaries';
  const show = ['-v', 'error', '-show_entries', entries, '-of', 'csv=p=0'];
  const colors = execFileSync('ffprobe', [...show, join(folder, 'card.mp4')], { encoding: 'utf8' });
  expect(colors.trim()).toBe('tv,bt709,bt709,bt709');
});

test('an encoder that breaks ends the export with a report', async () => {
  const { error, painted, files } = await browser.call.exportVideo({
    videoUrl: recording,
    encoderFailsAt: 20,
  });
  expect(error).toMatch(/^Vuvavedar \(Beta\) export failed\.\nReason: The encoder broke\n/);
  expect(error).toMatch(/Progress at failure: \d\d\/90 /);
  // A few frames may be on their way when the encoder breaks, but drawing must not run on to the
  // end of the 90.
  expect(painted).toBeLessThan(25);
  expect(files).toEqual([]);
});

/** For each frame, how far the brightness differs in that part of it where it differs most. */
async function compareVideos(videos: readonly Uint8Array[]): Promise<number[]> {
  const paths = videos.map((_, index) => join(folder, `compared-${index}.mp4`));
  await Promise.all(videos.map((video, index) => writeFile(paths[index]!, video)));
  // FFmpeg subtracts the pictures and averages the difference over 16 by 9 fields. A small fault
  // stays visible in its own field, where the mean of the whole picture would drown it.
  const parts = execFileSync('ffmpeg', [
    ...['-v', 'error', ...paths.flatMap((path) => ['-i', path])],
    ...['-lavfi', 'blend=all_mode=difference,format=gray,scale=16:9:flags=area'],
    ...['-fps_mode', 'passthrough', '-f', 'rawvideo', '-'],
  ]);
  // One byte for each of 16 * 9 = 144 fields: frame 2 takes bytes 288 to 431.
  return Array.from({ length: parts.length / 144 }, (_, frame) =>
    Math.max(...parts.subarray(144 * frame, 144 * (frame + 1))),
  );
}

test('a video that several threads draw looks as if one had drawn it', async () => {
  const [screen, webcam] = ['screen.mp4', 'webcam.mp4'].map((name) => join(folder, name));
  // Key frames may lie 100 frames apart, so a thread that begins in the middle has to decode from
  // far before its first picture.
  record(screen!, 'testsrc2=s=640x360:r=30:d=8', '-g', '100');
  record(webcam!, 'testsrc=s=320x180:r=30:d=8', '-g', '100');
  const { mediaUrl, call, page } = browser;
  await page.route('**/{cursors,wallpapers}/**', (route) =>
    route.fulfill({ path: join('public', new URL(route.request().url()).pathname) }),
  );
  const focus = { cx: 0.4, cy: 0.5 };
  // The zoom and the caption reach across the borders of the clips, and the last clip starts at
  // 1010 ms, between the frames at 1000 and 1033.
  const edit = {
    // A cut, a faster part, and one that goes back in the recording.
    clipRegions: [
      { id: 'a', startMs: 0, endMs: 3000, speed: 1 },
      { id: 'b', startMs: 3000, endMs: 4000, sourceStartMs: 5000, speed: 2 },
      { id: 'c', startMs: 4000, endMs: 8000, sourceStartMs: 1010, speed: 1 },
    ],
    zoomRegions: [{ id: 'z', startMs: 2000, endMs: 5500, depth: 3, mode: 'manual', focus }],
    webcam: { enabled: true, sourcePath: webcam, size: 30 },
    autoCaptions: [{ id: 'c', startMs: 500, endMs: 6800, text: 'What is said in the recording' }],
    autoCaptionSettings: { enabled: true },
  };
  const drawWith = (
    laneCount: number,
    options: { isCancelled?: boolean; videoUrl?: string } = {},
  ) =>
    call.exportEdit({
      ...{ videoUrl: mediaUrl(screen!), webcamUrl: mediaUrl(webcam!), edit, laneCount, ...options },
      config: { encodingMode: 'quality' },
    });
  // One after the other, because both install their main process in the same global of the page.
  const [one, several] = [await drawWith(1), await drawWith(3)];
  const differences = await compareVideos([one.video!, several.video!]);
  expect([one, several].map(({ metrics }) => metrics!.laneCount)).toEqual([1, 3]);
  expect(differences.length).toBe(one.metrics!.frameCount);
  expect(Math.max(...differences), differences.join()).toBeLessThan(3);
  expect(several.finished.toSorted((a, b) => a - b)).toEqual(several.finished);

  const cancelled = await drawWith(3, { isCancelled: true });
  expect([cancelled.error, cancelled.files]).toEqual(['Export cancelled', []]);

  // Its index is whole, but the pictures at the end can't be decoded.
  const damaged = join(folder, 'damaged.mp4');
  const bytes = await readFile(screen!);
  // Of 1,000,000 bytes, those from 500,000 to 979,999 would become zero. Only the copy in memory
  // changes, and screen.mp4 stays whole.
  await writeFile(damaged, bytes.fill(0, Math.round(bytes.length / 2), bytes.length - 20_000));
  const failed = await drawWith(3, { videoUrl: mediaUrl(damaged) });
  expect([failed.error?.split('\n')[0], failed.files]).toEqual([
    'Vuvavedar (Beta) export failed.',
    [],
  ]);
  expect(failed.error).toMatch(/VideoDecoder failure/);
});
