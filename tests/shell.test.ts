import { execFileSync } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { pageOrigin, type Shell, type ShellWindow, type WindowOptions } from '../shell';
import { createShell } from '../shell/real/createShell';
import { desktopWindows, eventually } from './tools/program';

let folder: string;
let server: Server;
let shell: Shell;
let hasEnded: Promise<void>;
let lastRun = 0;

const bounds = { x: 300, y: 200, width: 500, height: 300 };

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-shell-'));
  const pageScriptPath = join(folder, 'page.js');
  await build({
    entryPoints: [fileURLToPath(new URL('tools/shellPage.ts', import.meta.url))],
    bundle: true,
    format: 'iife',
    outfile: pageScriptPath,
  });
  server = createServer(({ url }, response) => {
    if (url === '/moved') response.writeHead(302, { Location: '/other' }).end();
    else {
      response
        .setHeader('Content-Type', 'text/html')
        .end(`<!doctype html><title>Page ${url}</title><link rel="icon" href="data:,"><p>Text`);
    }
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  let exitProcess = () => {};
  hasEnded = new Promise((resolve) => {
    exitProcess = resolve;
  });
  shell = await createShell({
    name: 'Test',
    version: '1.0.0',
    isPackaged: false,
    applicationFolder: folder,
    env: process.env,
    pageScriptPath,
    exitProcess,
  });
  shell.app.setFolder('userData', join(folder, 'user data'));
  shell.app.setPageServer(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  await shell.app.whenReady();
});

afterAll(async () => {
  shell.app.quit();
  await hasEnded;
  server.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
});

async function openWindow(path: string, options: Partial<WindowOptions> = {}) {
  const window = shell.windows.create({ bounds, ...options });
  onTestFinished(() => window.destroy());
  await window.page.load(pageOrigin + path);
  return window;
}

/** Runs code in a window's page and answers what it returns. */
function inPage(window: ShellWindow, code: string): Promise<unknown> {
  lastRun += 1;
  const run = lastRun;
  return new Promise((resolve, reject) => {
    const stop = shell.channels.on('ran', (_, id, result, error) => {
      if (id !== run) return;
      stop();
      if (error) reject(new Error(String(error)));
      else resolve(result);
    });
    shell.channels.send(window, 'run', run, code);
  });
}

test('a window stays hidden until it is shown, and hides again without a pause in its page', async () => {
  const window = await openWindow('/first', { frame: false, alwaysOnTop: 'floating' });
  expect([window.isVisible(), desktopWindows()]).toEqual([false, []]);
  const countFrames = `
    let frames = 0;
    const end = performance.now() + 300;
    while (performance.now() < end) { await new Promise(requestAnimationFrame); frames += 1; }
    return frames`;
  expect(await inPage(window, countFrames)).toBeGreaterThan(8);

  window.show();
  const shown = await eventually('the window', () => desktopWindows()[0]);
  expect(shown).toMatchObject({ ...bounds, title: 'Page /first', hasFrame: false, isOnTop: true });
  await eventually('the keyboard', () => window.isFocused());

  window.setBounds({ x: 50, y: 60, width: 400, height: 250 });
  await eventually('the new place', () => desktopWindows()[0]?.x === 50);
  window.hide();
  await eventually('the end of the window', () => desktopWindows().length === 0);
  expect(await inPage(window, countFrames)).toBeGreaterThan(8);

  const other = await openWindow('/other');
  other.show();
  await eventually('the keyboard for the other', () => other.isFocused());
  window.showInactive();
  const again = await eventually('the window again', () =>
    desktopWindows().find(({ title }) => title === 'Page /first'),
  );
  expect(again).toMatchObject({ x: 50, y: 60, width: 400, height: 250, isFocused: false });
});

test('the bounds of a window with a frame include it', async () => {
  const window = await openWindow('/', { minSize: { width: 300, height: 200 } });
  window.show();
  const shown = await eventually('the window', () => desktopWindows()[0]);
  expect(shown.hasFrame).toBe(true);
  expect(shown.height).toBeLessThan(bounds.height);
  // Its frame is known a little after it has appeared.
  await eventually('its place', () => window.getBounds().y === bounds.y);
  expect(window.getBounds()).toEqual(bounds);
});

test('a file dialog stays above its window, and takes the keys only from who waits for it', async () => {
  const find = (name: string) => desktopWindows().find(({ title }) => title === name);
  const [film, mail] = [await openWindow('/film'), await openWindow('/mail')];
  const ask = async (title: string, isUnexpected: boolean) => {
    const answer = shell.dialogs.saveFile({ title, parent: film, isUnexpected });
    const { id } = await eventually(title, () => find(title));
    await sleep(1000);
    const hasKeys = find(title)?.isFocused;
    const parent = execFileSync('xprop', ['-id', id, 'WM_TRANSIENT_FOR'], { encoding: 'utf8' });
    execFileSync('wmctrl', ['-i', '-c', id]);
    expect(await answer).toBeNull();
    return { hasKeys, parent: Number(parent.match(/0x\w+/)?.[0]) };
  };
  film.show();
  const { id } = await eventually('the window', () => find('Page /film'));
  await eventually('the keyboard', () => film.isFocused());
  expect(await ask('Asked for', false)).toEqual({ hasKeys: true, parent: Number(id) });
  mail.show();
  await eventually('the keyboard for the other', () => mail.isFocused());
  expect(await ask('Unexpected', true)).toEqual({ hasKeys: false, parent: Number(id) });
  expect(mail.isFocused()).toBe(true);
});

test('a dialog that can’t tell to which window it belongs opens in the middle of it', async () => {
  const programs = await mkdtemp(join(folder, 'programs-'));
  const { PATH } = process.env;
  const withoutParent = `#!/bin/sh
    for argument; do
      shift
      case $argument in --attach=*) ;; *) set -- "$@" "$argument" ;; esac
    done
    PATH='${PATH}' exec zenity "$@"`;
  await writeFile(join(programs, 'zenity'), withoutParent, { mode: 0o755 });
  process.env.PATH = `${programs}:${PATH}`;
  onTestFinished(() => void Object.assign(process.env, { PATH }));
  const parent = await openWindow('/');
  parent.show();
  await eventually('the window', () => desktopWindows()[0]);
  const question = { kind: 'info' as const, title: 'Lost', message: 'Where?', buttons: ['Here'] };
  const answer = shell.dialogs.showMessageBox({ ...question, parent });
  const find = () => desktopWindows().find(({ title }) => title === question.title);
  const dialog = await eventually('the dialog in the middle', () => {
    const { x, y, width, height } = find()!;
    const [right, down] = [x + width / 2 - bounds.x, y + height / 2 - bounds.y];
    const isInMiddle = Math.abs(right - 250) < 40 && Math.abs(down - 150) < 40;
    return isInMiddle ? find() : null;
  });
  execFileSync('wmctrl', ['-i', '-c', dialog.id]);
  expect(await answer).toBe(0);
});

test('a transparent window is cut to the parts that its page names', async () => {
  const window = await openWindow('/', { frame: false, transparent: true });
  await inPage(
    window,
    `document.body.innerHTML = '<i data-window-shape style="position: fixed; left: 20px; top: 30px; width: 200px; height: 80px">'`,
  );
  window.show();
  const { id } = await eventually('the window', () => desktopWindows()[0]);
  await eventually('the shape', () =>
    execFileSync('xwininfo', ['-shape', '-id', id], { encoding: 'utf8' }).includes(
      'Window shape extents:  200x80+20+30',
    ),
  );
});

test('requests, events and synchronous calls carry their values as they are', async () => {
  const window = await openWindow('/');
  const { channels } = shell;
  const endings = [
    channels.handle('echo', (sender, ...args) => {
      channels.send(sender, 'news', 'before the reply');
      return { sender: sender.id, args };
    }),
    channels.handle('fail', () => {
      throw new TypeError('No such thing');
    }),
    // Bytes can be asked with, but only text and numbers come back.
    channels.handleSync('echo-sync', (_, ...args) =>
      args.map((arg) => (arg instanceof Uint8Array ? [...arg] : arg)),
    ),
  ];
  const result = await inPage(
    window,
    `const order = [];
    connection.subscribe('news', (text) => order.push(text));
    const { args, sender } = await connection.request('echo', undefined, null, new Uint8Array([1, 2]));
    order.push('reply');
    const failures = await Promise.all(['fail', 'nobody'].map((channel) =>
      connection.request(channel).catch(({ name, message }) => name + ': ' + message)));
    const sync = connection.requestSync('echo-sync', 'é', undefined, new Uint8Array([200, 0]));
    return { args, sender, order, failures, sync }`,
  );
  for (const end of endings) end();
  expect(result).toStrictEqual({
    args: [undefined, null, new Uint8Array([1, 2])],
    sender: window.id,
    order: ['before the reply', 'reply'],
    failures: ['TypeError: No such thing', "Error: No handler registered for 'nobody'"],
    sync: ['é', undefined, [200, 0]],
  });
});

test('a large byte array arrives whole and in its turn, both ways', async () => {
  const window = await openWindow('/');
  const lengths: number[] = [];
  const end = shell.channels.handle('store', (_, bytes) => {
    const received = bytes as Uint8Array;
    lengths.push(received.length);
    return received[received.length - 1] === 7 ? received : null;
  });
  const answer = await inPage(
    window,
    `const large = new Uint8Array(50_000_000).fill(7);
    const [back] = await Promise.all([large, new Uint8Array(1)].map((bytes) =>
      connection.request('store', bytes)));
    return [back.length, back[49_999_999]]`,
  );
  end();
  expect(answer).toEqual([50_000_000, 7]);
  expect(lengths).toEqual([50_000_000, 1]);
});

test('closing a window can be refused', async () => {
  const window = await openWindow('/');
  window.show();
  const { id } = await eventually('the window', () => desktopWindows()[0]);
  let isGuarded = true;
  let requests = 0;
  window.onCloseRequest((asked) => {
    requests += 1;
    if (isGuarded) asked.preventDefault();
  });
  const pressCloseButton = () => execFileSync('wmctrl', ['-i', '-c', id]);
  pressCloseButton();
  await eventually('the request', () => requests === 1);
  expect(await inPage(window, 'return document.title')).toBe('Page /');
  isGuarded = false;
  pressCloseButton();
  await eventually('the end of the window', () => window.isDestroyed());
  await eventually('its end on the desktop', () => desktopWindows().length === 0);
});

test('a page goes nowhere and opens nothing without leave', async () => {
  const window = await openWindow('/home');
  const asked: string[] = [];
  window.page.setNavigationRules({
    allowNavigation(url, { isRedirect }) {
      asked.push(url);
      return !isRedirect && url.endsWith('/moved');
    },
    onWindowRefused: (url) => asked.push(`window ${url}`),
  });
  const attempts = [
    `location.href = 'http://example.com/'`,
    `location.href = 'mailto:someone@example.com'`,
    `window.open('/popup')`,
    `document.body.innerHTML = '<a href="/tab" target="_blank">'; document.links[0].click()`,
    `location.href = '/moved'`,
  ];
  for (const attempt of attempts) {
    await inPage(window, attempt);
    // A page that sets out again gives up where it was going.
    await sleep(100);
  }
  await eventually('the redirect', () => asked.includes(`${pageOrigin}/other`));
  expect(asked).toEqual([
    'http://example.com/',
    `window ${pageOrigin}/popup`,
    `window ${pageOrigin}/tab`,
    `${pageOrigin}/moved`,
    `${pageOrigin}/other`,
  ]);
  expect(await inPage(window, 'return location.pathname')).toBe('/home');
  const dropFile = `const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([], 'film.mp4'));
    const drop = new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer });
    return document.body.dispatchEvent(drop)`;
  expect(await inPage(window, dropFile)).toBe(false);
});

test('a load that fails says so, and the window can load something else', async () => {
  const window = shell.windows.create({ bounds });
  onTestFinished(() => window.destroy());
  const failures: number[] = [];
  window.page.on('failed-load', ({ code }) => failures.push(code));
  await expect(window.page.load('http://127.0.0.1:9/')).rejects.toThrow('ERR_');
  expect(failures).toHaveLength(1);
  await window.page.load(`${pageOrigin}/second`);
  expect(window.page.getUrl()).toBe(`${pageOrigin}/second`);
  expect(await inPage(window, 'return history.length')).toBeLessThan(4);
});

test('the browser keeps its shortcuts to itself, and the page still gets the keys', async () => {
  const window = await openWindow('/');
  window.show();
  await eventually('the keyboard', () => window.isFocused());
  await inPage(
    window,
    `addEventListener('keydown', (event) => received.push([event.key, event.defaultPrevented]))`,
  );
  // The browser drops those that come as soon as a window has appeared.
  await eventually('the first key', () => {
    execFileSync('xdotool', ['key', 'Shift_L']);
    return inPage(window, 'return received.length > 0');
  });
  execFileSync('xdotool', ['key', '--delay', '30', 'ctrl+s', 'ctrl+n', 'ctrl+t', 'F1', 'x']);
  const keys = await eventually('the keys', async () => {
    const received = (await inPage(window, 'return received')) as [string, boolean][];
    return received.at(-1)?.[0] === 'x' ? received : null;
  });
  expect(keys.filter(([key]) => !['Control', 'Shift'].includes(key))).toEqual(
    ['s', 'n', 't', 'F1', 'x'].map((key) => [key, false]),
  );
  expect(desktopWindows()).toHaveLength(1);
});

test('a page whose process dies is reported, and comes back with a reload', async () => {
  const window = await openWindow('/');
  const crashed = new Promise((resolve) => window.page.on('crashed', resolve));
  await expect(window.page.load('chrome://crash')).rejects.toThrow();
  expect(await crashed).toEqual({ reason: 'crashed' });
  // The second time it is alive, and would object to being left.
  for (let times = 0; times < 2; times += 1) {
    const loaded = new Promise<void>((resolve) => window.page.on('finished-load', resolve));
    window.page.reload();
    await loaded;
    // What is sent before the new document has its line still goes to the old one.
    const noAnswer = () => sleep(500).then(() => 'no answer');
    await expect
      .poll(() => Promise.race([inPage(window, 'return window.mark'), noAnswer()]), {
        timeout: 20_000,
      })
      .toBeUndefined();
    await inPage(window, 'window.mark = true');
  }
  expect(await inPage(window, 'return document.title')).toBe('Page /');
});

test('a document from elsewhere is printed as it is: it runs nothing and leads nowhere', async () => {
  const loaded: string[] = [];
  const stranger = createServer(({ url }, response) => {
    loaded.push(url!);
    response.end();
  });
  await new Promise<void>((resolve) => stranger.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void stranger.close());
  const elsewhere = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}`;
  const window = shell.windows.create({ bounds, bridge: false, scripts: false });
  onTestFinished(() => window.destroy());
  window.page.setNavigationRules({ allowNavigation: () => false, onWindowRefused: () => {} });
  await window.page.loadInline(`<!doctype html><title>Guide</title>
    <meta http-equiv="refresh" content="0;url=${pageOrigin}/other">
    <script>document.title = 'Changed'</script><p>Text
    <iframe src="${elsewhere}/frame"></iframe><object data="${elsewhere}/object"></object>
    <embed src="${elsewhere}/embed"><img src="${elsewhere}/picture">`);
  const address = window.page.getUrl();
  const file = Buffer.from(await window.page.printToPdf()).toString('latin1');
  expect(file).toMatch(/^%PDF/);
  expect(file).toContain('/Title (Guide)');
  expect(window.page.getUrl()).toBe(address);
  expect(loaded).toEqual(['/picture']);
});

test('the graphics cards and the model of the machine are told by the names that are read', async () => {
  const card = expect.objectContaining({
    vendorId: expect.any(Number),
    deviceString: expect.any(String),
  });
  expect(await shell.app.getGpuInfo()).toMatchObject({
    gpuDevice: expect.arrayContaining([card]),
    machineModelName: expect.any(String),
  });
});
