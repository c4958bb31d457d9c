import { execFileSync } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openForFile } from './tools/openForFile';
import { desktopWindows, eventually, Program } from './tools/program';

let program: Program;

openForFile(
  async () => {
    program = await Program.start();
  },
  () => program.stop(),
);

const inBar = <T>(code: string) => program.inPage<T>('hud-overlay', `(async () => {${code}})()`);

test('a page keeps settings without waiting, and they reach the disk', async () => {
  const readBack = await inBar(`
    const { setAppSetting, getAppSetting } = quillaryBridge;
    const stored = setAppSetting('style', { zoom: 1.5, name: 'Ünï' });
    return [stored, getAppSetting('style'), getAppSetting('nothing'), setAppSetting('', 1)];
  `);
  expect(readBack).toEqual([true, { zoom: 1.5, name: 'Ünï' }, null, false]);
  const find = ['-name', 'app-settings.json'];
  const path = await eventually('the settings file', () =>
    execFileSync('find', [program.home, ...find], { encoding: 'utf8' }).trim(),
  );
  expect(JSON.parse(await readFile(path, 'utf8'))).toMatchObject({ style: { zoom: 1.5 } });
});

test('a page writes a large file piece by piece, and plays a film from the disk in ranges', async () => {
  const film = join(program.home, '.config', 'film.mp4');
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    '-f',
    'lavfi',
    '-i',
    'testsrc=d=2',
    '-pix_fmt',
    'yuv420p',
    film,
  ]);
  const { written, tempPath, wide, range } = await inBar<Record<string, unknown>>(`
    const { openExportStream, writeExportStreamChunk, closeExportStream } = quillaryBridge;
    const { streamId, tempPath } = await openExportStream({ extension: 'mp4' });
    const piece = new Uint8Array(16 * 2 ** 20).fill(7);
    const replies = await Promise.all(
      [2, 0, 1].map((place) => writeExportStreamChunk(streamId, place * piece.length, piece)),
    );
    const { bytesWritten } = await closeExportStream(streamId);
    await quillaryBridge.setCurrentVideoPath(${JSON.stringify(film)});
    const { url } = await quillaryBridge.getLocalMediaUrl(${JSON.stringify(film)});
    const reply = await fetch(url, { headers: { range: 'bytes=4-7' } });
    const video = Object.assign(document.createElement('video'), { crossOrigin: 'anonymous', src: url });
    await new Promise((resolve, reject) => {
      video.onloadeddata = resolve;
      video.onerror = () => reject(new Error(video.error.message));
    });
    return {
      written: replies.every(({ success }) => success) && bytesWritten,
      tempPath,
      wide: video.videoWidth,
      range: await reply.text(),
    };
  `);
  expect({ written, wide, range }).toEqual({ written: 3 * 16 * 2 ** 20, wide: 320, range: 'ftyp' });
  const file = await readFile(tempPath as string);
  expect(file.every((byte) => byte === 7)).toBe(true);
  expect(
    await inBar(`return quillaryBridge.discardExportedTemp(${JSON.stringify(tempPath)})`),
  ).toEqual({
    success: true,
  });
});

test('a countdown counts in a window of its own and can be ended there', async () => {
  const findCountdown = () => desktopWindows().find(({ width }) => width === 200);
  const result = inBar('return quillaryBridge.startCountdown(20)');
  await eventually('the countdown', findCountdown);
  await eventually('the number', async () =>
    /^1\d$/.test((await program.inPage<string>('countdown', 'document.body.innerText')).trim()),
  );
  await program.inPage('countdown', 'quillaryBridge.cancelCountdown()').catch(() => undefined);
  expect(await result).toEqual({ success: false, cancelled: true });
  await eventually('the end of its window', () => !findCountdown());
});
