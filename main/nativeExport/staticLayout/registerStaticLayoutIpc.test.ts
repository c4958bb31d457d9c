import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { NativeStaticLayoutRequest } from '../../../bridge/records/staticLayoutExport';
import { createTestContext } from '../../testContext';
import { registerNativeExportIpc } from '../registerNativeExportIpc';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

const folder = mkdtempSync(join(tmpdir(), 'quillary-layout-'));
const recording = join(folder, 'recording.mp4');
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

const layout: NativeStaticLayoutRequest = {
  sessionId: 'layout-1',
  inputPath: recording,
  assumedColorSpace: 'bt709',
  ...{ width: 160, height: 90, frameRate: 30, bitrate: 8_000_000, encodingMode: 'balanced' },
  ...{ contentWidth: 160, contentHeight: 90, offsetX: 0, offsetY: 0, durationSec: 1.5 },
  timelineSegments: [
    // The first cut lies between two frames.
    { sourceStartMs: 0, sourceEndMs: 510, outputStartMs: 0, outputEndMs: 510, speed: 1 },
    { sourceStartMs: 1000, sourceEndMs: 1980, outputStartMs: 510, outputEndMs: 1000, speed: 2 },
    { sourceStartMs: 2500, sourceEndMs: 3000, outputStartMs: 1000, outputEndMs: 1500, speed: 1 },
  ],
};

async function start() {
  const context = createTestContext();
  registerNativeExportIpc(context, {
    resolveFfmpegPath: () => 'ffmpeg',
    resolveFfprobePath: () => 'ffprobe',
  });
  await context.approvedMedia.approveMediaPathWithRealpath(recording);
  const leftovers = () => readdirSync(context.directories.temp, { recursive: true });
  return { page: context.page(), leftovers };
}

type Reply = { success: true; tempPath: string } | { success: false };

function expectFrames(reply: Reply, frames: number[]) {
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
  const late = { sourceStartMs: 2210, sourceEndMs: 2710, outputStartMs: 0, outputEndMs: 500 };
  const reply = await page.request('native-static-layout-export', {
    ...{ ...layout, durationSec: 0.5, timelineSegments: [{ ...late, speed: 1 }] },
  });
  expectFrames(
    reply,
    Array.from({ length: 15 }, (_, i) => 66 + i),
  );
});

test.each<[string, Partial<NativeStaticLayoutRequest>]>([
  ['Native static layout export requires even output dimensions', { width: 161 }],
  ['Native static layout export requires a positive duration', { durationSec: Number.NaN }],
  ['Native static layout export requires the video to lie inside the picture', { offsetX: 2 }],
  ['Native timeline map duration does not match', { durationSec: 3 }],
  ['Native input is not an approved readable media file', { inputPath: '/etc/hostname' }],
  ['Native background image is not an app-managed export temp', { surroundingsPath: recording }],
])('what can’t be rendered is refused: %s', async (reason, change) => {
  const { page, leftovers } = await start();
  const reply = await page.request('native-static-layout-export', { ...layout, ...change });
  expect(reply).toMatchObject({ success: false, error: expect.stringContaining(reason) });
  expect(leftovers()).toEqual([]);
});

test('a cancelled export says so and leaves nothing behind', async () => {
  const { page, leftovers } = await start();
  const exported = page.request('native-static-layout-export', layout);
  await page.request('native-static-layout-export-cancel', 'layout-1');
  expect(await exported).toEqual({
    success: false,
    error: 'Native static layout export was cancelled',
  });
  expect(leftovers()).toEqual([]);
});
