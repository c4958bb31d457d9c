import { execFileSync } from 'node:child_process';
import { mkdir, readdir, readFile, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {
  CaptureSource,
  NativeRecordingOptions,
  NativeRecordingStopOptions,
} from '../../../bridge/records/recording';
import { registerIpcHandlers } from '../../app/registerIpcHandlers';
import { nativeBinaryPath } from '../../ffmpeg/nativePrograms';
import { createTestContext } from '../../testContext';
import { startHelper, waitForEnd, waitForText } from './helperProcess';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000 });

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  // Otherwise the mishap of one test would reach the helpers of the next.
  vi.unstubAllEnvs();
});

const standIn = fileURLToPath(new URL('standInHelper.mjs', import.meta.url));
const findProgram = (name: string) => execFileSync('which', [name], { encoding: 'utf8' }).trim();
/** By the names that they have on each system. */
const programs = {
  darwin: { 'quillary-screencapturekit-helper': standIn },
  win32: {
    'wgc-capture.exe': standIn,
    'ffmpeg.exe': findProgram('ffmpeg'),
    'ffprobe.exe': findProgram('ffprobe'),
  },
};
const screen: CaptureSource = { id: 'screen:1:0', name: 'Screen 1', display_id: '1' };
const allSound = { capturesSystemAudio: true, capturesMicrophone: true };
const silence = { capturesSystemAudio: false, capturesMicrophone: false };

/** The program as it runs on that system, with the stand-in for its capture helper. */
async function open(platform: 'darwin' | 'win32', mishap = '') {
  const env = { PATH: process.env.PATH };
  const context = createTestContext({ platform, env, release: '10.0.19041' });
  const { shell, directories } = context;
  await mkdir(nativeBinaryPath(shell, ''), { recursive: true });
  for (const [name, program] of Object.entries(programs[platform])) {
    await symlink(program, nativeBinaryPath(shell, name));
  }
  const log = join(directories.userData, 'told');
  // Set on the real environment, not on the context's `env`, because the helper is a process of
  // its own. A test may change it later for the helpers that it starts from then on.
  vi.stubEnv('STAND_IN', mishap);
  vi.stubEnv('STAND_IN_LOG', log);

  registerIpcHandlers(context, () => {});
  const page = context.page();
  const folder = directories.defaultRecordings;
  return {
    ...context,
    page,
    openPage: context.page,
    folder,
    start: (options: NativeRecordingOptions = allSound) =>
      page.request('start-native-screen-recording', screen, options),
    async stop(options?: NativeRecordingStopOptions) {
      const stored = await page.request('stop-native-screen-recording', options);
      // The editor asks for the pointer's way as soon as it has the recording.
      if (!options) await page.request('get-cursor-telemetry', stored.path);
      return stored;
    },
    // Replaces the start time in the names, so that recording-1700000000000.mp4 becomes
    // recording-N.mp4, and sorts afterwards because the folder's order isn't fixed.
    files: async () => (await readdir(folder)).map((name) => name.replace(/\d{5,}/, 'N')).sort(),
    /** Its argument, then its commands. */
    told: async () => (await readFile(log, 'utf8')).trim().split('\n'),
  };
}

function durationOf(path: string): number {
  // With `csv=p=0` ffprobe prints the bare number of seconds, without the section's name before
  // it.
  const args = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', path];
  return Number(execFileSync('ffprobe', args, { encoding: 'utf8' }));
}

test.each([
  { platform: 'darwin', sounds: ['recording-N.mic.m4a', 'recording-N.system.m4a'] },
  { platform: 'win32', sounds: ['recording-N.mic.wav', 'recording-N.system.wav'] },
] as const)('$platform records without the pauses', async ({ platform, sounds }) => {
  const { page, start, stop, files, told, shell } = await open(platform);
  expect(await start()).toMatchObject({ success: true, microphoneFallbackRequired: false });
  await sleep(500);
  // As a double click does.
  await Promise.all([1, 2].map(() => page.request('pause-native-screen-recording')));
  await sleep(1000);
  await page.request('resume-native-screen-recording');
  await sleep(500);
  const { path } = await stop();
  expect(await files()).toEqual(expect.arrayContaining([...sounds, 'recording-N.mp4']));
  // The first line is the helper's argument. Two requests to pause must reach it as one command.
  expect((await told()).slice(1)).toEqual(['pause', 'resume', 'stop']);
  const duration = durationOf(path!);
  // Two stretches of 500 ms are recorded around a pause of 1000 ms. About 1 s is right; with the
  // pause left in it would be about 2 s and break the upper bound.
  expect(duration).toBeGreaterThan(0.9);
  expect(duration).toBeLessThan(1.6);
  expect(await readdir(shell.app.getFolder('temp'))).toEqual([]);
});

