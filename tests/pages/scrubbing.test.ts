/*
 * Checks that a reader of single pictures finds the right one for each place of a dragged
 * playhead. The film's brightness grows with the picture number, so the number can be worked out
 * from the brightness that the page answers, for an MP4 and a Matroska file alike.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openPageModule, type PageModule } from '../tools/pageModule';

let folder: string;
let browser: PageModule<typeof import('./scrubbing.page')>;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillary-scrubbing-'));
  browser = await openPageModule('tests/pages/scrubbing.page.ts');
});
afterAll(async () => {
  await browser?.close();
  await rm(folder, { recursive: true, force: true });
});

test.each(['film.mp4', 'film.mkv'])(
  'a playhead that is dragged through %s finds each picture, ahead and back',
  async (name) => {
    const path = join(folder, name);
    // 10 s with a key picture every 4 s; each picture is brighter than the one before.
    execFileSync('ffmpeg', [
      ...[
        '-v',
        'error',
        '-f',
        'lavfi',
        '-i',
        "color=s=64x64:r=10:d=10,geq=lum='20+2*N':cb=128:cr=128",
      ],
      ...['-c:v', 'libx264', '-crf', '4', '-g', '40', '-pix_fmt', 'yuv420p', path],
    ]);
    // Pictures last 100 ms, and 50 ms more aims at their middle. The last two moments go back, to
    // the same group of pictures and to an earlier one.
    const moments = [1050, 3050, 9050, 8550, 2050];
    const seen = await browser.call.scrub(browser.mediaUrl(path), moments);
    // Undoes the conversion from video range, then the formula of the film. Picture 10 has luma 40
    // and is seen as (40 - 16) × 1.164 ≈ 28; 28 / 1.164 + 16 - 20 is about 20, half of it 10. A
    // null, no picture, stays null.
    const frames = seen.map((light) => light && Math.round((light / 1.164 + 16 - 20) / 2));
    expect(frames).toEqual([10, 30, 90, 85, 20]);
  },
);
