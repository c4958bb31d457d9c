/*
 * Encodes a short film in four layouts and asks `breaksOff` about each twice, first whole and then
 * cut to 60 percent.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { breaksOff } from './breaksOff';

test.each([
  ['mp4', ['-movflags', '+faststart']],
  ['mp4', ['-movflags', 'frag_keyframe+empty_moov']],
  ['webm', ['-f', 'matroska']],
  ['avi', []],
])('a recording as %s with %s tells whether its end is missing', async (format, options) => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-broken-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, `film.${format}`);
  // Two seconds at 25 pictures each make 50, fewer than the 100 of `-g`, so no further key picture
  // is forced. The fragmented MP4 can then keep its pictures in one `mdat`, where `breaksOff`
  // stops walking.
  const picture = ['-f', 'lavfi', '-i', 'testsrc=d=2', '-c:v', 'libx264', '-g', '100'];
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...options, path]);
  let file = await readFile(path);
  vi.stubGlobal('fetch', async (_: string, { headers }: { headers: { Range: string } }) => {
    const [start = 0, end = 0] = headers.Range.match(/\d+/g)!.map(Number);
    const range = { 'Content-Range': `bytes */${file.length}` };
    return new Response(file.subarray(start, end + 1), { headers: range });
  });

  expect(await breaksOff('film')).toBe(false);
  file = file.subarray(0, 0.6 * file.length);
  // An AVI file starts with neither a Matroska header nor `ftyp`, so the answer stays false even
  // when it is cut.
  expect(await breaksOff('film')).toBe(format !== 'avi');
});
