/*
 * Exercises the source handlers as a page would, by sending requests to a context built on a fake
 * shell. The helper `open` registers the handlers, sets what the platform will list and returns a
 * page to ask from. Handlers look at the shell when a request arrives, so a test may change the
 * capture's sources, error or `asksUser` after opening. Timers are faked for each test, which lets
 * the border and the picker run out without waiting.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Display, ScreenSource } from '../../shell';
import type { FakeShellOptions } from '../../shell/fake';
import { nativeBinaryPath } from '../ffmpeg/nativePrograms';
import { createTestContext } from '../testContext';
import { registerSourceIpc } from './registerSourceIpc';

// Only these three are faked. The macOS test writes a file and runs a program, and that work must
// go on by itself.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

/**
 * The work area is 40 pixels shorter than the display, so a test can tell which of the two was
 * used.
 */
const display = (id: number, x: number): Display => ({
  id,
  bounds: { x, y: 0, width: 1920, height: 1080 },
  workArea: { x, y: 0, width: 1920, height: 1040 },
  scaleFactor: 1,
});
/**
 * Without a display id a source can be matched only by its place. Picture and icon carry the id,
 * which shows whose they are.
 */
const source = (id: string, name: string, displayId = ''): ScreenSource => ({
  id,
  name,
  displayId,
  thumbnail: `thumbnail of ${id}`,
  appIcon: `icon of ${id}`,
});
/**
 * The primary display comes first in the list but stands on the right, so numbering by list order
 * or by primary first would be noticed.
 */
const primaryOnTheRight = [display(7, 0), display(3, -1920)];
const bounds = { x: 0, y: 0, width: 800, height: 600 };

function open(options: FakeShellOptions = {}, sources: ScreenSource[] = []) {
  const context = createTestContext({ displays: primaryOnTheRight, ...options });
  registerSourceIpc(context);
  context.shell.capture.sources = sources;
  return { ...context, caller: context.page() };
}

// The sources arrive in the opposite order to the displays' places. Matching by place would give
// Screen 1 the name DP-1.
test('displays are numbered from the left and matched by their ids', async () => {
  const { caller } = open({}, [
    source('screen:7:0', 'DP-1', '7'),
    source('screen:3:0', 'DP-2', '3'),
  ]);
  const sources = await caller.request('get-sources', { types: ['screen'] });
  expect(sources.map(({ id, name, originalName }) => [id, name, originalName])).toEqual([
    ['screen:3:0', 'Screen 1', 'DP-2'],
    ['screen:7:0', 'Screen 2 (Primary)', 'DP-1'],
  ]);
});

test.each([
  ['as many nameless screens as displays', 2, ['screen:a', 'screen:b']],
  ['fewer screens than displays', 1, ['screen:fallback:3', 'screen:fallback:7']],
])('with %s every display is still listed', async (_, count, expected) => {
  // Two sources for two displays are matched by place, so the left display 3 gets "screen:a". One
  // source for two displays is matched to neither.
  const nameless = [source('screen:a', 'A'), source('screen:b', 'B')].slice(0, count);
  const { caller } = open({}, nameless);
  const sources = await caller.request('get-sources', { types: ['screen'] });
  expect(sources.map(({ id }) => id)).toEqual(expected);
});

test('a desktop that asks which one leaves only the kind to choose', async () => {
  const { caller, shell } = open();
  shell.capture.asksUser = true;
  const ids = async (query: object) =>
    (await caller.request('get-sources', query)).map(({ id }) => id);
  expect(await ids({})).toEqual(['screen:linux-portal', 'window:linux-portal']);
  expect(await ids({ types: ['window'] })).toEqual(['window:linux-portal']);
});

test('a refused enumeration lists the displays without pictures', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { caller, shell } = open();
  // The error is set after opening and is met by the request that follows. No query is given, so
  // windows are asked for as well and come back empty.
  shell.capture.error = new Error('no permission');
  const sources = await caller.request('get-sources');
  expect(sources.map(({ id, thumbnail }) => [id, thumbnail])).toEqual([
    ['screen:fallback:3', null],
    ['screen:fallback:7', null],
  ]);
});

test('our own windows are left out, nameless ones of others are not', async () => {
  // The first differs from our window's title only in case and spacing, and the last is the
  // product's bare name. The third merely contains that name, and the second has none, which must
  // not count as ours.
  const windows = [
    source('window:1:0', ' QUILLARY  editor '),
    source('window:2:0', ''),
    source('window:3:0', 'About Quillary – Browser'),
    source('window:4:0', 'quillary'),
  ];
  const listed = async (env = {}) => {
    const { caller, shell } = open({ env }, windows);
    // The title is picked up when the request is made, so creating the window after the
    // registration is early enough.
    shell.windows.create({ bounds, title: 'Quillary Editor' });
    const sources = await caller.request('get-sources', { types: ['window'] });
    return sources.map(({ id }) => id);
  };
  expect(await listed()).toEqual(['window:2:0', 'window:3:0']);
  // In development, names containing the product's are let through, which brings back the first
  // and the last.
  expect(await listed({ DEV_SERVER_URL: 'http://localhost:5173/' })).toHaveLength(4);
});

