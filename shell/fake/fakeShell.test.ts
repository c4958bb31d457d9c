/*
 * Checks the fake shell itself, since other tests rely on it to behave like a desktop: closing and
 * quitting, the order of page events, the copying of messages, and the folders on disk. Each test
 * creates its own shell, so no windows or events carry over.
 */
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { createFakeShell } from '.';

const bounds = { x: 0, y: 0, width: 300, height: 200 };

test('a refused close keeps the window, and a refused quit keeps all of them', async () => {
  const shell = createFakeShell();
  const [guarded, other] = [shell.windows.create({ bounds }), shell.windows.create({ bounds })];
  const stopGuarding = guarded.onCloseRequest((request) => request.preventDefault());

  guarded.close();
  // The other window has no listener and would agree, yet it must stay open as well.
  shell.app.quit();
  expect(shell.windows.all()).toEqual([guarded, other]);
  expect(shell.app.exitCode).toBeNull();

  stopGuarding();
  shell.app.quit();
  // The quit finishes asynchronously; the exit code is checked after its cleanup has settled.
  await shell.app.cleanup;
  expect(shell.windows.all()).toEqual([]);
  expect(shell.app.exitCode).toBe(0);
});

test('a page loads as the browser does: ready to show once, finished each time', async () => {
  const shell = createFakeShell();
  // The rest pattern copies own fields such as `id` but no prototype methods, so the subscription
  // below goes through `created[0]`.
  const { page, ...window } = shell.windows.create({ bounds });
  expect(window.id).toBe(1);
  const events: string[] = [];
  shell.windows.created[0]!.on('ready-to-show', () => events.push('ready'));
  page.on('finished-load', () => events.push(page.getUrl()));
  shell.windows.failureOf = (url) =>
    url.endsWith('missing') ? { code: -102, description: 'ERR_CONNECTION_REFUSED' } : null;

  await page.load('http://app/one');
  await page.load('http://app/two');
  await expect(page.load('http://app/missing')).rejects.toThrow('ERR_CONNECTION_REFUSED');
  // 'ready' comes first because the window announces it before the page reports its finished load.
  // The failed load adds nothing.
  expect(events).toEqual(['ready', 'http://app/one', 'http://app/two']);
});

test('what travels between page and main process is copied, undefined and bytes included', async () => {
  const shell = createFakeShell();
  const window = shell.windows.create({ bounds });
  const sent = { missing: undefined, nothing: null, bytes: new Uint8Array([1, 2]) };
  shell.channels.handle('echo', (_sender, value) => value);

  const reply = await shell.channels.request(window, 'echo', sent);
  // `toStrictEqual` tells a key holding undefined from an absent key, which `toEqual` would let
  // pass.
  expect(reply).toStrictEqual(sent);
  expect(reply).not.toBe(sent);
  await expect(shell.channels.request(window, 'nobody')).rejects.toThrow("'nobody'");
});

test('its folders exist', () => {
  expect(existsSync(createFakeShell().app.getFolder('userData'))).toBe(true);
});
