/*
 * Both tests take a device away in the middle of a recording, bring it back, and then examine the
 * recorded files. The first changes the sound server through pactl and measures two tones; the
 * second switches a camera in the page and times flashes. The test's clock and the recording's are
 * brought together through `startedAt`, so `rememberStart` has to run before `record`, and the
 * value is read before Stop, while the launch bar's page still exists.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { findFlashes, lateness, lowerQuartile } from './tools/flashes';
import { measureSound } from './tools/measureSound';
import { openRecorder } from './tools/openRecorder';
import { eventually } from './tools/program';
import {
  choose,
  handedOver,
  press,
  readJson,
  record,
  recordedFiles,
  recordingsFolder,
} from './tools/recorder';
import { withTone } from './tools/withTone';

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
  // Each line of the short list begins with the module's number, then a tab. Without a match
  // nothing is unloaded, so this may be called when no microphone is there.
  const module = pactl('list', 'short', 'modules').match(/^(\d+)\t.*source_name=microphone/m);
  if (module) pactl('unload-module', module[1]!);
}

/** As a real one, which the sound server prefers to all that programs have made. */
function plugInMicrophone() {
  // Unloading first keeps a second source of the same name from arising, so this also serves as
  // the clean-up, whatever state the test ended in.
  unplugMicrophone();
  const properties = 'device.description=Microphone device.class=sound device.bus=usb';
  const options = ['master=room.monitor', `source_properties='${properties}'`];
  pactl('load-module', 'module-remap-source', 'source_name=microphone', ...options);
}

function isMicrophoneHeard(): boolean {
  // The number is looked up at each call, since a microphone plugged in again is a new source.
  // While there is none, `id` is undefined, the pattern matches no line and the answer is false.
  const id = pactl('list', 'short', 'sources').match(/^(\d+)\tmicrophone\t/m)?.[1];
  return new RegExp(`^\\d+\\t${id}\\t`, 'm').test(pactl('list', 'short', 'source-outputs'));
}

test('a microphone is silent while it is unplugged, and the system’s sound is always itself', async () => {
  const { program, bar } = await openRecorder();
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
  // The microphone is a remap of the monitor of `room`, so it hears the 1500 Hz tone, while 440 Hz
  // goes to the speakers as the system's sound. Two pitches let one recording show both levels
  // apart.
  await withTone('speakers', system, () => withTone('room', voice, changeMicrophone));
  const startedAt = await bar.evaluate<number>('startedAt');
  await press(bar, 'Stop');
  await handedOver();

  // Whoever is in a call would be sent the system's sound.
  expect(defaultMeanwhile).toMatch(/^screen_recording_\d+_silence$/);
  const sound = measureSound(
    join(recordingsFolder(program), recordedFiles(program).find((name) => name.endsWith('.webm'))!),
  );
  // Each level is taken from a tenth of a second shortly before its moment: 3000 ms after the
  // start gives `endSec` 2.9 and a stretch from 2.8 to 2.9 s. The waits before each moment keep
  // this stretch clear of the change.
  const [before, meanwhile, after] = moments.map((moment) => {
    const endSec = (moment - startedAt) / 1000 - 0.1;
    return [system, voice].map((tone) => sound.levelOf(tone, endSec - 0.1, endSec));
  });
  expect(before![1]).toBeGreaterThan(0.05);
  expect(meanwhile![1]).toBeLessThan(0.01);
  expect(after![1]).toBeGreaterThan(0.05);
  // Heard through a second device as well, it would be twice as loud.
  for (const [level] of [meanwhile!, after!]) expect(level! / before![0]!).toBeCloseTo(1, 0);
});

test('a webcam that is unplugged is out of the film until it is back, and in time then', async () => {
  const { program, bar } = await openRecorder();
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
  const { webcamFileName, timeOffsetMs, webcamGaps } = readJson(program, session);
  const [{ startMs, endMs }, ...others] = webcamGaps;
  expect(others).toEqual([]);
  expect(Math.abs(startMs - (unpluggedAt - startedAt))).toBeLessThan(300);
  expect(endMs).toBeGreaterThan(pluggedAt - startedAt);
  const wholeWebcam = { x: 0, y: 0, width: 640, height: 360 };
  // Flashes are timed within the webcam's file; `timeOffsetMs` moves them to the recording's time,
  // and `startedAt` to the clock's. With an offset of 200, a flash at 6000 ms is at 6200 in the
  // recording, and counts only if the gap ended before 6100.
  const late = findFlashes(join(recordingsFolder(program), webcamFileName), wholeWebcam)
    .filter(({ atMs }) => atMs + timeOffsetMs > endMs + 100)
    .map((flash) => lateness(startedAt + flash.atMs + timeOffsetMs, flash));
  expect(late.length).toBeGreaterThan(3);
  expect(Math.abs(lowerQuartile(late))).toBeLessThan(50);
});
