/*
 * Runs layout exports through the same messages that a page sends, with small Node scripts in
 * place of the graphics card programs and a real FFmpeg making the videos. Each script logs its
 * arguments and the text files it was given, so the tests can compare exactly what reached it. A
 * setting in the environment makes a chosen script fail, which shows what the export falls back
 * to. The last two tests call the source copy and the small parsers directly.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type {
  GraphicsCardLayout,
  NativeStaticLayoutRequest,
} from '../../../../bridge/records/staticLayoutExport';
import { turnVideo } from '../../../../tests/tools/turnVideo';
import { probeVideoMetadataWithFfmpeg } from '../../../ffmpeg/probeVideo';
import { createTestContext } from '../../../testContext';
import { registerNativeExportIpc } from '../../registerNativeExportIpc';
import { checkCudaCompositorOutput } from './checkHelperSummary';
import { formatNumberArg } from './helperFiles';
import { createStepDetector, parseHelperProgressLine, readStallLimit } from './helperProgress';
import { chooseProxyBitrate, isH264CodecName, prepareSourceProxy } from './prepareSourceProxy';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

/**
 * Recording, scripts, their logs and the copies all lie in this folder, which is removed after the
 * last test.
 */
const folder = mkdtempSync(join(tmpdir(), 'quillary-card-'));
const recording = join(folder, 'recording.mp4');

/** Reads all that it is given and writes a video of the size and length that it is asked for. */
const program = `#!/usr/bin/env node
const { execFileSync } = require('node:child_process');
const { readFileSync, writeFileSync } = require('node:fs');
const args = process.argv.slice(2);
const read = (name) => args[args.indexOf(name) + 1];
const files = Object.fromEntries(
  args.flatMap((name, i) => (/[.](csv|tsv|json)$/.test(args[i + 1]) ? [[name, readFileSync(args[i + 1], 'utf8')]] : [])),
);
writeFileSync(process.argv[1] + '.log', JSON.stringify({ args, files }));
const report = (currentFrame, percentage) =>
  console.error('PROGRESS ' + JSON.stringify({ currentFrame, totalFrames: 30, percentage }));
report(20, 66);
if (process.env.BROKEN?.includes(process.argv[1])) {
  console.error('The card is gone');
  process.exit(1);
}
report(10, 33);
const seconds = args.includes('--seconds') ? read('--seconds') : read('--duration-sec');
const picture = 'testsrc=s=' + read('--width') + 'x' + read('--height') + ':r=' + read('--fps') + ':d=' + seconds;
execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', picture, '-pix_fmt', 'yuv420p', read('--output')]);
const frames = Math.round(seconds * read('--fps'));
console.log(JSON.stringify({ success: true, frames, seconds, nativeSummary: { frames }, outputVideo: { nb_frames: frames, duration: seconds } }));
`;
/**
 * Both files hold the same program. It writes its log beside its own path, so each log tells what
 * that one program was given.
 */
const exporter = join(folder, 'exporter.cjs');
const compositor = join(folder, 'compositor.cjs');

// The scripts need the executable bit to be started directly. The recording is 160 × 90, 30
// pictures a second and two seconds long, and the tests rely on these numbers.
beforeAll(() => {
  for (const path of [exporter, compositor]) writeFileSync(path, program, { mode: 0o755 });
  const picture = ['-f', 'lavfi', '-i', 'testsrc=s=160x90:r=30:d=2', '-pix_fmt', 'yuv420p'];
  execFileSync('ffmpeg', ['-v', 'error', ...picture, recording]);
});
afterAll(() => rmSync(folder, { recursive: true }));
// Keeps the expected warnings about failing programs out of the test output.
beforeEach(() => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
});

/**
 * A third has no exact decimal form, so this time shows the rounding to six places in the zoom
 * file.
 */
const zoom: GraphicsCardLayout['zoom'] = [{ timeMs: 1 / 3, scale: 1.5, x: -10, y: 0 }];
/**
 * The first sample has values out of range: in the telemetry file cy 2 becomes 1 and bounceScale
 * 0.05 becomes 0.1. The second has no usable cx and must not appear there at all.
 */
const cursor: GraphicsCardLayout['cursor'] = {
  samples: [
    { timeMs: 0, cx: 0.25, cy: 2, cursorTypeIndex: 2, bounceScale: 0.05, visible: true },
    { timeMs: 33, cx: Number.NaN, cy: 0, cursorTypeIndex: 0, bounceScale: 1, visible: true },
  ],
  height: 40,
  atlasPngDataUrl: 'data:image/png;base64,AAAA',
  atlasEntries: [
    {
      ...{ cursorType: 'arrow', index: 0, x: 2, y: 2, width: 100, height: 256 },
      ...{ anchorX: 0.1, anchorY: 0, aspectRatio: 0.5 },
    },
  ],
};

