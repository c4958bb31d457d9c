/*
 * Sends a page's requests through a fake shell to the preference handlers, then checks the answers
 * and the JSON files they leave behind. Every test calls `start` for a context of its own; some
 * also build another settings object, to read the file afresh or to point it at an awkward folder.
 * Settings are written after a delay, so tests flush or quit before reading that file. The
 * countdown tests run on fake timers and move the clock themselves.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FakeShellOptions } from '../../shell/fake';
import { createTestContext } from '../testContext';
import { createAppSettings } from './appSettings';
import { registerPreferenceIpc } from './registerPreferenceIpc';

const bounds = { x: 0, y: 0, width: 200, height: 200 };

function start(options: FakeShellOptions = {}) {
  const context = createTestContext(options);
  const page = context.page();
  registerPreferenceIpc(context, {
    createCountdownWindow() {
      const window = context.shell.windows.create({ bounds });
      // A test may close the window or fail its load, and a rejection here must not count as an
      // unhandled one.
      window.page.load('http://app/?windowType=countdown').catch(() => undefined);
      return window;
    },
  });
  const file = (name: string) => join(context.directories.userData, name);
  return {
    context,
    page,
    file,
    readJson: async (name: string) => JSON.parse(await readFile(file(name), 'utf8')),
    // Looked up at each call, as the window exists only once a countdown has started; the last one
    // created is the countdown's.
    countdownWindow: () => context.shell.windows.created.at(-1)!,
  };
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
// Without this, the fake clock of a countdown test would also hold up the tests after it.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('app settings can be read back at once and are in the file after a quit', async () => {
  const { context, page, readJson } = start();
  for (const width of [1, 2, 3]) page.requestSync('app-settings:set', 'width', width);
  // With a plain object as the store, this key would set the prototype, and `polluted` would then
  // be found as a setting. In a Map it is a key like others.
  page.requestSync('app-settings:set', '__proto__', { polluted: true });
  page.requestSync('app-settings:set', 'gone', 1);
  // `JSON.stringify(undefined)` gives no text, which removes the key; that is why `gone` is
  // missing from the file below.
  page.requestSync('app-settings:set', 'gone', undefined);
  expect(page.requestSync('app-settings:get', 'width')).toEqual({ success: true, value: 3 });
  expect(page.requestSync('app-settings:get', 'polluted').value).toBeNull();
  expect(page.requestSync('app-settings:get', 'constructor').value).toBeNull();
  expect(page.requestSync('app-settings:set', '', 1)).toEqual({ success: false });

  // Quitting runs the flush that the settings have registered, so the file is written without
  // waiting for the delay to pass.
  context.shell.app.quit();
  await context.shell.app.cleanup;
  const stored = await readJson('app-settings.json');
  expect(Object.keys(stored)).toEqual(['width', '__proto__']);
  // A new object has nothing in memory, so this value must come from the file.
  expect(
    createAppSettings(context.directories, context.shell.app).readAppSetting('__proto__'),
  ).toEqual({ polluted: true });
});

// The first text is valid JSON but no object, the second breaks off before its closing brace; both
// must end the same way.
test.each(['[1, 2]', '{"width": 1'])(
  'a broken settings file (%s) gives the defaults and is kept',
  async (text) => {
    const { context, page, file, readJson } = start();
    const names = ['app-settings.json', 'recordings-settings.json'];
    for (const name of names) await writeFile(file(name), text);
    expect(page.requestSync('app-settings:get', 'width')).toEqual({ success: true, value: null });
    expect(await page.request('get-recording-preferences')).toMatchObject({ webcamEnabled: false });

    page.requestSync('app-settings:set', 'width', 2);
    await context.appSettings.flush();
    await page.request('set-recording-preferences', { webcamEnabled: true });
    expect(await readJson(names[0]!)).toEqual({ width: 2 });
    expect(await readJson(names[1]!)).toEqual({ webcamEnabled: true });
    for (const name of names) expect(await readFile(`${file(name)}.broken`, 'utf8')).toBe(text);
  },
);

test('pictures that earlier versions kept within the settings become files', async () => {
  const { context, page, file, readJson } = start();
  // In latin1, `\x89` is a single byte, as the check for PNG expects; UTF-8 would make two of it.
  const bytes = Buffer.from('\x89PNG and more', 'latin1');
  const embedded = `data:image/png;base64,${bytes.toString('base64')}`;
  // Its bytes begin like none of the known kinds of picture, so it can't be kept as a file and has
  // to stay as text.
  const broken = 'data:image/png;base64,AAAA';
  await writeFile(
    file('app-settings.json'),
    JSON.stringify({ look: { wallpaper: embedded, own: [embedded, broken, '#123456'] } }),
  );
  const { value } = page.requestSync('app-settings:get', 'look') as {
    value: { wallpaper: string; own: string[] };
  };
  // The picture occurs twice but has one path, since the file is named after a hash of its bytes.
  expect(value.own).toEqual([value.wallpaper, broken, '#123456']);
  expect(await readFile(value.wallpaper)).toEqual(bytes);

  // Writing takes pictures out just as reading does, and equal bytes lead to the file that is
  // there already.
  page.requestSync('app-settings:set', 'look', embedded);
  await context.appSettings.flush();
  expect(await readJson('app-settings.json')).toEqual({ look: value.wallpaper });
});

test('a setting that could not be written is reported and written later', async () => {
  const { context, page, readJson } = start();
  const { userData } = context.directories;
  // The settings folder is given as `app.log`, which is made a file on the next line, so nothing
  // can be written within it.
  const blocked = createAppSettings({ userData: join(userData, 'app.log') }, context.shell.app);
  await writeFile(join(userData, 'app.log'), '');
  // The first call can't know of the trouble yet: the write happens later, and its error is kept
  // for the calls that follow.
  blocked.writeAppSetting('width', 1);
  await blocked.flush();
  expect(() => blocked.writeAppSetting('width', 2)).toThrow();
  // The value is set before the error is thrown, so it can be read although the call failed.
  expect(blocked.readAppSetting('width')).toBe(2);

  page.requestSync('app-settings:set', 'width', 1);
  // JSON can't hold a bigint, so `JSON.stringify` throws before the settings are touched and `big`
  // never reaches the file.
  expect(page.requestSync('app-settings:set', 'big', 1n)).toEqual({ success: false });
  await context.appSettings.flush();
  expect(await readJson('app-settings.json')).toEqual({ width: 1 });
});

test('a disk that doesn’t tell how large it is isn’t taken for a full one', () => {
  // `/proc` reports no blocks at all, hence none free; only the check for a total of 0 keeps it
  // from looking full.
  const settings = createAppSettings({ userData: '/proc' }, start().context.shell.app);
  expect(() => settings.writeAppSetting('width', 1)).not.toThrow();
});

test('recording preferences and the recordings folder share a file without losing a change', async () => {
  const { context, page, readJson } = start();
  const folder = join(context.directories.temp, 'films');
  // None waits for another, so a writer that merged into an outdated copy of the file would drop a
  // key here. The last request also tries to set `recordingsDir`, which only the folder's own
  // setter may change.
  await Promise.all([
    page.request('set-recording-preferences', { microphoneEnabled: true }),
    context.recordingsFolder.saveRecordingsDirectorySetting(folder),
    page.request('set-recording-preferences', {
      webcamDeviceId: 'cam',
      recordingsDir: '/',
    } as object),
  ]);
  expect(await readJson('recordings-settings.json')).toEqual({
    microphoneEnabled: true,
    recordingsDir: folder,
    home: dirname(dirname(context.directories.userData)),
    webcamDeviceId: 'cam',
  });
  // Preferences that were never stored are filled in, and the keys about the folder are left out.
  expect(await page.request('get-recording-preferences')).toEqual({
    success: true,
    microphoneEnabled: true,
    systemAudioEnabled: false,
    webcamEnabled: false,
    webcamDeviceId: 'cam',
  });
});

test('shortcuts and the countdown delay come back as they were saved', async () => {
  const { page, file } = start();
  expect(await page.request('get-shortcuts')).toBeNull();
  expect(await page.request('get-countdown-delay')).toEqual({ success: true, delay: 3 });
  // Both shortcut requests are under way at once, and the later one must win.
  await Promise.all([
    page.request('save-shortcuts', { split: 'S' }),
    page.request('save-shortcuts', { split: 'B' }),
    page.request('set-countdown-delay', 0),
  ]);
  expect(await page.request('get-shortcuts')).toEqual({ split: 'B' });
  // A delay of 0 is a choice of its own and must not fall back to 3.
  expect(await page.request('get-countdown-delay')).toEqual({ success: true, delay: 0 });
  // Valid JSON again, but no object, so the default returns.
  await writeFile(file('countdown-settings.json'), 'null');
  expect(await page.request('get-countdown-delay')).toEqual({ success: true, delay: 3 });
});

test.each([
  [undefined, 'processed', null],
  [' RAW ', 'raw', 'RAW'],
  ['studio', 'processed', 'studio'],
])('the microphone profile %j is taken as %s', async (value, profile, requested) => {
  const { page } = start({ env: { QUILLARY_BROWSER_MIC_PROFILE: value } });
  expect(await page.request('get-recording-audio-lab-config')).toEqual({
    browserMicrophoneProfile: profile,
    requestedBrowserMicrophoneProfile: requested,
  });
});

test('a countdown shows every second but none at zero, then closes its window', async () => {
  vi.useFakeTimers();
  const { context, page, countdownWindow } = start();
  // Not awaited, because the answer comes only when the countdown ends.
  const result = page.request('start-countdown', 3);
  expect(await page.request('start-countdown', 5)).toEqual({
    success: false,
    error: 'Countdown already in progress',
  });
  // One millisecond short of the end: 3 is sent once the page has loaded, 2 after 1000 ms and 1
  // after 2000 ms. The tick at 3000 ms reaches 0 and ends the countdown instead of sending a
  // number.
  await vi.advanceTimersByTimeAsync(2999);
  expect(context.page(countdownWindow()).received('countdown-tick')).toEqual([[3], [2], [1]]);
  // This page isn't the countdown's own, so its question leaves the count as it is.
  expect(await page.request('get-active-countdown')).toEqual({ success: true, seconds: 1 });
  await vi.advanceTimersByTimeAsync(1);
  expect(await result).toEqual({ success: true });
  expect(countdownWindow().isDestroyed()).toBe(true);
  expect(await page.request('get-active-countdown')).toEqual({ success: true, seconds: null });
});

test('a countdown starts over when its page is ready to show it', async () => {
  vi.useFakeTimers();
  const { context, page, countdownWindow } = start();
  const result = page.request('start-countdown', 3);
  await vi.advanceTimersByTimeAsync(1500);
  const shown = context.page(countdownWindow());
  // The count had fallen to 2 after 1000 ms; the first question of the countdown's own page sets
  // it back to 3 and starts a fresh second.
  expect(await shown.request('get-active-countdown')).toEqual({ success: true, seconds: 3 });
  await vi.advanceTimersByTimeAsync(1500);
  // Only the first question starts the count over. 1500 ms later one tick has passed, and the next
  // 1500 ms bring the other two.
  expect(await shown.request('get-active-countdown')).toEqual({ success: true, seconds: 2 });
  await vi.advanceTimersByTimeAsync(1500);
  expect(await result).toEqual({ success: true });
});

test('a countdown cancelled while its window loads leaves nothing behind', async () => {
  vi.useFakeTimers();
  const { context, page, countdownWindow } = start();
  context.shell.windows.holdLoads = true;
  const result = page.request('start-countdown', 3);
  await page.request('cancel-countdown');
  expect(await result).toEqual({ success: false, cancelled: true });
  expect(countdownWindow().isDestroyed()).toBe(true);
  // Closing the window also ends the wait for its page. This lets that wait settle, so that a
  // count begun by mistake would show up as a timer.
  await vi.advanceTimersByTimeAsync(0);
  expect(vi.getTimerCount()).toBe(0);
});

test('a countdown ends with the window that has asked for it', async () => {
  vi.useFakeTimers();
  const { context, page, countdownWindow } = start();
  void page.request('start-countdown', 3);
  await vi.advanceTimersByTimeAsync(0);
  // The first window created belongs to the page that asked, the last one to the countdown.
  context.shell.windows.created[0]!.destroy();
  expect(countdownWindow().isDestroyed()).toBe(true);
});

// Either event ends the wait for the page, so the count runs its two seconds with nothing to show
// it.
test.each([
  ['is closed', (window) => window.close()],
  ['fails', (window) => window.page.failLoad({ code: -102, description: 'refused' })],
] satisfies [string, (window: ReturnType<ReturnType<typeof start>['countdownWindow']>) => void][])(
  'a countdown whose window %s while loading still ends, and the next one starts',
  async (_, spoil) => {
    vi.useFakeTimers();
    const { context, page, countdownWindow } = start();
    context.shell.windows.holdLoads = true;
    const result = page.request('start-countdown', 2);
    await vi.advanceTimersByTimeAsync(0);
    spoil(countdownWindow());
    await vi.advanceTimersByTimeAsync(2000);
    expect(await result).toEqual({ success: true });

    // If the spoilt countdown still counted as running, this request would be refused as already
    // in progress.
    context.shell.windows.holdLoads = false;
    const next = page.request('start-countdown', 1);
    await vi.advanceTimersByTimeAsync(1000);
    expect(await next).toEqual({ success: true });
  },
);
