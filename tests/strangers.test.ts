import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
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
