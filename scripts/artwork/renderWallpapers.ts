/**
 * Paints the wallpapers into `public/wallpapers/`. Names after the command paint only those;
 * `--draft FOLDER` writes small ones there instead.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import sharp from 'sharp';
import { openShaderCanvas } from './shaderCanvas';

const { values, positionals } = parseArgs({
  options: { draft: { type: 'string' } },
  allowPositionals: true,
});
const isDraft = values.draft !== undefined;
const folder = values.draft ?? fileURLToPath(new URL('../../public/wallpapers/', import.meta.url));
const film = { name: 'wispysky', seconds: isDraft ? 2 : 12, frameRate: 30 };

async function paintPictures(names: string[]) {
  const canvas = isDraft
    ? await openShaderCanvas(1280, 720, 2)
    : await openShaderCanvas(2560, 1440, 6);
  try {
    for (const name of names) {
      const { width, height, pixels } = await canvas.draw(`${name}.frag`);
      const { size } = await sharp(pixels, { raw: { width, height, channels: 4 } })
        .removeAlpha()
        // The grain is what keeps dark gradients from breaking into steps, so it has to survive.
        .jpeg({
          quality: 90,
          overshootDeringing: true,
          quantisationTable: 3,
          chromaSubsampling: '4:4:4',
          // Browsers need eight times as long for one that becomes sharper while it loads.
          progressive: false,
        })
        .toFile(join(folder, `${name}.jpg`));
      console.log(`${name}: ${Math.round(size / 1024)} KB`);
    }
  } finally {
    await canvas.close();
  }
}

async function paintFilm() {
  const [width, height] = isDraft ? [960, 540] : [1920, 1080];
  // Clouds have no edges that would need more than one sample.
  const canvas = await openShaderCanvas(width, height, 1);
  const encoder = spawn(
    'ffmpeg',
    [
      ...['-y', '-v', 'error', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', `${width}x${height}`],
      ...['-r', `${film.frameRate}`, '-i', '-', '-c:v', 'libx264', '-preset', 'slow', '-crf', '18'],
      // Spends its bits where the eye finds steps first: in the smooth sky.
      ...['-x264-params', 'aq-mode=3'],
      ...['-vf', 'scale=out_color_matrix=bt709:out_range=tv,format=yuv420p'],
      ...['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'],
      ...['-g', '60', '-movflags', '+faststart', join(folder, `${film.name}.mp4`)],
    ],
    { stdio: ['pipe', 'inherit', 'inherit'] },
  );
  const encoded = once(encoder, 'close');
  try {
    const frames = film.seconds * film.frameRate;
    for (let frame = 0; frame < frames; frame++) {
      const { pixels } = await canvas.draw(`${film.name}.frag`, frame / frames);
      if (!encoder.stdin.write(pixels)) await once(encoder.stdin, 'drain');
    }
  } finally {
    encoder.stdin.end();
    await canvas.close();
  }
  const [code] = await encoded;
  if (code !== 0) throw new Error(`ffmpeg ended with ${code}`);
}

await mkdir(folder, { recursive: true });
const wanted = (await readdir(new URL('./wallpapers/', import.meta.url)))
  .filter((name) => name.endsWith('.frag'))
  .map((name) => name.slice(0, -'.frag'.length))
  .filter((name) => positionals.length === 0 || positionals.includes(name));

const pictures = wanted.filter((name) => name !== film.name);
if (pictures.length > 0) await paintPictures(pictures);
if (wanted.includes(film.name)) await paintFilm();