test('Windows notes what happened to a recording, and how long it should be', async () => {
  const { page, start, stop, folder } = await open('win32');
  expect(await page.request('is-native-windows-capture-available')).toEqual({ available: true });
  await start(silence);
  const stored = await stop();
  // The first request answers with the very recording that `stop` gave and uses it up, so the same
  // request fails the second time.
  expect(await page.request('mux-native-windows-recording', 700)).toEqual(stored);
  expect(await page.request('mux-native-windows-recording', 700)).toMatchObject({
    success: false,
    message: 'No native Windows video pending for mux',
  });
  const notes = stored.path!.replace('.mp4', '.recording-diagnostics.json');
  // The notes are written after the reply. Until they are there and complete, reading or parsing
  // throws, and `waitFor` tries again. The list must hold exactly these two events, in this order.
  await vi.waitFor(async () => {
    const { events } = JSON.parse(await readFile(notes, 'utf8'));
    expect(events).toMatchObject([
      { phase: 'stop', processOutput: expect.stringContaining('Recording started') },
      { phase: 'mux-complete', expectedDurationMs: 700, media: { video: { exists: true } } },
    ]);
  }, 20_000);
  // The video and its notes: no sound was asked for.
  expect(await readdir(folder)).toHaveLength(2);
});

test.each([
  { mishap: 'other-path', what: 'was written elsewhere' },
  { mishap: 'fails', what: 'is whole although the helper says that it failed' },
])('a take is kept that $what', async ({ mishap }) => {
  const { start, stop, files } = await open('darwin', mishap);
  await start({ capturesSystemAudio: true, capturesMicrophone: false });
  await sleep(300);
  expect(await stop()).toMatchObject({ success: true });
  // Both end up under their planned names. When the helper reports another place for the video,
  // its sound is looked for beside it and moved as well.
  expect(await files()).toEqual(['recording-N.mp4', 'recording-N.system.m4a']);
});

test('a microphone that the helper lacks is left to the launch bar', async () => {
  const { start, stop, files } = await open('win32', 'no-microphone');
  expect(await start({ ...silence, capturesMicrophone: true })).toMatchObject({
    success: true,
    microphoneFallbackRequired: true,
  });
  await sleep(300);
  await stop();
  // Nothing plays the launch bar's part here, so a file of the microphone could only come from the
  // helper.
  expect(await files()).not.toContain('recording-N.mic.wav');
});

test('a discarded recording leaves nothing behind, its sounds included', async () => {
  for (const platform of ['darwin', 'win32'] as const) {
    // The video and both sounds lie elsewhere than planned, so removing them has to follow the
    // place that the helper reported.
    const { start, stop, files, shell } = await open(platform, 'other-path');
    await start();
    await sleep(300);
    expect(await stop({ discard: true })).toMatchObject({ success: true });
    expect(await files()).toEqual([]);
    expect(await readdir(shell.app.getFolder('temp'))).toEqual([]);
  }
});

test('a recording that was thrown away goes with its window, unless it is wanted back', async () => {
  const { page, start, stop, files, shell } = await open('win32');
  // The first take is fetched back by a `stop` without options, the second goes with its window.
  // The folder therefore holds 1 file, then 4 (three of the kept take and one of the new), and 3
  // in the end.
  for (const isWanted of [true, false]) {
    await start({ ...silence, capturesSystemAudio: true });
    await sleep(300);
    expect(await stop({ discard: 'later' })).toMatchObject({ success: true });
    // The pointer's way and the notes are written a moment later.
    await vi.waitFor(async () => expect(await files()).toHaveLength(isWanted ? 1 : 4), 20_000);
    if (isWanted) expect(durationOf((await stop()).path!)).toBeGreaterThan(0.2);
    else page.window.destroy();
  }
  await vi.waitFor(async () => {
    expect(await readdir(shell.app.getFolder('temp'))).toEqual([]);
    expect(await files()).toHaveLength(3);
  });
});