/**
 * Exports one second of the recording as if on Windows, and returns the reply, the frame numbers
 * of the progress messages in the order received, and the user data folder.
 */
async function exportOnWindows(
  more: Partial<GraphicsCardLayout>,
  env: Record<string, string> = {},
) {
  // The platform is only claimed, so the Windows path can be tested on other systems. PATH is
  // passed on because the scripts look for node and ffmpeg there, and env comes last so that a
  // test can override any setting.
  const context = createTestContext({
    platform: 'win32',
    env: {
      PATH: process.env.PATH,
      QUILLARY_WINDOWS_GPU_EXPORT_EXE: exporter,
      QUILLARY_NVIDIA_CUDA_EXPORT_SCRIPT: compositor,
      ...env,
    },
  });
  registerNativeExportIpc(context, {
    resolveFfmpegPath: () => 'ffmpeg',
    resolveFfprobePath: () => 'ffprobe',
  });
  // The recording was not made through the app, so it is approved before the page may name it.
  await context.approvedMedia.approveMediaPathWithRealpath(recording);
  const page = context.page();
  // The background is uploaded as a page would do it, and the temp path from the reply goes into
  // the layout. One byte is enough, since the scripts read only csv, tsv and json files.
  const opened = await page.request('export-stream-open', { extension: 'png' });
  const { streamId = '', tempPath = '' } = opened;
  await page.request('export-stream-write', streamId, 0, new Uint8Array([1]));
  await page.request('export-stream-close', streamId);
  // The segment takes 500 to 1500 ms of the source at normal speed, which gives 1000 ms of output
  // and so matches durationSec. At 30 pictures a second that makes the 30 frames that the script
  // reports.
  const request: NativeStaticLayoutRequest = {
    ...{ sessionId: 'card', inputPath: recording, durationSec: 1 },
    ...{ width: 160, height: 90, frameRate: 30, bitrate: 8_000_000, encodingMode: 'balanced' },
    ...{ contentWidth: 160, contentHeight: 90, offsetX: 0, offsetY: 0 },
    ...{ sourceWidth: 160, sourceHeight: 90, allowsSoftware: true },
    pictureRuns: [{ lastMs: 1500, originMs: 516, stepMs: 1000 / 30, firstFrame: 0 }],
    timelineSegments: [
      { sourceStartMs: 500, sourceEndMs: 1500, outputStartMs: 0, outputEndMs: 1000, speed: 1 },
    ],
    graphicsCard: {
      ...{ usesNvidiaCuda: false, backgroundPath: tempPath, borderRadius: 8, shadowIntensity: 0.5 },
      ...more,
    },
  };
  const reply = await page.request('native-static-layout-export', request);
  const frames = page
    .received('native-static-layout-export-progress')
    .flat()
    .map(({ currentFrame }) => currentFrame);
  return { reply, frames, userData: context.directories.userData };
}

/**
 * Each run overwrites the log, so this shows the latest run of that program.
 */
const readLog = (path: string) =>
  JSON.parse(readFileSync(`${path}.log`, 'utf8')) as {
    args: string[];
    files: Record<string, string>;
  };

test('a program for graphics cards gets cursor, zoom and cuts, and its video is taken', async () => {
  const { reply, userData } = await exportOnWindows({ cursor, zoom });
  const backend = 'windows-d3d11-compositor';
  // No fallback may be counted, so the first program tried has to be the one whose video was
  // taken.
  expect(reply).toMatchObject({
    ...{ success: true, encoderName: backend },
    metrics: { chunks: [{ backend, windowsGpuSummary: { frames: 30 } }], fallbackChunkCount: 0 },
  });
  const { args, files } = readLog(exporter);
  // A shadow intensity of 0.5 reaches the program as 64 × 0.5 = 32.
  expect(args.join(' ')).toContain('--radius 8 --shadow 32 --content-left 0');
  // These are the files' whole contents. The timeline row reads source start, source end, output
  // start, output end and speed.
  expect(files).toEqual({
    '--cursor-telemetry': '0,0.25,1,2,0.1,1',
    '--cursor-atlas-metadata': '0,2,2,100,256,0.1,0,0.5',
    '--zoom-telemetry': '0.333333,1.5,-10,0',
    '--timeline-map': '500,1500,0,1000,1\n',
  });
  // Diagnostics are on unless they are switched off, and one export leaves three entries.
  expect(readdirSync(join(userData, 'native-export-diagnostics')).length).toBe(3);
});

