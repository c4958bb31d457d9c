/*
 * Tests the code that asks the Windows and macOS desktops about windows, monitors and cursors,
 * without starting the programs it relies on. A fake runner answers with prepared output or
 * throws, and keeps a list of its calls, so the tests can check both what is made of the output
 * and what was passed to the programs. Several tests build on state left by earlier calls within
 * them, so the order of their steps matters.
 */
import { chmod, mkdir, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import type { CaptureSource } from '../../../../bridge/records/recording';
import { createFakeShell } from '../../../../shell/fake';
import { nativeBinaryPath } from '../../../ffmpeg/nativePrograms';
import type { RunOptions } from '../../../ground/runProgram';
import { raiseCaptureWindow } from '../../raiseCaptureWindow';
import { getMacWindowBounds, listMacWindows } from './macWindows';
import { createSystemCursors } from './systemCursorAssets';
import { createWindowsCursor } from './windowsCursor';
import { getWindowsWindowBounds, listWindowsMonitors } from './windowsDesktop';

/** Answers like the programs of the other systems, and remembers what it was asked. */
function answering(answer: (program: string) => string) {
  const calls: { program: string; args: string[]; env?: Readonly<Record<string, string>> }[] = [];
  // Being async, it turns an answer that throws into a rejected promise, as a program that can't
  // be started would.
  const run = async (program: string, args: string[], { env }: RunOptions) => {
    calls.push({ program, args, ...(env && { env }) });
    return answer(program);
  };
  return { run, calls };
}

/**
 * Serves in two ways: as an answer inside answering, and directly as a runner that throws at once.
 */
const fails = () => {
  throw new Error('There is no such program');
};

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  // Vitest runs a function returned from beforeEach as cleanup after the test.
  return () => vi.restoreAllMocks();
});

test('the text of a script never contains what a window is called', async () => {
  const shell = createFakeShell({ platform: 'win32' });
  const { run, calls } = answering(() => '{"x":-8,"y":0,"width":800,"height":600}\r\n');
  // Pasted into a script, this name would close a quoted string and start a command of its own.
  const source: CaptureSource = { id: 'window:0:0', name: '"; Remove-Item * #' };
  expect(await getWindowsWindowBounds(shell, source, run)).toEqual({
    x: -8,
    y: 0,
    width: 800,
    height: 600,
  });
  expect(calls[0]!.args.join()).not.toContain('Remove-Item');
  // The title travels in an environment variable, where the script reads it as data.
  expect(calls[0]!.env).toEqual({ QUILLARY_WINDOW_ID: '', QUILLARY_WINDOW_TITLE: source.name });
  expect(await getWindowsWindowBounds(shell, source, answering(fails).run)).toBeNull();
});

test('Windows tells its monitors by its own numbers', async () => {
  // The fields are handle, x, y, width and height. The blank line must be skipped, and a monitor
  // to the left of the primary one has a negative x.
  const { run } = answering(() => '65537|0|0|1920|1080\r\n\r\n131075|-1280|56|1280|1024\r\n');
  expect(await listWindowsMonitors(run)).toEqual([
    { handle: 65537, x: 0, y: 0, width: 1920, height: 1080 },
    { handle: 131075, x: -1280, y: 56, width: 1280, height: 1024 },
  ]);
  // A failure gives an empty list, where the window bounds above give null.
  expect(await listWindowsMonitors(answering(fails).run)).toEqual([]);
});

test('macOS raises a window, and tells where it is', async () => {
  const shell = createFakeShell({ platform: 'darwin' });
  const { run, calls } = answering((program) => (program === 'osascript' ? '10,20,300,200\n' : ''));
  const notes: CaptureSource = { id: 'window:42:0', name: 'Notes — Monday' };
  expect(await raiseCaptureWindow(shell, notes, run)).toEqual({
    x: 10,
    y: 20,
    width: 300,
    height: 200,
  });
  // The source has no appName, so the app is taken from the part of the window's name before the
  // dash.
  expect(calls[0]).toEqual({ program: 'open', args: ['-a', 'Notes'] });
  // App name and window number follow the script as arguments of their own, apart from its text.
  expect(calls[1]!.args.slice(-2)).toEqual(['Notes', '42']);
  const tricky = { ...notes, appName: 'Notes" & (do shell script "x")' };
  expect(await raiseCaptureWindow(shell, tricky, run)).toBeNull();
  // Still the two calls from before: an app name with quotes is turned down before a program
  // starts.
  expect(calls).toHaveLength(2);
});

