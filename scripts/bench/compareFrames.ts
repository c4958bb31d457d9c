/**
 * Draws one edit with the preview and with both ways of exporting, and tells how far three frames
 * differ. The pictures are left beside each other in a folder: preview, export and, made eight times as
 * strong, their difference.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { type ComparedFrame, compareFrames, openFramesPage } from '../../tests/pages/compareFrames';
import { buildTestPages } from './buildTestPages';

const WIDTH = 1920;
const folder = await mkdtemp(join(tmpdir(), 'quillary-frames-'));

async function writePicture({ preview, exported, seconds, compositor }: ComparedFrame) {
  const difference = await sharp(preview)
    .removeAlpha()
    .composite([{ input: exported, blend: 'difference' }])
    .removeAlpha()
    .png()
    .toBuffer();
  const strengthened = await sharp(difference).linear(8, 0).png().toBuffer();
  const name = `${seconds} s, ${compositor}.png`;
  await sharp({
    create: { width: WIDTH, height: (3 * WIDTH * 9) / 16, channels: 3, background: 'black' },
  })
    .composite(
      [preview, exported, strengthened].map((input, row) => ({
        input,
        left: 0,
        top: (row * WIDTH * 9) / 16,
      })),
    )
    .png()
    .toFile(join(folder, name));
}

const percent = (part: number) => `${(100 * part).toFixed(2)} %`.padStart(8);

const removePages = buildTestPages();
const page = await openFramesPage();
for (const frame of await compareFrames(page, folder, WIDTH)) {
  await writePicture(frame);
  const { seconds, compositor, mean, largest } = frame;
  console.log(
    `${seconds.toFixed(1)} s  ${compositor.padEnd(6)} ${percent(mean)} on average, ${percent(largest)} at most`,
  );
}
await page.close();
await Promise.all(['recording.mp4', 'webcam.mp4'].map((name) => rm(join(folder, name))));
console.log(`\nThe pictures are in ${folder}`);
removePages();
// The servers that pages and media come from would keep the process alive.
process.exit();