test('when NVIDIA’s way fails the next one is taken, and the progress never goes back', async () => {
  // The switch in the environment is enough to have the compositor tried, although the layout says
  // usesNvidiaCuda: false.
  const env = {
    BROKEN: compositor,
    QUILLARY_EXPERIMENTAL_NVIDIA_CUDA_EXPORT: '1',
    QUILLARY_NATIVE_EXPORT_DIAGNOSTICS: 'off',
  };
  const { reply, frames, userData } = await exportOnWindows({ cursor }, env);
  expect(reply).toMatchObject({
    ...{ success: true, encoderName: 'windows-d3d11-compositor' },
    metrics: { fallbackChunkCount: 1 },
  });
  expect(readLog(compositor).args).toContain('--video-only');
  // The compositor reports frame 20 and then fails, and the exporter reports 20 and then 10. The
  // frames can only be in order if steps backwards are held back, also across the two programs.
  expect(frames).toEqual(frames.toSorted((a, b) => a - b));
  // Switching diagnostics off must keep the folder itself from being made.
  expect(readdirSync(userData)).not.toContain('native-export-diagnostics');
});

test('without such a program FFmpeg renders, but never a video that misses its zoom', async () => {
  const env = { BROKEN: exporter };
  // Without zoom or cursor, software can make the same picture, so the failure is covered up by
  // libx264.
  expect((await exportOnWindows({}, env)).reply).toMatchObject({ encoderName: 'libx264' });
  const { reply } = await exportOnWindows({ zoom }, env);
  // With a zoom the export fails instead, and the page gets the text that the program printed to
  // stderr.
  expect(reply).toEqual({ success: false, error: 'The card is gone' });
});

// The turned recording must come out as 90 × 160, so the rotation is in the pictures themselves,
// and it must keep its two seconds.
test('a film that cards can’t read is copied for them, upright and to its end', async () => {
  const lying = join(folder, 'lying.mp4');
  await turnVideo(recording, lying);
  const request = { inputPath: lying, frameRate: 30, bitrate: 1e6 } as NativeStaticLayoutRequest;
  const copy = join(folder, 'copy.mp4');
  const run = { terminating: false, currentProcess: null };
  expect(await prepareSourceProxy('ffmpeg', request, copy, run)).toMatchObject({ inputPath: copy });
  expect(await probeVideoMetadataWithFfmpeg('ffmpeg', copy)).toMatchObject({
    ...{ width: 90, height: 160, duration: expect.closeTo(2, 1) },
  });

  // This FFmpeg stops after one second because -t 1 is put before all other arguments. The copy is
  // then half as long as its source and has to be refused.
  const hasty = join(folder, 'hasty.sh');
  writeFileSync(hasty, '#!/bin/sh\nexec ffmpeg -t 1 "$@"\n', { mode: 0o755 });
  await expect(prepareSourceProxy(hasty, request, copy, run)).rejects.toThrow(
    // FFmpeg's versions count the last picture's time or leave it out.
    /^Native source proxy is invalid: proxy duration (1.000|0.9\d+)s shorter than expected 2.000s/,
  );
});

test('what the programs print and take is read and written exactly', () => {
  // Six decimals at most and no exponent: 1e-7 becomes 0, where String would give 1e-7.
  expect([0.5, 1 / 3, 30, 1e-7].map(formatNumberArg)).toEqual(['0.5', '0.333333', '30', '0']);
  expect(parseHelperProgressLine('PROGRESS{}')).toBeNull();
  expect(parseHelperProgressLine('PROGRESS {"currentFrame":1,"totalFrames":0}')).toBeNull();
  // The detector remembers the step before. The same step again is no news, but the same numbers
  // with another stage are.
  const isStep = createStepDetector();
  const step = { currentFrame: 3, totalFrames: 9, percentage: 30 };
  expect([step, step, { ...step, stage: 'finalizing' as const }].map(isStep)).toEqual([
    true,
    false,
    true,
  ]);
  // 5000 is raised to 10,000 ms, off means no limit, and without a setting the limit is 120,000
  // ms.
  expect(['5000', 'off', undefined].map(readStallLimit)).toEqual([10_000, null, 120_000]);

  // 284 is one below the minimum of 285, and 10.6 s is 0.6 s off where 0.5 s is allowed. The
  // missing nb_frames adds no complaint.
  const summary = { outputVideo: { duration: '10.6' }, nativeSummary: { frames: 284 } };
  expect(checkCudaCompositorOutput(summary, { durationSec: 10, frameCount: 300 })).toEqual([
    'native frames 284 below expected minimum 285',
    'output video duration 10.600s differs from expected 10.000s',
  ]);
  const hd = { width: 1920, height: 1080 };
  // At this size 8 Mbit/s is raised to 24, while 80 Mbit/s is already enough and stays.
  expect(chooseProxyBitrate({ bitrate: 8e6, frameRate: 30 }, hd)).toBe(24_000_000);
  expect(chooseProxyBitrate({ bitrate: 8e7, frameRate: 30 }, hd)).toBe(80_000_000);
  expect(['h264 (High)', 'H.264', 'avc1.64', 'hevc', 'vp9'].map(isH264CodecName)).toEqual([
    ...[true, true, true, false, false],
  ]);
});
