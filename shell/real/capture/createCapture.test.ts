/*
 * Tests what `createCapture` does when a page closes, gives up or loses its source while a capture
 * is still being prepared. `openPage` sets it up on a fake shell with stubs for the filter and the
 * X connection, and the tests then interrupt a request that they have not awaited yet.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createFakeShell } from '../../fake';
import { layerChannels } from '../../page/layerChannels';
import { createCapture } from './createCapture';

/** A page that may capture the screen, and everything that its capture needs of the desktop. */
async function openPage() {
  const { app, channels, windows } = createFakeShell();
  const folder = app.getFolder('temp');
  const calls = join(folder, 'calls');
  // Found first in the `PATH`, it notes the subcommand of each call on a line of its own and
  // answers `speakers` to all.
  const pactl = `#!/bin/sh\necho "$1" >> ${calls}\necho speakers\n`;
  await writeFile(join(folder, 'pactl'), pactl, { mode: 0o755 });
  const x11 = { ask: async () => ({}) };
  const filter = { isActive: true, setView: vi.fn(async () => {}), close: async () => {} };
  createCapture(channels, {
    env: { PATH: `${folder}:${process.env.PATH}` },
    filter: filter as never,
    x11: x11 as never,
    listMonitors: () => [],
    mayCapture: () => true,
    getBrowserPid: () => 0,
  });
  const window = windows.create({ bounds: { x: 0, y: 0, width: 800, height: 600 } });
  return {
    window,
    filter,
    x11,
    request: (channel: string, ...args: unknown[]) => channels.request(window, channel, ...args),
    readCalls: () => readFile(calls, 'utf8'),
  };
}

test('a page that closes while its sound is being opened leaves none open', async () => {
  const { window, request, readCalls } = await openPage();
  const preparing = request(layerChannels.soundPrepare);
  window.destroy();
  await preparing;
  // Nobody awaits the closing of the sound that a closed window sets off, so this polls, also
  // while the file doesn't exist yet.
  await vi.waitFor(async () => expect(await readCalls()).toContain('unload-module'));
});

test('a picture is no longer offered when its page has given up before it was ready', async () => {
  const { request, filter } = await openPage();
  const preparing = request(layerChannels.streamPrepare, {
    sourceId: 'window:7:0',
    cursor: 'never',
  });
  // This clears the view while `streamPrepare` is under way. The preparation must notice that and
  // clear it again at its end, or the window could remain the last view set.
  await request(layerChannels.streamOpened);
  await preparing;
  expect(filter.setView).toHaveBeenLastCalledWith(null);
});

test('a window that closes while its picture is prepared is told as gone', async () => {
  const { request, filter, x11 } = await openPage();
  // The window is there at the first look and fails only from here on, so the second look in
  // `prepare` must replace this error with its own.
  filter.setView.mockImplementation(async () => {
    x11.ask = () => Promise.reject(new Error('Bad drawable'));
    throw new Error('Bad drawable');
  });
  const preparing = request(layerChannels.streamPrepare, {
    sourceId: 'window:7:0',
    cursor: 'never',
  });
  await expect(preparing).rejects.toThrow('no longer there');
});
