import { execFileSync, spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import type { CursorTelemetrySample } from '../bridge/records/recording';
import { X11Connection } from '../shell/real/x11/connection';
import { findBeeps, noteBeeps, playBeeps } from './tools/beeps';
import { findFlashes, flashingCamera, lateness, showFlashes } from './tools/flashes';
import { keepBusy } from './tools/keepBusy';
import { decodeSound, measureSound } from './tools/measureSound';
import { desktopWindows, eventually, Program } from './tools/program';
import {
  button,
  choose,
  handedOver,
  press,
  record,
  recordedFiles,
  recordingsFolder,
} from './tools/recorder';

let program: Program;
let x11: X11Connection;
let bar: Page;

beforeEach(async () => {
  const plainSound = { QUILLARY_BROWSER_MIC_PROFILE: 'raw' };
  [program, x11] = await Promise.all([
    Program.start(plainSound),
    X11Connection.open(process.env.DISPLAY!),
  ]);
  bar = await program.openPage('hud-overlay');
  await bar.evaluate(flashingCamera);
  await choose(bar, 'Countdown delay', 'No delay');
});

afterEach(async () => {
  x11.close();
  await program.stop();
});

/** Plays a tone while the work goes on. */
async function withTone(output: string, hertz: number, work: () => Promise<unknown>) {
  const player = spawn('ffmpeg', [
    ...['-v', 'error', '-re', '-f', 'lavfi', '-i', `sine=${hertz}:sample_rate=48000`],
    ...['-f', 'pulse', '-buffer_duration', '50', '-device', output, 'tone'],
  ]);
  try {
    await work();
  } finally {
    player.kill('SIGKILL');
  }
}

const folder = () => recordingsFolder(program);
const readJson = (name: string) => JSON.parse(readFileSync(join(folder(), name), 'utf8'));

const lowerQuartile = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 2]!;

test('picture, webcam, sounds and pointer are in step after two pauses', async () => {
  await choose(bar, 'Enable microphone', 'Enable system audio', 'Microphone');
  await choose(bar, 'Enable webcam overlay', 'Flashes');
  const place = { x: 200, y: 100, width: 600, height: 400 };
  const endFlashes = showFlashes(x11, place);
  // The launch bar tells the main process when the take began, paused and resumed.
  await bar.evaluate(`
    globalThis.changes = [];
    for (const name of ['setRecordingState', 'pauseCursorCapture', 'resumeCursorCapture']) {
      const tell = quillaryBridge[name];
      quillaryBridge[name] = (...details) => (changes.push(details.at(-1)), tell(...details));
    }
  `);
  await withTone('speakers', 440, async () => {
    await sleep(700);
    await record(bar);
    await sleep(1000);
    await press(bar, 'Pause');
    await sleep(300);
  });
  await sleep(600);
  await press(bar, 'Resume');
  await sleep(300);
  await press(bar, 'Pause');
  // The times of a device's sound are wrong for a moment when it begins to play.
  await sleep(500);
  let clickedAt = 0;
  await withTone('room', 880, async () => {
    await sleep(600);
    await press(bar, 'Resume');
    await sleep(1300);
    execFileSync('xdotool', ['mousemove', '480', '270']);
    clickedAt = Date.now();
    execFileSync('xdotool', ['click', '3']);
    await sleep(1000);
  });
  const changes = await bar.evaluate<number[]>('changes');
  await press(bar, 'Stop');
  await handedOver();
  endFlashes();

  const name = recordedFiles(program)[0]!.match(/recording-\d+/)![0];
  expect(recordedFiles(program).sort()).toEqual([
    `${name}-webcam.mp4`,
    `${name}.quillary-session.json`,
    `${name}.webm`,
    `${name}.webm.cursor.json`,
  ]);
  const [startedAt = 0, paused = 0, resumed = 0, pausedAgain = 0, resumedAgain = 0] = changes;
  const lastPartMs = pausedAgain - startedAt - (resumed - paused);
  const lateAt = (time: number, flash = { isWhite: false }) =>
    lateness(resumedAgain + time - lastPartMs, flash);
  /** How late flashes are in the last part of a video, but for those whose frames were lost. */
  const flashLateness = (path: string, area: typeof place, offsetMs = 0) => {
    const flashes = findFlashes(join(folder(), path), area);
    const last = flashes.filter(({ atMs }) => atMs + offsetMs > lastPartMs + 100);
    expect(last.length).toBeGreaterThan(3);
    return lowerQuartile(last.map((flash) => lateAt(flash.atMs + offsetMs, flash)));
  };
  const picture = flashLateness(`${name}.webm`, place);
  const { timeOffsetMs } = readJson(`${name}.quillary-session.json`);
  const wholeWebcam = { x: 0, y: 0, width: 640, height: 360 };
  const webcam = flashLateness(`${name}-webcam.mp4`, wholeWebcam, timeOffsetMs);
  expect(Math.abs(webcam - picture)).toBeLessThan(50);

  const { samples } = readJson(`${name}.webm.cursor.json`) as { samples: CursorTelemetrySample[] };
  const click = samples.find(({ interactionType }) => interactionType === 'right-click')!;
  expect(click).toMatchObject({ cx: 0.25, cy: 0.25 });
  const clickLateness = resumedAgain + click.timeMs - lastPartMs - clickedAt;
  expect(Math.abs(clickLateness - picture)).toBeLessThan(50);

  const sound = measureSound(join(folder(), `${name}.webm`));
  expect(Math.abs(sound.duration * 1000 - samples.at(-1)!.timeMs)).toBeLessThan(100);
  // A busy machine loses a little of the sound now and then, which counts as a few waves more.
  const { duration } = sound;
  expect(Math.abs(sound.between(0.5, 0.8).tone - 440)).toBeLessThan(100);
  expect(Math.abs(sound.between(duration - 0.5, duration - 0.2).tone - 880)).toBeLessThan(100);
  // The first tone ends in the first pause, and the second one begins in the last.
  const [firstPause, lastPause] = [(paused - startedAt) / 1000, lastPartMs / 1000];
  expect(sound.between(firstPause - 0.15, firstPause - 0.05).level).toBeGreaterThan(0.05);
  expect(sound.between(lastPause - 0.2, lastPause - 0.05).level).toBeLessThan(0.01);
  expect(sound.between(lastPause + 0.05, lastPause + 0.2).level).toBeGreaterThan(0.05);
});

