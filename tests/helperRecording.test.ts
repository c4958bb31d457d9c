import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
import type { StoredRecordingResult } from '../bridge/records/recording';
import { findFlashes, tickingMicrophone } from './tools/flashes';
import { measureSound, type SoundMeter } from './tools/measureSound';
import { eventually, Program } from './tools/program';
import {
  button,
  choose,
  handedOver,
  press,
  record,
  recordedFiles,
  recordingsFolder,
} from './tools/recorder';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
const findProgram = (name: string) => execFileSync('which', [name], { encoding: 'utf8' }).trim();
const standIn = here('../main/recording/helpers/standInHelper.mjs');

/** The program as it runs on macOS or Windows, with the stand-in for its capture helper. */
async function startOn(system: 'darwin' | 'win32', mishap: string): Promise<Program> {
  const application = await mkdtemp(join(tmpdir(), 'quillary-application-'));
  // Registered before the program starts, so the folder goes even if starting fails. Removing it
  // deletes the links, not the real `build` and `dist` behind them.
  onTestFinished(() => rm(application, { recursive: true }));
  const programs = join(application, `native/bin/${system}-${process.arch}`);
  await mkdir(programs, { recursive: true });
  const links = {
    [join(application, 'build')]: here('../build'),
    [join(application, 'dist')]: here('../dist'),
    [join(application, 'public')]: here('../public'),
    [join(programs, 'quillary-screencapturekit-helper')]: standIn,
    [join(programs, 'wgc-capture.exe')]: standIn,
    [join(programs, 'ffmpeg.exe')]: findProgram('ffmpeg'),
    [join(programs, 'ffprobe.exe')]: findProgram('ffprobe'),
  };
  for (const [link, target] of Object.entries(links)) await symlink(target, link);
  const env = { PLAYED_SYSTEM: system, PLAYED_APPLICATION: application, STAND_IN: mishap };
  const program = await Program.start(env, ['--import', 'tsx', here('tools/playedSystem.ts')]);
  onTestFinished(() => program.stop());
  return program;
}

/** When sounds begin after a silence, in milliseconds; very short ones may have no picture. */
function findOnsets({ duration, between }: SoundMeter, delayMs = 0): number[] {
  const isLoud = (ms: number) => between(ms / 1000, ms / 1000 + 0.01).level > 0.05;
  const times = Array.from({ length: Math.floor(duration * 100) }, (_, index) => index * 10);
  // An onset needs a quiet step of 10 ms before it, and sound both at once and 100 ms later.
  // Silence at 490 with sound at 500 and 600 gives 500; a lone click of 20 ms is dropped, and so
  // is a sound that already runs at the start.
  return times
    .filter((ms) => ms > 50 && !isLoud(ms - 10) && isLoud(ms) && isLoud(ms + 100))
    .map((ms) => ms + delayMs);
}

/** By how much the sounds come after the flashes that they belong to, at most. */
function lateness(flashes: number[], onsets: number[]): number {
  // Onsets at 1030 and 1980 with flashes at 1000 and 2000 give 30 and -20 here, and the result is
  // 30. The sign is kept, so callers take the absolute value. Neither list may be empty, as
  // `reduce` gets no starting value.
  const nearest = onsets.map((onset) =>
    flashes.map((flash) => onset - flash).reduce((a, b) => (Math.abs(a) < Math.abs(b) ? a : b)),
  );
  return nearest.reduce((a, b) => (Math.abs(a) > Math.abs(b) ? a : b));
}

test.each(['darwin', 'win32'] as const)(
  'on %s, a helper and the microphone of the launch bar record in step',
  async (platform) => {
    const program = await startOn(platform, 'no-microphone');
    const bar = await program.openPage('hud-overlay');
    await bar.evaluate(tickingMicrophone);
    await choose(bar, 'Screen', 'Screen 1 (Primary)');
    await choose(bar, 'Countdown delay', '3s');
    await choose(bar, 'Enable microphone', 'Enable system audio', 'Microphone');
    await record(bar);
    await sleep(1500);
    await press(bar, 'Pause');
    await button(bar, 'Resume').waitFor();
    await sleep(700);
    await press(bar, 'Resume');
    await sleep(1500);
    await press(bar, 'Stop');
    const hasEnding = (ending: string) =>
      eventually(ending, () => recordedFiles(program).find((file) => file.endsWith(ending)));
    await hasEnding('.mp4.cursor.json');
    await handedOver();

    const folder = recordingsFolder(program);
    // The microphone's sound is stored while the editor opens.
    await hasEnding('.mic.wav.json');
    // Listed once the last of the awaited files exists, so that each pattern below can find its
    // match.
    const files = recordedFiles(program);
    const find = (name: RegExp) => join(folder, files.find((file) => name.test(file))!);
    const flashes = findFlashes(find(/\.mp4$/), { x: 0, y: 0, width: 64, height: 36 })
      .filter(({ isWhite }) => isWhite)
      .map(({ atMs }) => atMs);
    expect(flashes.length).toBeGreaterThan(2);
    const system = findOnsets(measureSound(find(/\.system\.(m4a|wav)$/)));
    const { startDelayMs } = JSON.parse(await readFile(find(/\.mic\.wav\.json$/), 'utf8'));
    // The microphone's file starts at a time of its own. With a delay of 120 ms, a sound at 400 in
    // the file belongs at 520 in the video.
    const microphone = findOnsets(measureSound(find(/\.mic\.wav$/)), startDelayMs);
    expect(system.length).toBeGreaterThan(2);
    expect(Math.abs(lateness(flashes, system))).toBeLessThan(50);
    expect(microphone.length).toBeGreaterThan(2);
    // The launch bar hears of pauses a little later.
    expect(Math.abs(lateness(flashes, microphone))).toBeLessThan(100);
  },
);

test('FFmpeg records the screen without any window, also when it is ended from outside', async () => {
  const program = await Program.start();
  onTestFinished(() => program.stop());
  const ask = (call: string) =>
    program.inPage<StoredRecordingResult>('hud-overlay', `quillaryBridge.${call}`);
  // Both rounds use the same program, so the second also shows that a new recording can start
  // after the first one.
  for (const isEndedEarly of [false, true]) {
    const started = await ask(`startFfmpegRecording({ id: 'screen:1:0', name: 'Screen 1' })`);
    expect(started).toEqual({ success: true });
    await sleep(1000);
    const ffmpeg = program.processes().find((line) => line.includes('x11grab'))!;
    // The line begins with the process number, and `parseInt` ignores what follows it.
    if (isEndedEarly) process.kill(Number.parseInt(ffmpeg, 10), 'SIGTERM');
    const { path = '' } = await ask('stopFfmpegRecording()');
    const size = ['-show_entries', 'stream=width,height', '-of', 'csv=p=0'];
    // ffprobe fails on a file that it can't open, so the size also shows that the stop left a
    // readable video.
    const output = execFileSync('ffprobe', ['-v', 'error', ...size, path], { encoding: 'utf8' });
    expect(output.trim()).toBe('1920,1080');
  }
});