test('what was recorded is saved when the window goes, be it the recorded one or ours', async () => {
  const { page, start, stop } = await open('darwin', 'window-gone');
  await start(silence);
  await vi.waitFor(() => expect(page.received('recording-interrupted')).toHaveLength(1), 20_000);
  expect(page.received('recording-interrupted')).toMatchObject([
    [{ reason: 'window-unavailable' }],
  ]);
  expect(await page.request('pause-native-screen-recording')).toMatchObject({ success: false });
  // The helper has ended by itself, but its take waits to be fetched, and can be fetched only
  // once.
  expect(await stop()).toMatchObject({ success: true });
  expect(await stop()).toMatchObject({ success: false });

  const other = await open('win32');
  await other.start(silence);
  await sleep(300);
  other.page.window.destroy();
  // Another page asks right after the window has gone, without a pause, so the answer has to wait
  // until the take is saved.
  const [rescued] = await other.openPage().request('get-rescued-recordings');
  expect(durationOf(rescued!)).toBeGreaterThan(0.2);
});

test('a launch bar that goes before its helper records leaves room for the next recording', async () => {
  const { page, openPage, start, told, files } = await open('darwin', 'never-starts');
  // Not awaited, since this helper never says that it records.
  const starting = start(silence);
  // Reading the log fails until the helper has written its argument, so this waits for a running
  // helper before the window goes.
  await vi.waitFor(told, 20_000);
  page.window.destroy();
  // Long before the helper's time is up.
  const reply = await Promise.race([starting, sleep(8000)]);
  expect(reply).toMatchObject({ success: false });
  expect(await files()).toEqual([]);

  vi.stubEnv('STAND_IN', 'slow-to-stop');
  const next = openPage();
  const record = () => next.request('start-native-screen-recording', screen, silence);
  expect(await record()).toMatchObject({ success: true });
  // Left running on purpose: the next recording has to start although the helper before it is slow
  // to stop.
  const cancelling = next.request('stop-native-screen-recording', { discard: true });
  expect(await record()).toMatchObject({ success: true });
  await cancelling;
});

test('what a helper records while the user is counted down is no take', async () => {
  const { page, openPage, start, told, files } = await open('darwin');
  // With a countdown, the take begins only when the recording is resumed. No resume follows here,
  // so there is nothing to rescue and the helper's files have to go.
  await start({ ...silence, hasCountdown: true });
  await page.request('pause-native-screen-recording');
  page.window.destroy();
  expect(await openPage().request('get-rescued-recordings')).toEqual([]);
  expect(await files()).toEqual([]);
  // The helper's whole configuration is its only argument, one line of JSON.
  const [config = ''] = await told();
  expect(JSON.parse(config).excludedProcessIds).toEqual([4711]);
});

test('macOS leads to the permission that is missing', async () => {
  const { shell, start, files } = await open('darwin', 'no-permission');
  // Prepared before the start, because the dialog opens while the start is still waiting for its
  // reply.
  shell.dialogs.willAnswer('Open System Settings');
  expect(await start()).toMatchObject({
    success: false,
    userNotified: true,
    message: expect.stringContaining('Screen recording permission not granted'),
  });
  expect(shell.links.openedUrls).toEqual([expect.stringContaining('Privacy_ScreenCapture')]);
  expect(await files()).toEqual([]);
});

test('a helper that does not end is ended, and one that has ended minds no command', async () => {
  vi.stubEnv('STAND_IN', 'hangs');
  const helper = startHelper(standIn, ['{}']);
  const text = { text: 'Recording started', limitMs: 20_000, timedOut: '', exited: String };
  await waitForText(helper, text);
  helper.tell('stop');
  // Null means that the helper was still running after 200 ms. It is then ended by force, which is
  // why it has no exit code.
  expect(await waitForEnd(helper, 200)).toBeNull();
  expect(await helper.ended).toEqual({ code: null });
  // Telling an ended helper something must not throw.
  helper.tell('stop');
  // The text had come once before, but an ended helper can't fulfil the wait any more; `exited`
  // gives the error its words.
  await expect(waitForText(helper, { ...text, exited: () => 'gone' })).rejects.toThrow('gone');

  // A program that can't be started doesn't throw either: it counts as ended without a code, and
  // the reason stands in its output.
  const missing = startHelper('/no/such/helper', []);
  missing.tell('stop');
  expect(await missing.ended).toEqual({ code: null });
  expect(missing.output).toContain('ENOENT');
});
