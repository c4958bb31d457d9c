/*
 * Checks how a chosen source becomes something to capture, how a rectangle is scaled, and how a
 * window's bounds are read and then followed over time. No real program runs: the code under test
 * gets stub functions that script the answers or note what was asked. The clock is faked, so the
 * tracking tests move it by hand, and what they expect depends on the sum of all advances so far.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CaptureSource } from '../../bridge/records/recording';
import { fullHdDisplay } from '../../shell/fake';
import { resolveCaptureTarget, screenRectToDip } from './captureTarget';
import { getLinuxWindowBounds, parseXwininfoBounds } from './windowBounds';
import { createWindowBoundsTracking } from './windowBoundsTracking';

const second = { ...fullHdDisplay, id: 2, bounds: { x: 1920, y: 0, width: 800, height: 600 } };

// A window needs a number above 0, even when `sourceType` alone says that it is one. Display 0
// falls back to the primary one, while the unknown 9 keeps its number and borrows the primary's
// bounds.
test.each([
  [{ id: 'window:42:0' }, { kind: 'window', windowHandle: 42 }],
  [{ id: 'window:0:0' }, { kind: 'invalid-window' }],
  [{ id: 'x', sourceType: 'window' }, { kind: 'invalid-window' }],
  [
    { id: 'screen:2:0', display_id: '2' },
    { kind: 'display', displayId: 2, bounds: second.bounds },
  ],
  [
    { id: 'screen:0:0', display_id: '0' },
    { kind: 'display', displayId: 1, bounds: fullHdDisplay.bounds },
  ],
  [
    { id: 'screen:9:0', display_id: '9' },
    { kind: 'display', displayId: 9, bounds: fullHdDisplay.bounds },
  ],
] satisfies [Partial<CaptureSource>, object][])('%j is captured as %j', (source, expected) => {
  const target = resolveCaptureTarget(
    { name: '', ...source } as CaptureSource,
    [fullHdDisplay, second],
    fullHdDisplay,
  );
  expect(target).toEqual(expected);
});

// Halving the height gives 25.5 - 25 = 0.5, which is raised to 1.
test('a rectangle on a scaled screen never becomes empty', () => {
  const half = ({ x, y }: { x: number; y: number }) => ({ x: x / 2, y: y / 2 });
  expect(screenRectToDip({ x: 100, y: 50, width: 400, height: 1 }, half)).toEqual({
    x: 50,
    y: 25,
    width: 200,
    height: 1,
  });
});

/**
 * It has two upper-left pairs; the absolute one, -10 and 38, is expected below.
 */
const xwininfoOutput = `
xwininfo: Window id: 0xc00003 "Terminal"

  Absolute upper-left X:  -10
  Absolute upper-left Y:  38
  Relative upper-left X:  1
  Relative upper-left Y:  24
  Width: 731
  Height: 461
  Depth: 24
`;

test('the bounds of a window are read by its number, else by its title', async () => {
  const terminal = { x: -10, y: 38, width: 731, height: 461 };
  expect(parseXwininfoBounds(xwininfoOutput)).toEqual(terminal);
  // Takes out both Y lines: an incomplete answer counts as none.
  expect(parseXwininfoBounds(xwininfoOutput.replace(/.*left Y.*/g, ''))).toBeNull();

  const asked: string[][] = [];
  let shadow = '_GTK_FRAME_EXTENTS:  not found.';
  const run = async (program: string, args: string[]) => {
    // Calls of xprop aren't noted, so `asked` shows the window lookups alone.
    if (program === 'xprop') return shadow;
    asked.push(args);
    if (args[0] === '-id') throw new Error('no such window');
    return xwininfoOutput;
  };
  const source = { id: 'window:5:0', name: ' Terminal ' };
  expect(await getLinuxWindowBounds(source, run)).toEqual(terminal);
  expect(asked).toEqual([
    ['-id', '5'],
    ['-name', 'Terminal'],
  ]);
  // The extents are left, right, top and bottom: x is -10 + 26 = 16, y is 38 + 23 = 61, the width
  // 731 - 26 - 27 = 678 and the height 461 - 23 - 29 = 409.
  shadow = '_GTK_FRAME_EXTENTS(CARDINAL) = 26, 27, 23, 29\n';
  const withoutShadow = { x: 16, y: 61, width: 678, height: 409 };
  expect(await getLinuxWindowBounds(source, run)).toEqual(withoutShadow);
  // The number fails here too, and a blank name leaves nothing to look for.
  expect(await getLinuxWindowBounds({ id: 'window:5:0', name: ' ' }, run)).toBeNull();
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('tracking follows the chosen window and forgets it when it stops', async () => {
  const rect = (x: number) => ({ x, y: 0, width: 10, height: 10 });
  const lost = { after: 10, bounds: null };
  const answers = [{ after: 400, bounds: rect(1) }, { after: 10, bounds: rect(2) }, lost];
  const tracking = createWindowBoundsTracking('darwin', async () => {
    const { after, bounds } = answers.shift() ?? { after: 10, bounds: rect(3) };
    await new Promise((resolve) => setTimeout(resolve, after));
    return bounds;
  });
  tracking.startWindowBoundsTracking({ id: 'window:1:0', name: '' });
  await vi.advanceTimersByTimeAsync(390);
  expect(tracking.trackedWindowBounds()).toBeUndefined();
  // This makes 410 ms in all, just past the 400 ms that the first answer takes.
  await vi.advanceTimersByTimeAsync(20);
  expect(tracking.trackedWindowBounds()).toEqual(rect(1));
  await vi.advanceTimersByTimeAsync(520);
  expect(tracking.trackedWindowBounds()).toEqual(rect(2));
  // The lost answer comes between the second and third bounds and must not end the tracking.
  await vi.advanceTimersByTimeAsync(260);
  expect(tracking.trackedWindowBounds()).toEqual(rect(3));
  tracking.stopWindowBoundsTracking();
  await vi.advanceTimersByTimeAsync(1000);
  expect(tracking.trackedWindowBounds()).toBeUndefined();

  tracking.startWindowBoundsTracking({ id: 'screen:1:0', name: '' });
  // Zero also shows that the earlier stop left no timer behind.
  expect(vi.getTimerCount()).toBe(0);
});

test('a window that is gone is looked for only now and then', async () => {
  const readBounds = vi.fn(async () => null);
  const source = { id: 'window:1:0', name: 'Gone' };
  const tracking = createWindowBoundsTracking('linux', readBounds);
  tracking.startWindowBoundsTracking(source);
  await vi.advanceTimersByTimeAsync(990);
  tracking.stopWindowBoundsTracking();
  expect(readBounds).toHaveBeenCalledTimes(4);
});