/** What a take shows at first in the middle of the screen, from 0 (black) to 255. */
function brightestAtFirst(take: string): number {
  const middle = ['-vf', 'crop=200:200,format=gray', '-frames:v', '1', '-f', 'rawvideo', '-'];
  return Math.max(...execFileSync('ffmpeg', ['-v', 'error', '-i', take, ...middle]));
}

test('a take begins when the seconds are counted, and its sounds are in time on a busy machine', async () => {
  await choose(bar, 'Countdown delay', '3s');
  await choose(bar, 'Enable microphone', 'Enable system audio', 'Microphone');
  await bar.evaluate(`
    globalThis.moments = {};
    const { startCountdown: count, setRecordingState: tell } = quillaryBridge;
    quillaryBridge.startCountdown = async (seconds) => {
      const result = await count(seconds);
      moments.counted = Date.now();
      return result;
    };
    quillaryBridge.setRecordingState = (isOn, startedAt) => {
      moments.started ??= startedAt;
      return tell(isOn, startedAt);
    };
  `);
  const place = { x: 200, y: 100, width: 400, height: 300 };
  const endings = [
    showFlashes(x11, place),
    playBeeps('speakers', 0),
    playBeeps('room', 500),
    keepBusy(),
  ];
  const endNotes = [noteBeeps('speakers.monitor'), noteBeeps('room.monitor')];
  let moments = { counted: 0, started: 0 };
  let beepsAt: number[] = [];
  try {
    await record(bar);
    await sleep(5000);
    moments = await bar.evaluate('moments');
    await press(bar, 'Stop');
    await handedOver();
  } finally {
    for (const end of endings) end();
    beepsAt = endNotes.flatMap((end) => end());
  }
  const take = join(folder(), recordedFiles(program).find((name) => name.endsWith('.webm'))!);
  expect(moments.started - moments.counted).toBeLessThan(100);
  expect(brightestAtFirst(take)).toBeLessThan(50);

  const picture = lowerQuartile(
    findFlashes(take, place).map((flash) => lateness(moments.started + flash.atMs, flash)),
  );
  // The first one may have begun before the take.
  const heard = findBeeps(decodeSound(take)).slice(1);
  // A busy machine loses some beeps.
  expect(heard.length).toBeGreaterThan(3);
  const sound = heard.map((atMs) => {
    const late = beepsAt.map((beepAt) => moments.started + atMs - beepAt);
    return late.reduce((least, each) => (Math.abs(each) < Math.abs(least) ? each : least));
  });
  for (const late of sound) expect(Math.abs(late - picture)).toBeLessThan(40);
});

