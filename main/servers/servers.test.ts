import { execFileSync } from 'node:child_process';
import { mkdir, readdir, readlink, symlink, truncate, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pageOrigin } from '../../shell';
import { createMediaCopies } from '../ffmpeg/mediaCopies';
import { createTestContext } from '../testContext';
import { createMediaServer } from './mediaServer';
import { createRendererServer, rendererCacheControl } from './rendererServer';

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
});

/** A media server and a 1000-byte recording that pages may play. */
async function startMedia() {
  const { directories, approvedMedia, lateFilms } = createTestContext();
  const path = join(directories.temp, 'film.mp4');
  const bytes = Uint8Array.from({ length: 1000 }, (_, index) => index % 251);
  bytes.set(Buffer.from('ftyp'), 4);
  await writeFile(path, bytes);
  await approvedMedia.approveMediaPathWithRealpath(path);
  const server = createMediaServer({
    approvedMedia,
    lateFilms,
    pageOrigins: [pageOrigin],
    resolveFfmpegPath: () => 'ffmpeg',
    mediaCopies: createMediaCopies(directories, () => 'ffmpeg'),
  });
  expect(server.mediaUrlForPath(path)).toBeNull();
  const [url, sameUrl] = await Promise.all([server.startMediaServer(), server.startMediaServer()]);
  expect(sameUrl).toBe(url);
  const urlOf = (file: string) => server.mediaUrlForPath(file)!;
  const get = (file: string, init?: RequestInit) => fetch(urlOf(file), init);
  return { server, url, urlOf, path, bytes, get, approvedMedia, folder: directories.temp };
}

test.each([
  ['bytes=0-', 0, 999],
  ['bytes=-200', 800, 999],
  ['bytes=-2000', 0, 999],
  ['bytes=0-5000', 0, 999],
  ['bytes=10-19', 10, 19],
])('a player gets the range %s of a recording', async (range, start, end) => {
  const { path, bytes, get } = await startMedia();
  const reply = await get(path, { headers: { range } });
  expect(reply.status).toBe(206);
  expect(reply.headers.get('content-range')).toBe(`bytes ${start}-${end}/1000`);
  expect(reply.headers.get('content-type')).toBe('video/mp4');
  expect(new Uint8Array(await reply.arrayBuffer())).toEqual(bytes.slice(start, end + 1));
});

test.each(['bytes=500-100', 'bytes=1000-', 'bytes=-0', 'bytes=0-1,5-9', 'bytes=-', 'seconds=0-1'])(
  'the range %s is refused',
  async (range) => {
    const { path, get } = await startMedia();
    const reply = await get(path, { headers: { range } });
    expect([reply.status, reply.headers.get('content-range')]).toEqual([416, 'bytes */1000']);
  },
);

test('whole files, empty files and questions about them are answered', async () => {
  const { path, bytes, get, approvedMedia, folder } = await startMedia();
  expect(new Uint8Array(await (await get(path)).arrayBuffer())).toEqual(bytes);
  const head = await get(path, { method: 'HEAD' });
  expect([head.status, head.headers.get('content-length')]).toEqual([200, '1000']);
  const options = await get(path, { method: 'OPTIONS' });
  expect([options.status, options.headers.get('access-control-allow-headers')]).toEqual([
    204,
    'Range',
  ]);

  const empty = join(folder, 'empty.webm');
  await writeFile(empty, '');
  await approvedMedia.approveMediaPathWithRealpath(empty);
  expect(await (await get(empty)).text()).toBe('');
  expect((await get(empty, { headers: { range: 'bytes=0-' } })).status).toBe(416);
});

test('only approved files leave the disk, whatever leads to them', async () => {
  const { url, path, get, approvedMedia, folder } = await startMedia();
  const secret = join(folder, 'secret.mp4');
  const link = join(folder, 'link.mp4');
  await writeFile(secret, 'OggS secret');
  await symlink(secret, link);
  approvedMedia.approveMediaPath(link);
  approvedMedia.approveMediaPath(folder);
  const statuses = await Promise.all(
    [secret, link, join(folder, 'missing.mp4'), folder].map(
      async (file) => (await get(file)).status,
    ),
  );
  expect(statuses).toEqual([403, 403, 403, 404]);
  expect((await get(secret, { method: 'OPTIONS' })).status).toBe(403);
  expect((await fetch(`${url}/video`)).status).toBe(400);
  expect((await fetch(`${url}/other?path=${path}`)).status).toBe(404);
});

