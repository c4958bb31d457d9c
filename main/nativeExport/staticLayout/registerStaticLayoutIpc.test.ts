/*
 * Runs whole exports with real FFmpeg programs and, where a film comes out, reads it back frame by
 * frame. A generated recording gives each picture a brightness of its own, so the brightness of an
 * exported frame tells which picture it shows. Requests go through a fake page to the registered
 * handlers, and the tests look at the reply, the progress messages and the temporary folder.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type {
  NativeStaticLayoutRequest,
  PictureRun,
} from '../../../bridge/records/staticLayoutExport';
import type { FakeShellOptions } from '../../../shell/fake';
import { createTestContext } from '../../testContext';
import { registerNativeExportIpc } from '../registerNativeExportIpc';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

const folder = mkdtempSync(join(tmpdir(), 'quillary-layout-'));
const recording = join(folder, 'recording.mp4');
/**
 * Must agree with the `geq` expression below. Picture 0 gets 20 and picture 89 gets 198, which
 * keeps all of them inside the limited video range of 16 to 235.
 */
const brightnessOf = (frame: number) => 20 + 2 * frame;

beforeAll(() => {
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'color=black:s=160x90:r=30:d=3'],
    ...['-vf', "format=gray,geq='20+2*N',format=yuv420p,setparams=range=tv"],
    ...['-c:v', 'libx264', '-qp', '10', '-g', '20', recording],
  ]);
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
});
afterAll(() => rmSync(folder, { recursive: true }));

const pictureMs = 1000 / 30;

/** The pictures from one number to another, from a frame on. */
const show = (first: number, last: number, firstFrame: number, speed = 1): PictureRun => {
  const stepMs = speed * pictureMs;
  // An output frame f stands for the time originMs + f * stepMs. The added half aims at the middle
  // of a picture, where rounding can't tip the time into a neighbour. For `show(31, 57, 16, 2)`
  // the step is 66.67 ms and the origin 1050 - 1066.67 = -16.67 ms, so frame 16 falls on 1050 ms,
  // inside picture 31.
  const originMs = (first + 0.5) * pictureMs - firstFrame * stepMs;
  return { lastMs: last * pictureMs, originMs, stepMs, firstFrame };
};

const layout: NativeStaticLayoutRequest = {
  sessionId: 'layout-1',
  inputPath: recording,
  ...{ sourceWidth: 160, sourceHeight: 90, allowsSoftware: true },
  ...{ width: 160, height: 90, frameRate: 30, bitrate: 8_000_000, encodingMode: 'balanced' },
  ...{ contentWidth: 160, contentHeight: 90, offsetX: 0, offsetY: 0, durationSec: 1.5 },
  timelineSegments: [
    // The first cut lies between two frames.
    { sourceStartMs: 0, sourceEndMs: 510, outputStartMs: 0, outputEndMs: 510, speed: 1 },
    { sourceStartMs: 1000, sourceEndMs: 1980, outputStartMs: 510, outputEndMs: 1000, speed: 2 },
    { sourceStartMs: 2500, sourceEndMs: 3000, outputStartMs: 1000, outputEndMs: 1500, speed: 1 },
  ],
  pictureRuns: [show(0, 15, 0), show(31, 57, 16, 2), show(75, 89, 30)],
};

async function start(options?: FakeShellOptions, ffmpeg = 'ffmpeg') {
  const context = createTestContext(options);
  registerNativeExportIpc(context, {
    resolveFfmpegPath: () => ffmpeg,
    resolveFfprobePath: () => 'ffprobe',
  });
  await context.approvedMedia.approveMediaPathWithRealpath(recording);
  const leftovers = () => readdirSync(context.directories.lastingTemp, { recursive: true });
  return { ...context, page: context.page(), leftovers };
}

type Reply = { success: true; tempPath: string } | { success: false };