/** Run in the launch bar's page, it keeps as `startedAt` when the recording began. */
const rememberStart = `
  const { setRecordingState: tell } = quillaryBridge;
  quillaryBridge.setRecordingState = (isOn, startedAt) => {
    globalThis.startedAt ??= startedAt;
    return tell(isOn, startedAt);
  };
`;

const pactl = (...args: string[]) => execFileSync('pactl', args, { encoding: 'utf8' }).trim();

function unplugMicrophone() {
  const module = pactl('list', 'short', 'modules').match(/^(\d+)\t.*source_name=microphone/m);
  if (module) pactl('unload-module', module[1]!);
}

/** As a real one, which the sound server prefers to all that programs have made. */
function plugInMicrophone() {
  unplugMicrophone();
  const properties = 'device.description=Microphone device.class=sound device.bus=usb';
  const options = ['master=room.monitor', `source_properties='${properties}'`];
  pactl('load-module', 'module-remap-source', 'source_name=microphone', ...options);
}

function isMicrophoneHeard(): boolean {
  const id = pactl('list', 'short', 'sources').match(/^(\d+)\tmicrophone\t/m)?.[1];
  return new RegExp(`^\\d+\\t${id}\\t`, 'm').test(pactl('list', 'short', 'source-outputs'));
}

test('a microphone is silent while it is unplugged, and the system’s sound is always itself', async () => {
  plugInMicrophone();
  onTestFinished(plugInMicrophone);
  await choose(bar, 'Enable microphone', 'Enable system audio', 'Microphone');
  await bar.evaluate(rememberStart);
  const moments: number[] = [];
  let defaultMeanwhile = '';
  const changeMicrophone = async () => {
    await sleep(500);
    await record(bar);
    await sleep(1500);
    moments.push(Date.now());
    unplugMicrophone();
    await bar.getByText('The sound has stopped.').waitFor();
    await sleep(600);
    moments.push(Date.now());
    defaultMeanwhile = pactl('get-default-source');
    plugInMicrophone();
    await eventually('the microphone', isMicrophoneHeard);
    await sleep(1500);
    moments.push(Date.now());
  };
  const [system, voice] = [440, 1500];
  await withTone('speakers', system, () => withTone('room', voice, changeMicrophone));
  const startedAt = await bar.evaluate<number>('startedAt');
  await press(bar, 'Stop');
  await handedOver();

  // Whoever is in a call would be sent the system's sound.
  expect(defaultMeanwhile).toMatch(/^screen_recording_\d+_silence$/);
  const sound = measureSound(
    join(folder(), recordedFiles(program).find((name) => name.endsWith('.webm'))!),
  );
  const [before, meanwhile, after] = moments.map((moment) => {
    const endSec = (moment - startedAt) / 1000 - 0.1;
    return [system, voice].map((tone) => sound.levelOf(tone, endSec - 0.1, endSec));
  });
  expect(before![1]).toBeGreaterThan(0.05);
  expect(meanwhile![1]).toBeLessThan(0.01);
  expect(after![1]).toBeGreaterThan(0.05);
  for (const [level] of [meanwhile!, after!]) expect(level! / before![0]!).toBeCloseTo(1, 1);
});

test('a webcam that is unplugged is out of the film until it is back, and in time then', async () => {
  await choose(bar, 'Enable webcam overlay', 'Flashes');
  await bar.evaluate(rememberStart);
  await record(bar);
  await sleep(1500);
  const unpluggedAt = Date.now();
  await bar.evaluate('plugCamera(false)');
  await bar.getByText('The webcam has no picture.').waitFor();
  await sleep(1000);
  const pluggedAt = Date.now();
  await bar.evaluate('plugCamera(true)');
  await sleep(5000);
  const startedAt = await bar.evaluate<number>('startedAt');
  await press(bar, 'Stop');
  await handedOver();

  const session = recordedFiles(program).find((name) => name.endsWith('.quillary-session.json'))!;
  const { webcamFileName, timeOffsetMs, webcamGaps } = readJson(session);
  const [{ startMs, endMs }, ...others] = webcamGaps;
  expect(others).toEqual([]);
  expect(Math.abs(startMs - (unpluggedAt - startedAt))).toBeLessThan(300);
  expect(endMs).toBeGreaterThan(pluggedAt - startedAt);
  const wholeWebcam = { x: 0, y: 0, width: 640, height: 360 };
  const late = findFlashes(join(folder(), webcamFileName), wholeWebcam)
    .filter(({ atMs }) => atMs + timeOffsetMs > endMs + 100)
    .map((flash) => lateness(startedAt + flash.atMs + timeOffsetMs, flash));
  expect(late.length).toBeGreaterThan(3);
  expect(Math.abs(lowerQuartile(late))).toBeLessThan(50);
});