// FFmpeg leaves the processor to everything else here, and waits long on a busy machine.
test('a page learns how loud a recording is, without reading it', {
  timeout: 120_000,
}, async () => {
  const { server, urlOf, approvedMedia, folder } = await startMedia();
  const path = join(folder, 'sound.wav');
  const sound = 'aevalsrc=0.5*gte(t\\,1)|0.25:s=48000:d=2';
  const title = ['-metadata', 'title=Big data'];
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', sound, ...title, path]);
  await approvedMedia.approveMediaPathWithRealpath(path);
  const ask = (file: string, samples: string) =>
    fetch(`${urlOf(file).replace('/video', '/loudness')}&samples=${samples}`);
  const levels = new Float32Array(await (await ask(path, '24000')).arrayBuffer());
  expect([...levels].map((level) => Math.round(100 * level))).toEqual([25, 25, 50, 50]);
  const later = new Float32Array(await (await ask(path, '24000&from=0.75')).arrayBuffer());
  expect([...later].map((level) => Math.round(100 * level))).toEqual([50, 50, 50]);
  const withMeans = new Float32Array(await (await ask(path, '48000&means=1')).arrayBuffer());
  expect([...withMeans].map((level) => Math.round(100 * level))).toEqual([25, 18, 50, 40]);

  server.setFilmMotion('dragged');
  const waiting = ask(path, '24000').then((answer) => answer.arrayBuffer());
  const early = await Promise.race([waiting, sleep(500)]);
  server.setFilmMotion('still');
  expect([early, (await waiting).byteLength]).toEqual([undefined, 16]);

  vi.spyOn(console, 'error').mockReturnValue();
  expect((await ask(path, '0')).status).toBe(400);
  const silent = join(folder, 'silent.mp4');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=d=0.1', silent]);
  await approvedMedia.approveMediaPathWithRealpath(silent);
  expect((await ask(silent, '24000')).status).toBe(500);
});

test('a page can have a film without the key pictures from which no browser starts', async () => {
  const { urlOf, approvedMedia, folder } = await startMedia();
  const picture = [
    '-f',
    'lavfi',
    '-i',
    'testsrc=s=64x64:r=10:d=4',
    '-f',
    'lavfi',
    '-i',
    'sine=d=4',
  ];
  const keys = ['-g', '10', '-bf', '1', '-force_key_frames', '2.5', '-forced-idr', '1'];
  const listKeys = (film: Buffer) => {
    const at = film.indexOf('stss') + 8;
    const count = film.readUInt32BE(at);
    return Array.from({ length: count }, (_, index) => film.readUInt32BE(at + 4 + 4 * index));
  };
  for (const flags of ['+faststart', '-faststart']) {
    const path = join(folder, `${flags}.mp4`);
    const options = [...keys, '-x264-params', 'open-gop=1:b-adapt=0', '-movflags', flags];
    execFileSync('ffmpeg', ['-v', 'error', ...picture, ...options, path]);
    await approvedMedia.approveMediaPathWithRealpath(path);
    const read = async (query: string, range = 'bytes=0-') =>
      Buffer.from(await (await fetch(urlOf(path) + query, { headers: { range } })).arrayBuffer());

    const whole = await read('');
    expect(listKeys(whole)).toEqual([1, 10, 20, 26, 35]);
    const corrected = await read('&keys=real');
    expect([corrected.length, listKeys(corrected)]).toEqual([whole.length, [1, 26]]);
    const place = corrected.indexOf('stss') + 10;
    const part = await read('&keys=real', `bytes=${place}-${place + 7}`);
    expect(part).toEqual(corrected.subarray(place, place + 8));
  }
});

test('nobody but our own pages gets a film, and nobody a private file', async () => {
  const { urlOf, path, get, approvedMedia, folder } = await startMedia();
  const withoutKey = urlOf(path).replace(/&key=.*/, '');
  const origin = (text: string) => ({ headers: { origin: text } });
  const page = await get(path, origin(pageOrigin));
  expect([page.status, page.headers.get('access-control-allow-origin')]).toEqual([200, pageOrigin]);
  expect((await fetch(withoutKey, origin(pageOrigin))).status).toBe(403);
  expect((await fetch(`${withoutKey}&key=guessed`)).status).toBe(403);
  expect((await get(path, origin('http://evil.example'))).status).toBe(403);

  const privateFile = join(folder, 'id_rsa');
  await writeFile(privateFile, '-----BEGIN OPENSSH PRIVATE KEY-----');
  await approvedMedia.approveMediaPathWithRealpath(privateFile);
  expect((await get(privateFile)).status).toBe(403);
});