function expectFrames(reply: Reply, frames: number[]) {
  // Each frame shrinks to one grey pixel, so the raw output has one byte per frame and its length
  // is the frame count. A picture two places off differs by 4, more than the 3 allowed for losses
  // in encoding.
  const read = ['-vf', 'scale=1:1,format=gray', '-f', 'rawvideo', '-'];
  const path = reply.success ? reply.tempPath : '';
  const shown = [...execFileSync('ffmpeg', ['-v', 'error', '-i', path, ...read])];
  expect(shown.length).toBe(frames.length);
  const wrong = shown.filter((value, i) => Math.abs(value - brightnessOf(frames[i]!)) > 3);
  expect(wrong, shown.join()).toEqual([]);
}

test('a film with cuts and speeds is rendered whole, frame by frame as it is played', async () => {
  const { page } = await start();
  const reply = await page.request('native-static-layout-export', layout);
  expect(reply).toMatchObject({ success: true, encoderName: 'libx264' });
  // The cut at 510 ms lies at frame 15.3, so frames 0 to 15 come from the first piece. Frame 16 is
  // due at 533.33 ms, which at double speed means 1000 + 2 * 23.33 = 1046.67 ms in the recording:
  // picture 31. From there every second picture is shown up to 57, and frames 30 to 44 show 75 to
  // 89.
  const frames = [
    ...Array.from({ length: 16 }, (_, i) => i),
    ...Array.from({ length: 14 }, (_, i) => 30 + 2 * i + 1),
    ...Array.from({ length: 15 }, (_, i) => 75 + i),
  ];
  expectFrames(reply, frames);
  const progress = page.received('native-static-layout-export-progress').flat();
  expect(progress.at(-1)).toMatchObject({ sessionId: 'layout-1', totalFrames: 45 });
  expect(progress.at(-1)!.currentFrame).toBeGreaterThan(30);
});

test('a film that begins late, between two key frames, begins with the right picture', async () => {
  const { page } = await start();
  // 2210 ms lies 66.3 pictures into the recording, so picture 66 comes first. Decoding has to
  // begin at an earlier key frame, and the pictures passed on the way must not show up in the
  // film.
  const late = { sourceStartMs: 2210, sourceEndMs: 2710, outputStartMs: 0, outputEndMs: 500 };
  const reply = await page.request('native-static-layout-export', {
    ...{ ...layout, durationSec: 0.5, timelineSegments: [{ ...late, speed: 1 }] },
    pictureRuns: [show(66, 80, 0)],
  });
  expectFrames(
    reply,
    Array.from({ length: 15 }, (_, i) => 66 + i),
  );
});

test('a film may consist of more pieces than FFmpeg can add up', async () => {
  const { page } = await start();
  const all = { sourceStartMs: 0, sourceEndMs: 3000, outputStartMs: 0, outputEndMs: 3000 };
  const numbers = Array.from({ length: 90 }, (_, i) => i);
  // One run per picture makes 90 runs out of a single timeline segment. They share an origin of
  // 16.67 ms, so together they describe the same film as one long run.
  const reply = await page.request('native-static-layout-export', {
    ...{ ...layout, durationSec: 3, timelineSegments: [{ ...all, speed: 1 }] },
    pictureRuns: numbers.map((i) => show(i, i, i)),
  });
  expectFrames(reply, numbers);
});

/** Plays an NVIDIA card with little memory: it can't decode, and encodes two minutes at most. */
const smallCard = `#!/usr/bin/env node
const { spawnSync } = require('node:child_process');
let args = process.argv.slice(2);
const frames = Number(args[args.indexOf('-frames:v') + 1]);
if (args.includes('-hwaccel') || frames > 120) {
  console.error('cuMemAlloc(&data, size) failed -> CUDA_ERROR_OUT_OF_MEMORY: out of memory');
  process.exit(1);
}
if (args.includes('h264_nvenc')) {
  const ofCards = /^-(preset|tune|rc|multipass|rc-lookahead|surfaces)$/;
  args = args.filter((arg, i) => !ofCards.test(arg) && !ofCards.test(args[i - 1]));
  args[args.indexOf('h264_nvenc')] = 'libx264';
}
process.exit(spawnSync('ffmpeg', args, { stdio: 'inherit' }).status);
`;

