/*
 * Runs the recorder on a real Linux desktop and checks what it leaves on the disk. Tests work the
 * launch bar through its page, use xdotool and wmctrl for what a user does outside it, and wait
 * with `eventually` or `handedOver`, since windows, devices and files follow with a delay. Files
 * are then examined with ffprobe or read as JSON. The cases cover the end of a recording by a
 * closed window or bar, by cancelling and by throwing it away, with and without bringing it back.
 */
import { execFileSync, spawn } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import type { CursorTelemetrySample } from '../bridge/records/recording';
import { openRecorder } from './tools/openRecorder';
import { desktopWindows, eventually } from './tools/program';
import {
  button,
  choose,
  handedOver,
  press,
  readJson,
  record,
  recordedFiles,
  recordingsFolder,
} from './tools/recorder';

/** Takes hold of what is there and moves it to the left and back, in about two seconds. */
function dragAround(x: number, y: number) {
  // 75 steps of 8 pixels go 600 to the left, and as many come back. The 150 pauses of 10 ms alone
  // take 1.5 s. The `--` keeps `-8` from being read as an option.
  const moves = [-8, 8].flatMap((step) => {
    const move = ['mousemove_relative', '--', String(step), '0', 'sleep', '0.01'];
    return Array.from({ length: 75 }, () => move).flat();
  });
  const start = ['mousemove', String(x), String(y), 'mousedown', '1'];
  // A single call presses, moves and lets go, and it returns when the drag is over.
  execFileSync('xdotool', [...start, ...moves, 'mouseup', '1']);
}

test('a window is recorded until it closes, and the pointer that drags it stays in its place', async () => {
  const { program, bar } = await openRecorder();
  const player = spawn('ffplay', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=size=640x360:rate=30', '-an'],
    ...['-window_title', 'Film', '-left', '300', '-top', '200'],
  ]);
  // Asked politely, it has once stayed for ever, in the way of every later test.
  const closeFilm = () => player.kill('SIGKILL');
  onTestFinished(() => void closeFilm());
  const film = await eventually('the film', () =>
    desktopWindows().find(({ title }) => title === 'Film'),
  );
  // 160 is a quarter of the film's width of 640, and 8 pixels above the picture is the title bar.
  // The pointer should thus stay at `cx` 0.25 however far the window is dragged.
  const titleBar = [film.x + 160, film.y - 8] as const;
  execFileSync('xdotool', ['mousemove', ...titleBar.map(String)]);
  await choose(bar, 'Screen', 'Film');
  await record(bar);
  dragAround(...titleBar);
  // Nobody presses Stop: the vanished window has to end the recording by itself.
  closeFilm();
  await handedOver();

  const video = recordedFiles(program).find((name) => name.endsWith('.webm'))!;
  const output = execFileSync('ffprobe', [
    ...['-v', 'error', '-show_entries', 'format=duration:stream=codec_type,width,height'],
    ...['-show_entries', 'format_tags=encoder', '-of', 'json'],
    join(recordingsFolder(program), video),
  ]);
  const { format, streams } = JSON.parse(output.toString());
  // One stream and no sound, in the size of the window's content without its title bar.
  expect(streams).toEqual([{ codec_type: 'video', width: 640, height: 360 }]);
  // The browser would have encoded it where x264 can't.
  expect(format.tags.encoder).toBe('Quillary');
  expect(Number(format.duration)).toBeGreaterThan(1.4);
  expect(Number(format.duration)).toBeLessThan(5);

  const { samples } = readJson(program, `${video}.cursor.json`) as {
    samples: CursorTelemetrySample[];
  };
  const distances = samples.map(({ cx }) => Math.abs(cx - 0.25)).toSorted((a, b) => a - b);
  // The median of the distances, so that a few stray samples, taken while the window lags behind
  // the pointer, don't matter.
  expect(distances[distances.length >> 1]).toBeLessThan(0.05);
});

test('a recording ends in the editor when the desktop closes its launch bar', async () => {
  const { bar } = await openRecorder();
  await record(bar);
  const { id } = desktopWindows().find(({ title }) => title === 'Quillary')!;
  // Asks the window manager to close the window, as its close button would, instead of using the
  // bar's own button.
  execFileSync('wmctrl', ['-i', '-c', id]);
  await handedOver();
});