test.runIf(process.platform === 'linux').each([{}, { 'sec-fetch-dest': 'video' }])(
  'a player that drops an answer half-way leaves no file open (%o)',
  async (headers) => {
    const { urlOf, get, approvedMedia, folder } = await startMedia();
    const path = join(folder, 'long.mp4');
    await writeFile(path, Buffer.alloc(32 * 2 ** 20, 'OggS'));
    await approvedMedia.approveMediaPathWithRealpath(path);
    const openCount = async () => {
      const descriptors = await readdir('/proc/self/fd');
      const targets = await Promise.all(
        descriptors.map((name) => readlink(`/proc/self/fd/${name}`).catch(() => '')),
      );
      return targets.filter((target) => target === path).length;
    };
    const askedAtMs = performance.now();
    await new Promise<void>((resolve, reject) => {
      const call = request(urlOf(path), { headers }, (reply) => {
        let received = 0;
        reply.on('data', async ({ length }: Buffer) => {
          const isLater = received >= 2 ** 20;
          received += length;
          if (isLater || received < 2 ** 20) return;
          // The first pictures don't wait, not even for a moment at each piece.
          expect(performance.now() - askedAtMs).toBeLessThan(2000);
          expect(await openCount()).toBe(1);
          reply.destroy();
          resolve();
        });
      });
      call.on('error', reject).end();
    });
    await vi.waitFor(async () => expect(await openCount()).toBe(0));
    expect((await get(path, { method: 'HEAD' })).status).toBe(200);
  },
);

test('pages are served from their folder and from nowhere else', async () => {
  const { directories } = createTestContext();
  const folder = join(directories.application, 'dist');
  await mkdir(join(folder, 'assets'), { recursive: true });
  await writeFile(join(folder, 'index.html'), '<title>Quillary</title>');
  await writeFile(join(folder, 'assets', 'app-1a2b3c4d.js'), 'start()');
  await writeFile(join(directories.application, 'package.json'), '{}');
  const server = createRendererServer(folder);
  expect(server.getRendererServerUrl()).toBeNull();
  const url = await server.startRendererServer();
  expect(server.getRendererServerUrl()).toBe(url);

  const page = await fetch(`${url}/?windowType=editor`);
  expect(await page.text()).toBe('<title>Quillary</title>');
  expect(page.headers.get('cache-control')).toBe('no-cache');
  const script = await fetch(`${url}/assets/app-1a2b3c4d.js`);
  expect(script.headers.get('content-type')).toBe('text/javascript; charset=utf-8');
  expect(script.headers.get('cache-control')).toBe('public, max-age=31536000, immutable');
  // The browser can't find its place in a moving wallpaper that always comes whole.
  const part = await fetch(`${url}/`, { headers: { range: 'bytes=7-14' } });
  expect([part.status, await part.text()]).toEqual([206, 'Quillary']);
  const status = async (path: string) => (await fetch(url + path)).status;
  expect(await status('/..%2fpackage.json')).toBe(403);
  expect(await status('/..%5cpackage.json')).toBe(403);
  expect(await status('/missing.js')).toBe(404);
  expect(await status('/assets')).toBe(500);
  expect(await status('/%')).toBe(500);
});

test('a large file that nobody reads on isn’t taken into memory', async () => {
  const { directories } = createTestContext();
  const film = join(directories.application, 'film.mp4');
  await writeFile(film, '');
  await truncate(film, 64 * 2 ** 20);
  const url = await createRendererServer(directories.application).startRendererServer();
  const before = process.memoryUsage().arrayBuffers;
  const leave = new AbortController();
  const ask = () => fetch(`${url}/film.mp4`, { signal: leave.signal });
  const replies = await Promise.all([ask(), ask(), ask()]);
  const taken = process.memoryUsage().arrayBuffers - before;
  leave.abort();
  expect([replies.map(({ status }) => status), taken < 32 * 2 ** 20]).toEqual([
    [200, 200, 200],
    true,
  ]);
});

test.each([
  ['index.html', false],
  ['assets/app-1a2b3c4.js', false],
  ['cursors/closedhand-1__50-46.svg', false],
  ['wallpapers/ipad-17-light.jpg', false],
  ['assets/demuxer.worker-ClOCleKO.js', false],
  ['assets/HudWindow-C-snG-7N.js', true],
  ['assets/dist-CnnGCkJ-.js', true],
])('%s is kept from one start to the next: %s', (path, isKept) => {
  expect(rendererCacheControl(path)).toContain(isKept ? 'immutable' : 'no-cache');
});
