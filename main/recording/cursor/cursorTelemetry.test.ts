/*
 * Checks the samples of the pointer from the moment they are taken until they are stored. Most
 * tests start a recording through one helper, move the pointer, the window and the clock by hand,
 * and then look at what was written to a real temporary folder. The samples hold fractions of the
 * recorded area, so the expected `cx` and `cy` follow from the bounds given here. The last test
 * needs no recording: it feeds damaged data straight to the clean-up.
 */
import { mkdtempSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CaptureSource, CursorTelemetrySample } from '../../../bridge/records/recording';
import type { Rect } from '../../../shell';
import { createFakeShell } from '../../../shell/fake';
import { maxCursorSamples, normalizeCursorTelemetry } from './cursorSamples';
import { createCursorTelemetry } from './cursorTelemetry';

const left = {
  id: 1,
  bounds: { x: 0, y: 0, width: 1000, height: 500 },
  workArea: { x: 0, y: 0, width: 1000, height: 500 },
  scaleFactor: 1,
};
/**
 * Differs from the left one in place and size, so a fraction tells which display was used: x 2000,
 * y 250 is 0.5, 0.25 here, but 1, 0.5 on the left one.
 */
const right = { ...left, id: 2, bounds: { x: 1000, y: 0, width: 2000, height: 1000 } };

