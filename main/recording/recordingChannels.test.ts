import { mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { ALL_FORMATS, BufferSource, EncodedPacketSink, Input } from 'mediabunny';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { registerIpcHandlers } from '../app/registerIpcHandlers';
import { createTestContext } from '../app/testContext';

/** 1.4 s with three keyframes, as the browser's recorder delivers it. */
const recorded = await readFile(
  fileURLToPath(new URL('fixtures/asRecorded.webm', import.meta.url)),
);

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
});

function open() {
  const context = createTestContext({ env: { PATH: process.env.PATH }, isReady: false });
  const folder = context.directories.defaultRecordings;
  const onRecordingState = vi.fn();
  registerIpcHandlers(context, onRecordingState);
  const page = context.page();
  return {
    ...context,
    folder,
    page,
    onRecordingState,
    names: async () => (await readdir(folder)).sort(),
    async send(name: string, data: Uint8Array, partLength: number) {
      for (let at = 0; at < data.length; at += partLength) {
        const part = data.subarray(at, at + partLength);
        const reply = await page.request('store-recorded-video', part, name, {
          state: 'recording',
        });
        expect(reply.success).toBe(true);
      }
    },
  };
}

/** Its length in seconds, and the times of the keyframes to jump to for 0.2, 0.7 and 1.2 s. */
async function readVideo(path: string) {
  const source = new BufferSource(await readFile(path));
  const input = new Input({ formats: ALL_FORMATS, source });
  const packets = new EncodedPacketSink((await input.getPrimaryVideoTrack())!);
  const keyframes = await Promise.all([0.2, 0.7, 1.2].map((time) => packets.getKeyPacket(time)));
  return keyframes.map((packet) => packet?.timestamp);
}
const keyframes = [0, 0.579, 1.079];

test.each([7, 700, 10_000])(
  'a recording that comes in parts of %i bytes gets its length and can be sought',
  async (partLength) => {
    const { page, send, names, folder, activeMedia } = open();
    const name = 'recording-5.webm';
    await send(name, recorded, partLength);
    expect(await names()).toEqual([`${name}.part`]);
    const end = { state: 'finished', durationMs: 1430 } as const;
    const reply = await page.request('store-recorded-video', new Uint8Array(), name, end);
    expect(reply).toMatchObject({ success: true, path: join(folder, name) });
    expect(reply.message).toMatch(/\(\d+ bytes, 1\.43s\)/);
    expect(await names()).toEqual([name]);
    expect(activeMedia.currentVideoPath).toBe(join(folder, name));
    expect(await readVideo(join(folder, name))).toEqual(keyframes);
  },
);

test('a cancelled recording leaves nothing behind', async () => {
  const { page, send, names } = open();
  await send('recording-5.webm', recorded, 700);
  await page.request('store-recorded-video', new Uint8Array(), 'recording-5.webm', {
    state: 'cancelled',
  });
  expect(await names()).toEqual([]);
});

test('what was recorded outlives its window, and stops with it', async () => {
  const { page, send, names, folder, onRecordingState } = open();
  await page.request('set-recording-state', true);
  await send('recording-5.webm', recorded.subarray(0, 1500), 700);
  page.window.destroy();
  expect(onRecordingState.mock.lastCall).toEqual([false, 'Screen']);
  await vi.waitFor(async () => expect(await names()).toContain('recording-5.webm'));
  expect(await readVideo(join(folder, 'recording-5.webm'))).toEqual([
    ...keyframes.slice(0, 2),
    1.079,
  ]);
});

test('what a killed program was recording is finished at the next start', async () => {
  const first = open();
  await first.send('recording-5.webm', recorded, 700);
  const left = await readFile(join(first.folder, 'recording-5.webm.part'));
  const next = open();
  await mkdir(next.folder, { recursive: true });
  // Its end had not reached the disk.
  const halfWritten = Buffer.concat([left.subarray(0, 1800), Buffer.alloc(3000)]);
  await writeFile(join(next.folder, 'recording-5.webm.part'), halfWritten);
  await writeFile(join(next.folder, 'notes.part'), 'mine');
  next.shell.app.becomeReady();
  await vi.waitFor(async () =>
    expect(await next.names()).toEqual(['notes.part', 'recording-5.webm']),
  );
  const rescued = join(next.folder, 'recording-5.webm');
  expect((await readVideo(rescued)).slice(0, 2)).toEqual(keyframes.slice(0, 2));
  expect((await stat(rescued)).size).toBeLessThan(halfWritten.length);
});

test('a page can only write recordings, and hears why one is refused', async () => {
  const { page, names } = open();
  for (const name of [
    'recording-5.mov',
    'recording-new.webm',
    '../recording-5.webm',
    'recording-5.webm ',
    'recording-5.webm\n',
  ]) {
    expect(await page.request('store-recorded-video', recorded, name)).toMatchObject({
      success: false,
      message: 'Failed to store video',
      error: expect.stringContaining('Invalid recording file name'),
    });
  }
  expect(await names()).toEqual([]);
  const empty = await page.request('store-recorded-video', new Uint8Array(), 'recording-6.webm');
  expect(empty.error).toContain('is empty');
});

test('every window hears that a recording has begun or ended', async () => {
  const { page, onRecordingState } = open();
  await page.request('set-recording-state', true);
  await page.request('select-source', { id: 'screen:1:0', name: 'Left display' });
  await page.request('set-recording-state', false);
  expect(page.received('recording-state-changed')).toEqual([
    [{ recording: true, sourceName: 'Screen' }],
    [{ recording: false, sourceName: 'Left display' }],
  ]);
  expect(onRecordingState.mock.calls).toEqual([
    [true, 'Screen'],
    [false, 'Left display'],
  ]);
});

test('the telemetry of a video can be changed, removed, and be missing or broken', async () => {
  const { page, folder } = open();
  await mkdir(folder, { recursive: true });
  const video = join(folder, 'film.webm');
  const samples = [{ timeMs: 3, cx: 0.5, cy: 0.5 }];
  expect(await page.request('get-cursor-telemetry')).toEqual({ success: true, samples: [] });
  expect(await page.request('get-cursor-telemetry', video)).toEqual({ success: true, samples: [] });
  await page.request('set-cursor-telemetry', video, samples);
  expect(await page.request('get-cursor-telemetry', `file://${video}`)).toEqual({
    success: true,
    samples,
  });
  await writeFile(`${video}.cursor.json`, '{');
  expect(await page.request('get-cursor-telemetry', video)).toMatchObject({
    success: false,
    samples: [],
  });
  await page.request('set-cursor-telemetry', video, []);
  expect(await readdir(folder)).toEqual([]);
});
