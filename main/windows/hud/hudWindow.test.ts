/*
 * Drives the launch bar through the messages its page sends and checks the resulting window state,
 * on a simulated shell with fake timers. openBar registers the channels and creates the bar, and
 * tests then send messages, change displays or advance the clock. The expected places follow from
 * the display and bar sizes declared first.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createTestContext } from '../../testContext';
import { registerHudIpc } from './registerHudIpc';

const workArea = { x: 0, y: 40, width: 1920, height: 1000 };
const display = {
  id: 1,
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea,
  scaleFactor: 1,
};
/**
 * The bar is centred in the work area and rests on its lower edge: (1920 - 860) / 2 = 530, and 40
 * + 1000 - 540 = 500.
 */
const home = { x: 530, y: 500, width: 860, height: 540 };

/**
 * The options are spread last, so a test can replace the display as well as choose the platform.
 * The bar is the first window created in its context, hence index 0.
 */
function openBar(options: Parameters<typeof createTestContext>[0] = {}) {
  const context = createTestContext({ displays: [display], ...options });
  registerHudIpc(context);
  context.windows.createHudOverlayWindow();
  const bar = context.shell.windows.created[0]!;
  return { ...context, bar, barPage: context.page(bar) };
}

beforeEach(() => {
  vi.useFakeTimers();
  // Vitest runs a function returned from beforeEach after the test, which gives the real timers
  // back even when the test fails.
  return () => vi.useRealTimers();
});

describe('the launch bar appears', () => {
  test('when its page is ready, and tells the page so', () => {
    const { bar, barPage, page } = openBar();
    // Ready messages count only when the sender's id is that of the bar, so this one from another
    // page must not reveal it.
    page().tell('hud-overlay-renderer-ready');
    expect(bar.isVisible()).toBe(false);

    barPage.tell('hud-overlay-renderer-ready');
    expect([bar.isVisible(), bar.isFocused()]).toEqual([true, true]);
    expect(barPage.received('hud-overlay-shown')).toHaveLength(1);
    expect(bar.getBounds()).toEqual(home);
  });

  test('although its page never reports itself', async () => {
    const { bar } = openBar();
    // Without a message from the page, the bar is revealed 500 ms after ready-to-show; 499 and
    // then 1 ms check both sides of that limit.
    await vi.advanceTimersByTimeAsync(499);
    expect(bar.isVisible()).toBe(false);
    await vi.advanceTimersByTimeAsync(1);
    expect(bar.isVisible()).toBe(true);
  });

  test('only once, so that a bar hidden meanwhile stays hidden', async () => {
    const { bar, barPage } = openBar();
    barPage.tell('hud-overlay-renderer-ready');
    bar.hide();
    // Long enough for both fallback timers, 500 and 1800 ms, to fire. They must find that the
    // first reveal has already happened.
    await vi.advanceTimersByTimeAsync(5000);
    expect(bar.isVisible()).toBe(false);
  });
});

test('a bar whose page dies while it records says that the film is kept', () => {
  const { shell, windows, bar } = openBar();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The crash handling asks for the recording state when the page dies, so it has to be set before
  // the crash is emitted, and so does the dialog's answer.
  windows.setHudRecordingLayout(true);
  shell.dialogs.willAnswer('Close');
  bar.page.emit('crashed', { reason: 'killed' });
  expect(shell.dialogs.shown[0]).toMatchObject({
    detail: 'The recording is saved up to this moment. Reload the window to open it.',
  });
});

