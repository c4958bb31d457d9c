import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { CursorTelemetrySample } from '../bridge/records/recording';
import { X11Connection } from '../shell/real/x11/connection';
import { findFlashes, lateness, lowerQuartile, showFlashes } from './tools/flashes';
import { measureSound } from './tools/measureSound';
import { openRecorder } from './tools/openRecorder';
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

test('picture, webcam, sounds and pointer are in step after two pauses', async () => {
  const { program, bar } = await openRecorder();
  const x11 = await X11Connection.open(process.env.DISPLAY!);
  onTestFinished(() => x11.close());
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
  // One more file is there until the editor has got the recording.
  await expect
    .poll(() => recordedFiles(program).sort())
    .toEqual([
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
    const flashes = findFlashes(join(recordingsFolder(program), path), area);
    const last = flashes.filter(({ atMs }) => atMs + offsetMs > lastPartMs + 100);
    expect(last.length).toBeGreaterThan(3);
    return lowerQuartile(last.map((flash) => lateAt(flash.atMs + offsetMs, flash)));
  };
  const picture = flashLateness(`${name}.webm`, place);
  const { timeOffsetMs } = readJson(program, `${name}.quillary-session.json`);
  const wholeWebcam = { x: 0, y: 0, width: 640, height: 360 };
  const webcam = flashLateness(`${name}-webcam.mp4`, wholeWebcam, timeOffsetMs);
  // A busy machine makes up to 90; a pause that is miscounted would be 300 and more.
  expect(Math.abs(webcam - picture)).toBeLessThan(100);

  const { samples } = readJson(program, `${name}.webm.cursor.json`) as {
    samples: CursorTelemetrySample[];
  };
  const click = samples.find(({ interactionType }) => interactionType === 'right-click')!;
  expect(click).toMatchObject({ cx: 0.25, cy: 0.25 });
  const clickLateness = resumedAgain + click.timeMs - lastPartMs - clickedAt;
  expect(Math.abs(clickLateness - picture)).toBeLessThan(100);

  const sound = measureSound(join(recordingsFolder(program), `${name}.webm`));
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