beforeEach(() => {
  vi.useFakeTimers({ now: 5_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

/** A recording that has begun; `end` answers what is stored beside its video. */
function record(chosen: CaptureSource | null) {
  // Read anew at each question, so that `choose` can change it in the middle of a recording.
  let source = chosen;
  const shell = createFakeShell({ platform: 'linux', displays: [left, right] });
  let windowBounds: Rect | undefined;
  const telemetry = createCursorTelemetry(shell, {
    getSelectedSource: () => source,
    windowBounds: {
      startWindowBoundsTracking: vi.fn(),
      stopWindowBoundsTracking: vi.fn(),
      // Undefined until `placeWindow` is called, as for a window not found yet.
      trackedWindowBounds: () => windowBounds,
    },
    // Everything below y 900 stands for the launch bar; other tests must press above it.
    isOnLaunchBar: ({ y }) => y > 900,
  });
  telemetry.startTelemetry(Date.now());
  return {
    telemetry,
    pointer: shell.pointer,
    capture: shell.capture,
    screens: shell.screens,
    wait: (ms: number) => vi.advanceTimersByTime(ms),
    choose(other: CaptureSource) {
      source = other;
    },
    placeWindow: (bounds: Rect) => {
      windowBounds = bounds;
    },
    async end(): Promise<CursorTelemetrySample[]> {
      telemetry.stopTelemetry();
      const folder = mkdtempSync(join(tmpdir(), 'quillary-cursor-'));
      try {
        // Stopping comes first, then the flush; the samples are read back from the file, so
        // cleaning and thinning are tested too.
        await telemetry.flushCursorTelemetry(join(folder, 'take.webm'));
        return JSON.parse(await readFile(join(folder, 'take.webm.cursor.json'), 'utf8')).samples;
      } finally {
        await rm(folder, { recursive: true });
      }
    },
  };
}

const screen: CaptureSource = { id: 'screen:2:0', name: 'Right', display_id: '2' };

test('the clock of the samples stands still during pauses, as the video does', async () => {
  const { telemetry, wait, end } = record(screen);
  wait(1000);
  // The recorder was paused 100 ms before the main process heard of it.
  telemetry.pauseCursorClock(Date.now() - 100);
  // A second report of the same pause must not move its start from 900 to 1000, nor may the second
  // resume below shift the clock.
  telemetry.pauseCursorClock(Date.now());
  wait(5000);
  telemetry.resumeCursorClock(Date.now());
  telemetry.resumeCursorClock(Date.now());
  wait(330);
  const times = (await end()).map(({ timeMs }) => timeMs);
  expect(times).toContain(900);
  // The samples come 33 ms apart, and 27 times 33 is 891; the next one before the pause is that at
  // 900 itself.
  expect(times.filter((time) => time > 870 && time < 900)).toEqual([891]);
  // The ticks keep their rhythm through the pause: the last falls 6303 ms after the start, which
  // is 191 times 33, and 303 ms after the resume, so 900 + 303 = 1203.
  expect(times.at(-1)).toBe(1203);
  expect(times).toEqual([...times].sort((a, b) => a - b));
});

test('quick left clicks at one place become double clicks, whatever lies between', async () => {
  const { pointer, wait, end } = record(screen);
  const click = (button: number, after: number) => {
    wait(after);
    pointer.button('down', button);
  };
  pointer.moveTo({ x: 1200, y: 100 });
  click(1, 10);
  click(3, 100);
  click(2, 100);
  // Comes 300 ms after the first left press, so it makes a double click in spite of the two other
  // buttons between.
  click(1, 100);
  // 350 ms still count as quick; the 351 ms of the next press don't.
  click(1, 350);
  click(1, 351);
  pointer.moveTo({ x: 1300, y: 100 });
  // Quick enough, but 100 pixels away from the press before, so it is a single click.
  click(1, 100);
  pointer.button('up');
  const presses = (await end()).filter(({ interactionType }) => interactionType !== 'move');
  expect(presses.map(({ interactionType }) => interactionType)).toEqual([
    'click',
    'middle-click',
    'right-click',
    'double-click',
    'double-click',
    'click',
    'click',
    'mouseup',
  ]);
  // On the right display, (1200 - 1000) / 2000 and 100 / 1000 are both 0.1.
  expect(presses[0]).toMatchObject({ cx: 0.1, cy: 0.1, cursorType: 'arrow' });
});

test('of a recording of two hours no click is lost, nor its first hour', async () => {
  const { pointer, wait, end } = record(screen);
  // At 33 ms a sample, two hours make about 218,000, twice what may be stored, so moves have to be
  // thinned out.
  const minutes = 120;
  for (let minute = 0; minute < minutes; minute++) {
    for (const x of [1000, 1500, 2500]) {
      // y reaches 4 * 119 = 476 at most, so no press lands on the launch bar.
      pointer.moveTo({ x: x + minute, y: 4 * minute });
      wait(20_000);
    }
    pointer.button('down');
    pointer.button('up');
  }
  const samples = await end();
  expect(samples.length).toBeLessThanOrEqual(maxCursorSamples);
  expect([samples[0]!.timeMs, samples.at(-1)!.timeMs]).toEqual([0, minutes * 60_000]);
  const clicks = samples.filter(({ interactionType }) => interactionType === 'click');
  // A press ends its minute, so the first has to be at exactly 1, the second at 2 and so on:
  // thinning may not shift a click.
  expect(clicks.map(({ timeMs }) => timeMs / 60_000)).toEqual(clicks.map((_, index) => index + 1));
  expect(clicks).toHaveLength(minutes);
});

test.each([
  { place: 'the launch bar', x: 2000, y: 950, cx: 0.5, cy: 0.95 },
  { place: 'another display', x: 500, y: 250, cx: 0, cy: 0.25 },
])('a press on $place is not part of what is shown', async ({ x, y, cx, cy }) => {
  const { pointer, wait, end } = record(screen);
  pointer.moveTo({ x, y });
  wait(100);
  pointer.button('down');
  pointer.button('up');
  const samples = await end();
  // `cx` is 0 in the row of the other display alone, where x 500 lies left of the recorded area
  // and is clamped.
  const cursorType = cx === 0 ? 'not-allowed' : 'arrow';
  expect(samples.at(-1)).toMatchObject({ cx, cy, cursorType });
  // The press and its release leave neither a click nor a mouseup.
  expect(new Set(samples.map(({ interactionType }) => interactionType))).toEqual(new Set(['move']));
});

test('the pointer is measured against what is recorded', async () => {
  const place = async (source: CaptureSource, x: number, y: number, ...windows: Rect[]) => {
    const recording = record(source);
    for (const bounds of windows) {
      recording.placeWindow(bounds);
      // Longer than the 33 ms between samples, so these bounds are noticed before the next ones
      // replace them.
      recording.wait(40);
    }
    recording.pointer.moveTo({ x, y });
    recording.wait(40);
    const { cx, cy } = (await recording.end()).at(-1)!;
    return [cx, cy];
  };
  expect(await place(screen, 2000, 250)).toEqual([0.5, 0.25]);
  // This source names no display, and is measured against the left one: x 2000 is clamped to 1,
  // and 250 / 500 is 0.5.
  expect(await place({ id: 'screen:linux-portal', name: 'Entire screen' }, 2000, 250)).toEqual([
    1, 0.5,
  ]);
  const notes: CaptureSource = { id: 'window:7:0', name: 'Notes' };
  const bounds = { x: 400, y: 100, width: 400, height: 200 };
  // (500 - 400) / 400 and (150 - 100) / 200 are both 0.25.
  expect(await place(notes, 500, 150, bounds)).toEqual([0.25, 0.25]);
  expect(await place(notes, 10, 150, bounds)).toEqual([0, 0.25]);
  // Its picture stays 400 by 200: the window is now half as large in it, and in the middle.
  expect(await place(notes, 400, 100, bounds, { ...bounds, height: 400 })).toEqual([0.25, 0]);
});

/** As on a real system, whose answer is there when the next question is asked. */
function answerLate(pointer: ReturnType<typeof record>['pointer']) {
  // Holds the place at the time of the last question, so each answer is one question old.
  let answer = { ...pointer.position };
  pointer.getPosition = () => {
    const last = answer;
    answer = { ...pointer.position };
    return last;
  };
}

test('a pointer that was moved without a word is in its place from the first moment on', async () => {
  const { telemetry, pointer, wait, end } = record(screen);
  answerLate(pointer);
  // Set directly instead of through `moveTo`, so nothing announces the new place.
  pointer.position = { x: 2000, y: 500 };
  telemetry.startTelemetry(Date.now());
  wait(100);
  telemetry.pauseCursorClock(Date.now());
  pointer.position = { x: 1500, y: 500 };
  wait(100);
  telemetry.resumeCursorClock(Date.now());
  wait(100);
  // The clock stops at 100 during the pause, so whatever has a time of 100 or more must already
  // show the second place, (1500 - 1000) / 2000 = 0.25.
  const places = (await end()).map(({ timeMs, cx }) => [timeMs < 100, cx]);
  expect(new Set(places.map(String))).toEqual(new Set(['true,0.5', 'false,0.25']));
});

test('a pointer that a program has moved stays there, also when it then stands still', async () => {
  const { pointer, wait, end } = record(screen);
  pointer.moveTo({ x: 1200, y: 100 });
  pointer.button('down');
  answerLate(pointer);
  pointer.moveTo({ x: 2000, y: 500 });
  wait(2000);
  const places = (await end()).map(({ cx }) => cx);
  // Looks from the first sample at the new place onwards: a late answer must not bring back the
  // old 0.1. Were 0.5 missing, `slice(-1)` would leave a last sample that isn't 0.5, and the test
  // would fail as well.
  expect(new Set(places.slice(places.indexOf(0.5)))).toEqual(new Set([0.5]));
});

test('another choice while a window is recorded changes nothing about its pointer', async () => {
  const source = { id: 'window:7:0', name: 'Notes' };
  const recording = record(source);
  recording.placeWindow({ x: 400, y: 100, width: 400, height: 200 });
  recording.choose(screen);
  recording.pointer.moveTo({ x: 500, y: 150 });
  recording.wait(40);
  // Measured against the newly chosen display, the same point would give a `cx` of 0.
  expect((await recording.end()).at(-1)).toMatchObject({ cx: 0.25, cy: 0.25 });
});

test('a display that changes its shape is measured as it is fitted into the picture', async () => {
  const { screens, pointer, wait, end } = record(screen);
  // The display is now 1000 wide in a picture 2000 wide, and so sits in its middle, from 500 to
  // 1500. Its left edge, where the pointer goes, is therefore at 500 / 2000 = 0.25.
  screens.change([left, { ...right, bounds: { ...right.bounds, width: 1000 } }]);
  pointer.moveTo({ x: 1000, y: 500 });
  wait(40);
  expect((await end()).at(-1)).toMatchObject({ cx: 0.25, cy: 0.5 });
});

test('a press on another window that lies over the recorded one is none in its film', async () => {
  const { placeWindow, pointer, capture, wait, end } = record({ id: 'window:7:0', name: 'Notes' });
  placeWindow({ x: 400, y: 100, width: 400, height: 200 });
  pointer.moveTo({ x: 500, y: 150 });
  const click = async (over: number) => {
    // Answers yes just for the window that lies on top; the recorded one is 7.
    capture.isPointerOn = async (window) => window === over;
    pointer.button('down');
    // The answer comes as a promise, so it needs a turn before the button is released.
    await Promise.resolve();
    wait(100);
    pointer.button('up');
  };
  await click(8);
  await click(7);
  const interactions = (await end()).map(({ interactionType }) => interactionType);
  // Of the two clicks the one over window 8 is gone, together with its release.
  expect(interactions.filter((type) => type !== 'move')).toEqual(['click', 'mouseup']);
});

test('a window is not mixed up with its display while it is being looked for', async () => {
  const { placeWindow, pointer, wait, end } = record({ id: 'window:7:0', name: 'Notes' });
  pointer.moveTo({ x: 500, y: 150 });
  // Samples from this time must not be measured against a display: x 500 would be 0.5 on the left
  // one, and the set below would hold two values.
  wait(100);
  placeWindow({ x: 400, y: 100, width: 400, height: 200 });
  wait(100);
  expect(new Set((await end()).map(({ cx }) => cx))).toEqual(new Set([0.25]));
});

test('samples that could not be stored are kept, and stored as soon as they can be', async () => {
  const { telemetry } = record(screen);
  telemetry.stopTelemetry();
  const folder = mkdtempSync(join(tmpdir(), 'quillary-cursor-'));
  const video = join(folder, 'take.webm');
  // A folder under the name of the telemetry file makes the write fail.
  await mkdir(`${video}.cursor.json`);
  await expect(telemetry.flushCursorTelemetry(video)).rejects.toThrow('There is a folder');
  // Unsaved samples belong to their video; asking for another gives none and must not use them up.
  expect(await telemetry.rescueUnsavedSamples(join(folder, 'other.webm'))).toEqual([]);
  // The folder is still in the way, yet the samples are answered and stay kept. There is one,
  // since no time passed between start and stop.
  expect(await telemetry.rescueUnsavedSamples(video)).toHaveLength(1);
  await rm(`${video}.cursor.json`, { recursive: true });
  expect(await telemetry.rescueUnsavedSamples(video)).toHaveLength(1);
  expect(JSON.parse(await readFile(`${video}.cursor.json`, 'utf8')).samples).toHaveLength(1);
  await rm(folder, { recursive: true });
});

test('what a telemetry file holds is made usable', () => {
  const samples = [
    { timeMs: 40, cx: 1.7, interactionType: 'hover', cursorType: 'text', color: 'red' },
    'noise',
    null,
    { timeMs: -5, cx: 0.2, cy: -1, interactionType: 'click' },
  ];
  // Sorted by time, with -5 raised to 0 and 1.7 lowered to 1. A missing `cy` becomes the middle,
  // 0.5, and the unknown interaction and the colour are dropped.
  const usable = [
    { timeMs: 0, cx: 0.2, cy: 0, interactionType: 'click' },
    { timeMs: 40, cx: 1, cy: 0.5, cursorType: 'text' },
  ];
  expect(normalizeCursorTelemetry(samples)).toEqual(usable);
  expect(normalizeCursorTelemetry({ version: 1, samples })).toEqual(usable);
  expect(normalizeCursorTelemetry('broken')).toEqual([]);

  // The times run backwards from the limit to 0. The list is cut before it is sorted, so the last
  // entry, time 0, is lost and the earliest one kept is 1.
  const tooMany = Array.from({ length: maxCursorSamples + 1 }, (_, index) => ({
    timeMs: maxCursorSamples - index,
  }));
  const kept = normalizeCursorTelemetry(tooMany);
  expect([kept.length, kept[0]?.timeMs]).toEqual([maxCursorSamples, 1]);
});