// A title with a dash could be mistaken for a window and its application. Both fields must keep it
// whole.
test('a window is offered under its whole title', async () => {
  const { caller } = open({}, [source('window:1:0', 'Ideas — Browser')]);
  const [window] = await caller.request('get-sources', { types: ['window'] });
  expect(window).toMatchObject({ name: 'Ideas — Browser', windowTitle: 'Ideas — Browser' });
});

test('macOS tells to which application a window belongs', async () => {
  const { caller, shell } = open({ platform: 'darwin' }, [source('window:7:0', 'Mail', '3')]);
  const program = nativeBinaryPath(shell, 'quillary-window-list');
  await mkdir(dirname(program), { recursive: true });
  // The first entry's `windowTitle` wins over its longer name. The second is ours by its
  // application alone, since the title "Editor" wouldn't give it away. The third has nothing but
  // an id and must still be offered.
  const windows = [
    { id: 'window:7:0', name: 'Mail — Inbox', windowTitle: 'Inbox', appName: 'Mail' },
    { id: 'window:8:0', name: 'Editor', appName: 'quillary ' },
    { id: 'window:9:0', name: null, windowTitle: null, appName: null, appIcon: null },
  ];
  // A shell script that prints the list takes the program's place, and the mode makes it
  // executable. The JSON stands in single quotes, so an apostrophe in a title would break the
  // script.
  await writeFile(program, `#!/bin/sh\necho '${JSON.stringify(windows)}'\n`, { mode: 0o755 });
  // Display 3 comes from the platform's source with the same id, because the program's entry names
  // none.
  expect(await caller.request('get-sources', { types: ['window'] })).toEqual([
    {
      id: 'window:7:0',
      name: 'Inbox',
      originalName: 'Inbox',
      display_id: '3',
      thumbnail: null,
      appIcon: null,
      appName: 'Mail',
      windowTitle: 'Inbox',
      sourceType: 'window',
    },
    expect.objectContaining({ id: 'window:9:0', name: '' }),
  ]);
});

test('the same question is answered from memory for a moment', async () => {
  const { caller, shell } = open({}, [source('window:1:0', 'One')]);
  const query = { types: ['window' as const], thumbnailSize: { width: 160, height: 90 } };
  const names = async (asked = query) =>
    (await caller.request('get-sources', asked)).map(({ name }) => name);
  expect(await names()).toEqual(['One']);
  // From here on a fresh listing would say "Two", so the name shows whether the cache answered.
  shell.capture.sources = [source('window:2:0', 'Two')];
  vi.advanceTimersByTime(1199);
  expect(await names()).toEqual(['One']);
  // Another thumbnail size is another question and gets a fresh list. That list replaces the
  // remembered one, so the first question then has to be asked anew and also yields "Two".
  expect(await names({ ...query, thumbnailSize: { width: 1, height: 1 } })).toEqual(['Two']);
  expect(await names()).toEqual(['Two']);
});

test('a choice reaches every window and ends the picker after its reply', async () => {
  const { caller, page, windows, activeMedia } = open();
  await caller.request('open-source-selector');
  // The second request finds the picker open and focuses it.
  await caller.request('open-source-selector');
  const picker = windows.getSourceSelectorWindow()!;
  const chosen = { id: 'screen:3:0', name: 'Screen 1' };
  const pickerPage = page(picker as never);

  expect(await pickerPage.request('select-source', chosen)).toEqual(chosen);
  // The picker's own page made the request, so its window must outlast the reply. It already no
  // longer counts as the picker, and is destroyed within the following second.
  expect(picker.isDestroyed()).toBe(false);
  expect(windows.getSourceSelectorWindow()).toBeNull();
  expect(caller.received('selected-source-changed')).toEqual([[chosen]]);
  expect(activeMedia.selectedSource).toEqual(chosen);
  await vi.advanceTimersByTimeAsync(1000);
  expect(picker.isDestroyed()).toBe(true);
});

test('the highlight surrounds the display for a moment, and takes no clicks', async () => {
  const { caller, shell } = open();
  const chosen = { id: 'screen:3:0', name: 'Screen 1', display_id: '3' };
  expect(await caller.request('show-source-highlight', chosen)).toEqual({ success: true });
  const highlight = shell.windows.created.at(-1)!;
  // Display 3 is surrounded without a margin at its full height of 1080, not the 1040 of its work
  // area.
  expect(highlight.getBounds()).toEqual({ x: -1920, y: 0, width: 1920, height: 1080 });
  expect([highlight.isVisible(), highlight.isClickThrough]).toEqual([true, true]);
  expect(highlight.isContentProtected).toBe(true);
  // This is as long as the border stays up, counted from when it is shown.
  await vi.advanceTimersByTimeAsync(1700);
  expect(highlight.isDestroyed()).toBe(true);
});

test('a window that has gone is not highlighted', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { caller, shell } = open();
  const gone = { id: 'window:0:0', name: '' };
  expect(await caller.request('show-source-highlight', gone)).toEqual({ success: false });
  // What `open` made is counted too, so a border's window would raise the number to two.
  expect(shell.windows.created).toHaveLength(1);
});