test('a graphics card whose memory runs out renders one piece after another', async () => {
  const ffmpeg = join(folder, 'smallCard.cjs');
  writeFileSync(ffmpeg, smallCard, { mode: 0o755 });
  const long = join(folder, 'long.mp4');
  // Playing the recording twice gives 180 pictures, and stretching time by 30 shows each for a
  // second. Few frames thus make a film longer than one piece of 120 seconds.
  const slower = ['-vf', 'setpts=30*PTS', '-r', '1', '-fps_mode', 'cfr', '-qp', '10'];
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', '1', '-i', recording, ...slower, long]);

  const { page, approvedMedia, leftovers } = await start({ platform: 'win32' }, ffmpeg);
  await approvedMedia.approveMediaPathWithRealpath(long);
  const all = { sourceStartMs: 0, sourceEndMs: 150_000, outputStartMs: 0, outputEndMs: 150_000 };
  const reply = await page.request('native-static-layout-export', {
    ...{ ...layout, inputPath: long, frameRate: 1, durationSec: 150 },
    timelineSegments: [{ ...all, speed: 1 }],
    pictureRuns: [{ lastMs: 149_000, originMs: 500, stepMs: 1000, firstFrame: 0 }],
  });
  // The whole film fails twice, first for decoding on the card and then for its 150 frames, which
  // counts as one fallback. The pieces of 120 and 30 frames each fail with decoding and succeed
  // without it, which makes three. Just the successful tries appear in `chunks`.
  expect(reply).toMatchObject({
    encoderName: 'chunked-h264-nvenc',
    metrics: {
      ...{ chunkCount: 2, fallbackChunkCount: 3 },
      chunks: [
        { index: 0, startSec: 0, durationSec: 120, fallbackReason: 'cuda-oom' },
        { index: 1, startSec: 120, durationSec: 30, fallbackReason: 'cuda-oom' },
      ],
    },
  });
  expectFrames(
    reply,
    Array.from({ length: 150 }, (_, i) => i % 90),
  );
  expect(leftovers().filter((path) => /chunk/.test(String(path)))).toEqual([]);
});

// Each row spoils one field of a layout that otherwise renders. The row with `allowsSoftware` gets
// furthest: the encoder is selected after the export folder was made, so that folder has to be
// gone again too.
test.each<[string, Partial<NativeStaticLayoutRequest>]>([
  ['Native static layout export requires even output dimensions', { width: 161 }],
  ['Native static layout export requires a positive duration', { durationSec: Number.NaN }],
  ['Native static layout export requires the video to lie inside the picture', { offsetX: 2 }],
  ['Native timeline map duration does not match', { durationSec: 3 }],
  ['Native input is not an approved readable media file', { inputPath: '/etc/hostname' }],
  ['Native static layout export would be slower than the page', { allowsSoftware: false }],
  ['Native background image is not an app-managed export temp', { surroundingsPath: recording }],
])('what can’t be rendered is refused: %s', async (reason, change) => {
  const { page, leftovers } = await start();
  const reply = await page.request('native-static-layout-export', { ...layout, ...change });
  expect(reply).toMatchObject({ success: false, error: expect.stringContaining(reason) });
  expect(leftovers()).toEqual([]);
});

test('a cancelled export says so and leaves nothing behind', async () => {
  const { page, leftovers } = await start();
  // Not awaited, so that the cancel arrives while the export is under way. The cancel is answered
  // once the export has ended.
  const exported = page.request('native-static-layout-export', layout);
  await page.request('native-static-layout-export-cancel', 'layout-1');
  expect(await exported).toEqual({
    success: false,
    error: 'Native static layout export was cancelled',
  });
  expect(leftovers()).toEqual([]);
});