describe('on Linux, where clicks cannot pass through', () => {
  test('the bar keeps its size and the place that the user gave it', () => {
    const { shell, windows, bar, barPage } = openBar();
    barPage.tell('hud-overlay-set-ignore-mouse', false);
    expect(bar.getBounds()).toEqual(home);

    const moved = { ...home, x: 1000, y: 100 };
    bar.setBounds(moved);
    // A change of the recording state lays the bar out again, which must not send it back to its
    // first place.
    windows.setHudRecordingLayout(true);
    expect(bar.getBounds()).toEqual(moved);

    const smaller = { x: 0, y: 0, width: 1280, height: 600 };
    shell.screens.change([{ ...display, bounds: smaller, workArea: smaller }]);
    // The moved bar is only pushed in as far as needed: 1280 - 860 = 420 and 600 - 540 = 60.
    expect(bar.getBounds()).toEqual({ ...home, x: 420, y: 60 });
    expect(bar.called('setClickThrough')).toEqual([]);
  });

  test('a bar that was never moved follows the display', () => {
    const { shell, bar } = openBar();
    const smaller = { x: 0, y: 0, width: 1280, height: 600 };
    shell.screens.change([{ ...display, bounds: smaller, workArea: smaller }]);
    // Here the bar is centred anew, (1280 - 860) / 2 = 210, because its position still equals the
    // one the program gave it.
    expect(bar.getBounds()).toEqual({ x: 210, y: 60, width: 860, height: 540 });
  });

  test('its window fits on every display, and the bar at its lower edge stays in view', () => {
    const { shell, bar } = openBar();
    const small = { x: 1920, y: 0, width: 640, height: 400 };
    const projector = { ...display, id: 2, bounds: small, workArea: small };
    shell.screens.change([display, projector]);
    // The smaller display limits the size to 640 by 400 although the bar stays on the larger one,
    // centred at (1920 - 640) / 2 = 640 with its top at 1040 - 400 = 640.
    expect(bar.getBounds()).toEqual({ x: 640, y: 640, width: 640, height: 400 });
    bar.setBounds({ ...small, x: 1700 });
    shell.screens.change([{ ...projector, bounds: display.bounds, workArea }]);
    // Growing around its centre and lower edge would put the bar at 1590, -140. Moved inside the
    // work area it ends at 1920 - 860 = 1060 and at the top edge, 40.
    expect(bar.getBounds()).toEqual({ x: 1060, y: 40, width: 860, height: 540 });
    shell.screens.change([projector]);
    // The bar is as large as this work area, so only one place is left for it.
    expect(bar.getBounds()).toEqual(small);
  });

  test('the page cannot drag it', () => {
    const { bar, barPage } = openBar();
    // On this platform no listener is registered for the drag channel, so the messages have no
    // effect.
    barPage.tell('hud-overlay-drag', 'start', 10, 10);
    barPage.tell('hud-overlay-drag', 'move', 50, 50);
    expect(bar.getBounds()).toEqual(home);
  });
});

describe('where clicks pass through', () => {
  test('the bar covers the work area and follows the display', () => {
    const { shell, bar } = openBar({ platform: 'darwin' });
    expect(bar.getBounds()).toEqual(workArea);
    const smaller = { x: 0, y: 0, width: 1280, height: 700 };
    shell.screens.change([{ ...display, bounds: smaller, workArea: smaller }]);
    expect(bar.getBounds()).toEqual(smaller);
  });

  test('an open source list keeps clicks passing until it closes', () => {
    const { bar, barPage } = openBar({ platform: 'darwin' });
    expect(bar.isClickThrough).toBe(true);
    barPage.tell('hud-overlay-set-ignore-mouse', false);
    expect(bar.isClickThrough).toBe(false);
    barPage.tell('hud-overlay-set-source-selection-active', true);
    // With the list open, this request to take the mouse has the opposite result.
    barPage.tell('hud-overlay-set-ignore-mouse', false);
    expect(bar.isClickThrough).toBe(true);
    barPage.tell('hud-overlay-set-source-selection-active', false);
    // Closing the list alone re-applies the remembered true, so the page's own request is needed
    // to take clicks again.
    barPage.tell('hud-overlay-set-ignore-mouse', false);
    expect(bar.isClickThrough).toBe(false);
  });

  test('Windows gives the bar the mouse for a moment when it gets the focus', async () => {
    const { bar, barPage } = openBar({ platform: 'win32' });
    barPage.tell('hud-overlay-renderer-ready');
    // Revealing the bar on Windows also takes the mouse for 50 ms; this waits until that has
    // passed, so that the focus below is tested alone.
    await vi.advanceTimersByTimeAsync(50);
    expect(bar.isClickThrough).toBe(true);
    bar.focus();
    expect(bar.isClickThrough).toBe(false);
    await vi.advanceTimersByTimeAsync(50);
    expect(bar.isClickThrough).toBe(true);
  });

  test('a drag moves the window by the pointer, from the first message on', () => {
    const { bar, barPage } = openBar({ platform: 'win32' });
    // No start has come yet, so there is no offset to move by.
    barPage.tell('hud-overlay-drag', 'move', 400, 400);
    expect(bar.getBounds()).toEqual(workArea);
    barPage.tell('hud-overlay-drag', 'start', 100, 100);
    barPage.tell('hud-overlay-drag', 'move', 130.4, 90);
    // The offset is 100, 60 because the window began at y 40. The pointer's 130.4 gives 30.4,
    // which is rounded to 30.
    expect(bar.getBounds()).toEqual({ ...workArea, x: 30, y: 30 });
    barPage.tell('hud-overlay-drag', 'end', 130, 90);
    barPage.tell('hud-overlay-drag', 'move', 500, 500);
    expect(bar.getBounds().x).toBe(30);
  });
});

