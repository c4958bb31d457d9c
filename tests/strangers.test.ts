import { execFile, execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { type AddressInfo, createServer as createSocketServer } from 'node:net';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { listOpenPorts, sendOddRequests } from './tools/oddRequests';
import { openForFile } from './tools/openForFile';
import { Program } from './tools/program';
import { runAsStranger } from './tools/runAsStranger';

let program: Program;
/** With the key of the program's own pages, and as a stranger can guess it. */
let film: { own: string; guessed: string };
let privateFile: { own: string; guessed: string };

const withoutKey = (url: string) => url.replace(/&key=.*/, '');

openForFile(
  async () => {
    program = await Program.start();
    const path = join(program.home, 'film.mp4');
    const source = ['-f', 'lavfi', '-i', 'testsrc=d=1', '-pix_fmt', 'yuv420p'];
    execFileSync('ffmpeg', ['-v', 'error', ...source, path]);
    const key = join(program.home, '.ssh', 'id_rsa');
    await mkdir(dirname(key));
    await writeFile(key, '-----BEGIN OPENSSH PRIVATE KEY-----');
    const project = join(program.home, 'gift.quillary');
    const editor = { audioRegions: [{ audioPath: key }] };
    await writeFile(project, JSON.stringify({ version: 2, videoPath: path, editor }));

    const own = await program.inPage<string>(
      'hud-overlay',
      `(async () => {
      await quillaryBridge.openProjectFileAtPath(${JSON.stringify(project)});
      return (await quillaryBridge.getLocalMediaUrl(${JSON.stringify(path)})).url;
    })()`,
    );
    film = { own, guessed: withoutKey(own) };
    const ownKey = own.replace(encodeURIComponent(path), encodeURIComponent(key));
    privateFile = { own: ownKey, guessed: withoutKey(ownKey) };
  },
  () => program.stop(),
);

test('another user of the machine gets nothing from an open project', async () => {
  const ask = `Promise.all(process.argv.slice(1).map(async (url) => (await fetch(url)).status))
    .then((statuses) => console.log(JSON.stringify(statuses)))`;
  const urls = [film.guessed, privateFile.guessed, privateFile.own];
  expect(JSON.parse(await runAsStranger(ask, urls))).toEqual([403, 403, 403]);
});

test('a page in another browser can neither read nor play what the editor plays', async () => {
  const site = createServer((_, response) => {
    response.setHeader('Content-Type', 'text/html').end('<title>A page</title>');
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void site.close());
  await once(site, 'listening');
  const browser = await chromium.launch({
    executablePath: execFileSync('which', ['chromium'], { encoding: 'utf8' }).trim(),
  });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.goto(`http://127.0.0.1:${(site.address() as AddressInfo).port}`);
  const outcome = await page.evaluate(async ({ own, guessed }) => {
    const read = (url: string) =>
      fetch(url).then(
        () => 'read',
        () => 'refused',
      );
    const play = (src: string) =>
      new Promise((resolve) => {
        const video = Object.assign(document.createElement('video'), { src });
        video.onloadeddata = () => resolve('played');
        video.onerror = () => resolve('refused');
      });
    return Promise.all([read(guessed), read(own), play(guessed)]);
  }, film);
  expect(outcome).toEqual(['refused', 'refused', 'refused']);
});

test('nothing that a project names is asked of another program on this computer', async () => {
  const asked: (string | undefined)[] = [];
  const other = createServer(({ url }, response) => {
    asked.push(url);
    response.end();
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void other.close());
  await once(other, 'listening');
  const picture = `http://127.0.0.1:${(other.address() as AddressInfo).port}/sea.png`;
  const load = `new Promise((resolve) => {
    const image = new Image();
    image.onerror = resolve;
    image.src = '${picture}';
  })`;
  await program.inPage('hud-overlay', load);
  expect(asked).toEqual([]);
});

test.runIf(process.getuid?.() === 0)(
  'connections of other users are dropped, also when they send nothing',
  async () => {
    const connectAndWait = `setTimeout(process.exit, 5000);
    Promise.all(process.argv.slice(1).map((port) => new Promise((resolve) => {
      require('net').connect(port, '127.0.0.1').on('error', () => {}).on('close', resolve);
    })))
      .then(() => { console.log('dropped'); process.exit(); })`;
    const ports = listOpenPorts(program.pid).map(String);
    expect(await runAsStranger(connectAndWait, ports)).toBe('dropped\n');
  },
);

test('the program goes on, whatever is sent to its servers', async () => {
  const ports = listOpenPorts(program.pid);
  // Those of the pages, their files and the media, and the display that recordings look at.
  expect(ports).toHaveLength(4);
  await Promise.all(ports.map(sendOddRequests));
  expect(program.exitCode).toBeNull();
  const read = '(async () => (await fetch(location.href)).status)()';
  expect(await program.inPage('hud-overlay', read)).toBe(200);
  expect(
    await program.inPage('hud-overlay', `(async () => (await fetch('${film.own}')).status)()`),
  ).toBe(200);
});

/** What X11 programs need to show themselves where the browser's captures look. */
function readDisplayOfBrowser(): Record<string, string> {
  const browser = program.processes().find((line) => line.includes('--remote-debugging-pipe'))!;
  const variables = readFileSync(`/proc/${Number.parseInt(browser, 10)}/environ`, 'utf8').split(
    '\0',
  );
  return Object.fromEntries(
    variables.filter((text) => /^(DISPLAY|XAUTHORITY)=/.test(text)).map((text) => text.split('=')),
  );
}

test('the key of the screen goes to no socket but that of the screen', async () => {
  const display = readDisplayOfBrowser();
  const look = (env: Record<string, string>) =>
    promisify(execFile)('xprop', ['-root', '-len', '1'], { env: { ...process.env, ...env } }).then(
      () => 'seen',
      () => 'refused',
    );
  expect(await look(display)).toBe('seen');
  expect(await look({ ...display, XAUTHORITY: '/dev/null' })).toBe('refused');
  // The same program finds the real screen's key in the browser's file.
  expect(await look({ XAUTHORITY: display.XAUTHORITY! })).toBe('seen');

  const heard: Buffer[] = [];
  const stranger = createSocketServer((client) => {
    client.on('error', () => {});
    client.on('data', (data) => {
      heard.push(data);
      client.destroy();
    });
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void stranger.close());
  await once(stranger, 'listening');
  const number = (stranger.address() as AddressInfo).port - 6000;
  expect(await look({ ...display, DISPLAY: `127.0.0.1:${number}` })).toBe('refused');
  // A greeting without a key has nothing behind its head.
  expect(heard.map(({ length }) => length)).toEqual([12]);
});