/** Waits until sound, camera and screen are no longer recorded. */
async function expectNothingOpen(bar: Page) {
  await eventually('the end of the sound', () => !listSound().includes('screen_recording_'));
  await eventually('the end of the pictures', () => bar.workers().length === 0);
  // Evaluated in the page, where `cameraTracks` lives. The check of the length matters because
  // `every` is true for an empty list, which would pass without any camera having been opened.
  const isOff = `cameraTracks.length > 0 && cameraTracks.every(({ readyState }) => readyState === 'ended')`;
  await eventually('the end of the camera', () => bar.evaluate(isOff));
}

const listSound = () => execFileSync('pactl', ['list', 'short'], { encoding: 'utf8' });

test('a recording that is cancelled before it begins, or thrown away, leaves nothing behind', async () => {
  const { program, bar } = await openRecorder();
  await choose(bar, 'Enable microphone', 'Enable system audio', 'Microphone');
  await choose(bar, 'Enable webcam overlay', 'Flashes');
  // Ten seconds leave time to see sound and threads at work and to cancel while the countdown
  // still runs.
  await choose(bar, 'Countdown delay', '10s');
  await press(bar, 'Record');
  await eventually('the sound', () => listSound().includes('screen_recording_'));
  // They take the pictures, mix the sound and write the take.
  await eventually('the threads', () => bar.workers().length === 3);
  await bar.evaluate('quillaryBridge.cancelCountdown()');
  await expectNothingOpen(bar);

  await choose(bar, 'Countdown delay', 'No delay');
  const placeOf = async (name: string) => (await button(bar, name).boundingBox())!.x;
  const place = await placeOf('Record');
  await record(bar);
  // Files must exist first, otherwise their absence at the end would prove nothing.
  await eventually('something to keep', () => recordedFiles(program).length >= 2);
  // Stop has to stand at the same x where Record was, also while the recording is paused.
  expect(await placeOf('Stop')).toBe(place);
  await press(bar, 'Pause');
  await button(bar, 'Resume').waitFor();
  expect(await placeOf('Stop')).toBe(place);
  await press(bar, 'Throw away');
  await button(bar, 'Record').waitFor();
  // It can still be brought back.
  await expectNothingOpen(bar);
  // Throwing away ends the devices but keeps the files; they go when the bar is closed.
  expect(recordedFiles(program)).not.toEqual([]);
  await press(bar, 'Close');
  await eventually('the end of the files', () => recordedFiles(program).length === 0);
});

test('a recording that was thrown away by mistake opens with its webcam and sound', async () => {
  const { program, bar } = await openRecorder();
  await choose(bar, 'Enable microphone', 'Enable system audio');
  await choose(bar, 'Enable webcam overlay', 'Flashes');
  await record(bar);
  // Long enough for both files to exceed the 1.2 s that are demanded below.
  await sleep(1500);
  await press(bar, 'Throw away');
  // The offer stays readable while the user looks round, and follows the language.
  await button(bar, 'More').hover();
  const tooltip = (await bar.getByText('More', { exact: true }).boundingBox())!;
  const findEnd = async () => {
    const notice = (await bar.locator('[data-sonner-toast]').boundingBox())!;
    return notice.y + notice.height;
  };
  // y grows downwards, so the notice must end above the upper edge of the tooltip. It is polled
  // because the notice may still be moving.
  await expect.poll(findEnd).toBeLessThan(tooltip.y);
  await choose(bar, 'More', 'Deutsch');
  // Finding the button by its German label shows that the open notice has changed its language
  // too.
  await bar.getByText('Zurückholen').click();
  await handedOver();
  const names = recordedFiles(program);
  const webcam = names.find((name) => name.endsWith('-webcam.mp4'));
  const session = names.find((name) => name.endsWith('.quillary-session.json'));
  expect(readJson(program, session!)).toMatchObject({ webcamFileName: webcam });
  // Webcam and screen files share the beginning of their names, so the second name is derived from
  // the first.
  for (const name of [webcam!, webcam!.replace('-webcam.mp4', '.webm')]) {
    const show = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0'];
    const duration = execFileSync('ffprobe', [...show, join(recordingsFolder(program), name)]);
    expect(Number(duration)).toBeGreaterThan(1.2);
  }
});