/** A desktop whose programs for macOS are there; what they print is up to the test. */
async function macDesktop(name: string) {
  const shell = createFakeShell({ platform: 'darwin' });
  await mkdir(nativeBinaryPath(shell, ''), { recursive: true });
  await writeFile(nativeBinaryPath(shell, name), '');
  // An empty file will do, as the fake runner doesn't start it, but it needs the execute bit to
  // pass as runnable.
  await chmod(nativeBinaryPath(shell, name), 0o755);
  return shell;
}

test('the windows of macOS stay as they were last when they can not be listed anew', async () => {
  const shell = await macDesktop('quillary-window-list');
  const notes = { id: 'window:7:0', name: 'Notes', x: 1, y: 2, width: 30, height: 40 };
  // Only the first entry is whole; the one with a bare id and the null must be dropped.
  const printed = answering(() => JSON.stringify([notes, { id: 8 }, null]));
  // This has to succeed first: the calls that fail below fall back on the list it read.
  expect(await listMacWindows(shell, 0, printed.run)).toEqual([notes]);
  expect(await listMacWindows(shell, 5000, fails)).toEqual([notes]);
  expect(await listMacWindows(shell, 0, answering(fails).run)).toEqual([notes]);
  // Output that can be parsed but isn't a list counts as no windows, unlike a failed run, which
  // keeps the last list.
  expect(await listMacWindows(shell, 0, answering(() => '{}').run)).toEqual([]);
  // The last part of the id differs from the listed 'window:7:0', so the window is found by its
  // number 7.
  expect(await getMacWindowBounds(shell, { id: 'window:7:1' }, printed.run)).toEqual({
    x: 1,
    y: 2,
    width: 30,
    height: 40,
  });
});

test('the cursors of macOS are read once, and only whole ones are kept', async () => {
  const shell = await macDesktop('quillary-system-cursors');
  const arrow = { dataUrl: 'data:,', hotspotX: 1, hotspotY: 1, width: 20, height: 20 };
  // The width of the second cursor is text and not a number, which rules out that whole cursor.
  const { run, calls } = answering(() => JSON.stringify({ arrow, text: { ...arrow, width: '2' } }));
  const load = createSystemCursors(shell, run);
  expect(await load()).toEqual({ arrow });
  expect(await load()).toEqual({ arrow });
  // The second load was answered from memory.
  expect(calls).toHaveLength(1);
  expect(await createSystemCursors(createFakeShell({ platform: 'win32' }), run)()).toEqual({});
});

test('Windows shows its cursor again only after this program has hidden it', async () => {
  // Only 'py' works here, so the names tried before it must fail without ending the search.
  const { run, calls } = answering((program) => (program === 'py' ? '' : fails()));
  const cursor = createWindowsCursor('win32', run);
  const { windows } = createFakeShell();
  const bar = windows.create({ bounds: { x: 0, y: 0, width: 9, height: 9 } });
  const hide = () => cursor.hideWindowsCursor(bar);
  expect(await cursor.showWindowsCursor()).toBe(false);
  // Of two calls at the same time one hides the cursor; the other finds that under way and answers
  // false.
  expect(await Promise.all([hide(), hide()])).toEqual([true, false]);
  expect(await cursor.showWindowsCursor()).toBe(true);
  const programs = ['python', 'python3', 'py'];
  // Three tries to hide and three to show. The first show and the second hide started nothing, and
  // the name that worked isn't remembered.
  expect(calls.map(({ program }) => program)).toEqual([...programs, ...programs]);
  expect(await createWindowsCursor('linux', run).hideWindowsCursor(bar)).toBe(false);

  // It would otherwise stay away when the launch bar is closed before it records.
  await hide();
  // Empties the array in place, since the runner keeps adding to this same one.
  calls.length = 0;
  bar.destroy();
  // Closing the bar has already brought the cursor back, so there is nothing left to show; the
  // three calls come from that.
  expect(await cursor.showWindowsCursor()).toBe(false);
  expect(calls).toHaveLength(3);
});