/** Takes hold of what is there and moves it to the left and back, in about two seconds. */
function dragAround(x: number, y: number) {
  const moves = [-8, 8].flatMap((step) => {
    const move = ['mousemove_relative', '--', String(step), '0', 'sleep', '0.01'];
    return Array.from({ length: 75 }, () => move).flat();
  });
  const start = ['mousemove', String(x), String(y), 'mousedown', '1'];
  execFileSync('xdotool', [...start, ...moves, 'mouseup', '1']);
}

test('a window is recorded until it closes, and the pointer that drags it stays in its place', async () => {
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
  const titleBar = [film.x + 160, film.y - 8] as const;
  execFileSync('xdotool', ['mousemove', ...titleBar.map(String)]);
  await choose(bar, 'Screen', 'Film');
  await record(bar);
  dragAround(...titleBar);
  closeFilm();
  await handedOver();

  const video = recordedFiles(program).find((name) => name.endsWith('.webm'))!;
  const output = execFileSync('ffprobe', [
    ...['-v', 'error', '-show_entries', 'format=duration:stream=codec_type,width,height'],
    ...['-show_entries', 'format_tags=encoder', '-of', 'json', join(folder(), video)],
  ]);
  const { format, streams } = JSON.parse(output.toString());
  expect(streams).toEqual([{ codec_type: 'video', width: 640, height: 360 }]);
  // The browser would have encoded it where x264 can't.
  expect(format.tags.encoder).toBe('Quillary');
  expect(Number(format.duration)).toBeGreaterThan(1.4);
  expect(Number(format.duration)).toBeLessThan(5);

  const { samples } = readJson(`${video}.cursor.json`) as { samples: CursorTelemetrySample[] };
  const distances = samples.map(({ cx }) => Math.abs(cx - 0.25)).toSorted((a, b) => a - b);
  expect(distances[distances.length >> 1]).toBeLessThan(0.05);
});

test('a recording ends in the editor when the desktop closes its launch bar', async () => {
  await record(bar);
  const { id } = desktopWindows().find(({ title }) => title === 'Quillary')!;
  execFileSync('wmctrl', ['-i', '-c', id]);
  await handedOver();
});

/** Waits until sound, camera and screen are no longer recorded. */
async function expectNothingOpen() {
  await eventually('the end of the sound', () => !listSound().includes('screen_recording_'));
  await eventually('the end of the pictures', () => bar.workers().length === 0);
  const isOff = `cameraTracks.length > 0 && cameraTracks.every(({ readyState }) => readyState === 'ended')`;
  await eventually('the end of the camera', () => bar.evaluate(isOff));
}

const listSound = () => execFileSync('pactl', ['list', 'short'], { encoding: 'utf8' });

test('a recording that is cancelled, also before it begins, leaves nothing behind', async () => {
  await choose(bar, 'Enable microphone', 'Enable system audio', 'Microphone');
  await choose(bar, 'Enable webcam overlay', 'Flashes');
  await choose(bar, 'Countdown delay', '10s');
  await press(bar, 'Record');
  await eventually('the sound', () => listSound().includes('screen_recording_'));
  // They take the pictures, mix the sound and write the take.
  await eventually('the threads', () => bar.workers().length === 3);
  await bar.evaluate('quillaryBridge.cancelCountdown()');
  await expectNothingOpen();

  await choose(bar, 'Countdown delay', 'No delay');
  await record(bar);
  await eventually('something to keep', () => recordedFiles(program).length >= 2);
  await press(bar, 'Cancel');
  await button(bar, 'Record').waitFor();
  await eventually('the end of the files', () => recordedFiles(program).length === 0);
  await expectNothingOpen();
});