test('the bar is left out of recordings until the user wants it in them', async () => {
  // This test waits for real reads and writes on the disk. As no settings file has been written
  // yet, the bar starts out protected.
  vi.useRealTimers();
  const { bar, barPage, directories } = openBar({ platform: 'win32' });
  expect(bar.isContentProtected).toBe(true);

  expect(await barPage.request('set-hud-overlay-capture-protection', false)).toEqual({
    success: true,
    enabled: false,
  });
  expect(bar.isContentProtected).toBe(false);
  expect(await barPage.request('get-hud-overlay-capture-protection')).toEqual({
    success: true,
    supported: true,
    enabled: false,
  });
  const saved = await readFile(join(directories.userData, 'hud-overlay-settings.json'), 'utf8');
  expect(JSON.parse(saved)).toEqual({ hiddenFromCapture: false });
});

describe('a bar whose recording is handed over', () => {
  test.each([
    ['before the editor is seen', 0],
    ['while the editor is seen and the webcam still stored', 1000],
  ])('is replaced when it was called for %s', async (_, calledAfterMs) => {
    const { shell, windows, bar, barPage } = openBar();
    barPage.tell('hud-overlay-renderer-ready');
    const editor = windows.openEditorWindow();
    await vi.advanceTimersByTimeAsync(calledAfterMs);
    windows.showRecorder();
    // The second call must not lead to a second bar: the window list below has to hold exactly
    // one.
    windows.showRecorder();
    barPage.tell('hud-overlay-done');
    await vi.advanceTimersByTimeAsync(1000);
    editor.close();
    // Gives the delayed check for open windows time to run after the editor has gone; the new bar
    // must keep the program alive.
    await vi.advanceTimersByTimeAsync(1000);
    expect([bar.isDestroyed(), shell.app.isQuitting]).toEqual([true, false]);
    expect(shell.windows.all()).toEqual([windows.getHudWindow()]);
    expect(windows.getHudWindow()?.isVisible()).toBe(true);
  });

  test('closes once the editor is seen when nobody has called for it', async () => {
    const { shell, windows, bar, barPage } = openBar();
    barPage.tell('hud-overlay-renderer-ready');
    // Holding the loads keeps the editor unseen until the test shows it, so the bar can be
    // observed while it waits.
    shell.windows.holdLoads = true;
    const editor = windows.openEditorWindow();
    barPage.tell('hud-overlay-done');
    expect(bar.isVisible()).toBe(true);
    editor.show();
    await vi.advanceTimersByTimeAsync(1000);
    expect(shell.windows.all()).toEqual([editor]);
  });
});

test('closing the bar ends the program only when nothing else is open', async () => {
  const { shell, windows, barPage } = openBar();
  const editor = windows.openEditorWindow();
  barPage.tell('hud-overlay-close');
  // Past the 100 ms after which closing the bar checks for remaining windows.
  await vi.advanceTimersByTimeAsync(200);
  expect(shell.windows.all()).toEqual([editor]);
  expect(shell.app.isQuitting).toBe(false);

  // A second context with its own shell, in which the bar is the only window.
  const alone = openBar();
  alone.barPage.tell('hud-overlay-close');
  await vi.advanceTimersByTimeAsync(100);
  expect(alone.shell.app.isQuitting).toBe(true);
});
