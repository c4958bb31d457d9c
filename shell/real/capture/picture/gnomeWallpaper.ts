import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import type { FitEnum } from 'sharp';
import type { Size } from '../../../index';
import type { X11Connection } from '../../x11/connection';
import type { RenderExtension } from '../../x11/drawing';
import { readScreens } from '../../x11/screens';
import { createCanvas } from './canvas';

/** GNOME's ways to fit a picture into a screen; the others are rare. */
const fits: Record<string, keyof FitEnum> = {
  zoom: 'cover',
  scaled: 'contain',
  stretched: 'fill',
};

/** The X server's number for images whose pixels follow each other, each with all of its colours. */
const wholePixels = 2;

const runProgram = promisify(execFile);

async function readSetting(schema: string, key: string): Promise<string> {
  const { stdout } = await runProgram('gsettings', ['get', `org.gnome.desktop.${schema}`, key]);
  return stdout.trim().replace(/^'|'$/g, '');
}

async function isGnome(x11: X11Connection): Promise<boolean> {
  const [check = 0] = await x11.getNumbers(x11.root, '_NET_SUPPORTING_WM_CHECK');
  return (await x11.getProperty(check, '_NET_WM_NAME')).toString() === 'GNOME Shell';
}

const numberIn = (text: string, tag: string) =>
  Number(text.match(new RegExp(`<${tag}>([\\d.]+)`))?.[1] ?? 0);

/** A wallpaper can change with the time of day, and have a file for each shape of a screen. */
export function pickWallpaper(description: string, { width, height }: Size, now: Date): string {
  const slides = [...description.matchAll(/<(static|transition)\b.*?<\/\1>/gs)].map(
    ([text]) => text,
  );
  const lengths = slides.map((slide) => numberIn(slide, 'duration'));
  const [year, month, day, hour, minute] = ['year', 'month', 'day', 'hour', 'minute'].map((tag) =>
    numberIn(description, tag),
  );
  const start = new Date(year!, month! - 1, day, hour, minute).getTime();
  const total = lengths.reduce((sum, length) => sum + length, 0);
  let left = ((now.getTime() - start) / 1000) % total;
  const current = lengths.findIndex((length) => {
    left -= length;
    return left < 0;
  });
  const slide = slides[current] ?? slides[0] ?? '';
  const files = [...slide.matchAll(/<size width="(\d+)" height="(\d+)">([^<]+)</g)].map(
    ([, fileWidth, fileHeight, path]) => ({
      path: path!.trim(),
      distance: Math.abs(Number(fileWidth) / Number(fileHeight) - width / height),
    }),
  );
  files.sort((one, other) => one.distance - other.distance);
  return files[0]?.path ?? slide.match(/<(?:file|from)>([^<]+)</)?.[1]?.trim() ?? '';
}

/** GNOME's own wallpapers are JPEG XL, often 8192 pixels wide, which only FFmpeg can read here. */
async function convertPicture(path: string): Promise<Buffer> {
  const input = ['-v', 'error', '-i', path, '-frames:v', '1', '-vf', 'scale=min(3840\\,iw):-2'];
  const output = ['-pix_fmt', 'rgb24', '-c:v', 'png', '-compression_level', '1'];
  const { stdout } = await runProgram('ffmpeg', [...input, ...output, '-f', 'image2pipe', '-'], {
    encoding: 'buffer',
    maxBuffer: 2 ** 27,
  });
  return stdout;
}

/**
 * GNOME draws its desktop in a way that no other program can read. Its settings name the picture,
 * which is drawn here once more, as large as all screens. Null where that can't be done.
 */
export async function drawGnomeWallpaper(
  x11: X11Connection,
  render: RenderExtension,
): Promise<number | null> {
  if (!(await isGnome(x11))) return null;
  const [scheme, option, color, light, dark] = await Promise.all([
    readSetting('interface', 'color-scheme'),
    readSetting('background', 'picture-options'),
    readSetting('background', 'primary-color'),
    readSetting('background', 'picture-uri'),
    readSetting('background', 'picture-uri-dark').catch(() => ''),
  ]);
  const path = fileURLToPath((scheme === 'prefer-dark' && dark) || light);
  const fit = fits[option];
  if (!fit) return null;
  const description = path.endsWith('.xml') ? await readFile(path, 'utf8') : null;
  const { default: sharp } = await import('sharp');

  const canvas = createCanvas(x11, render, x11.rootSize);
  const pen = x11.newId();
  x11.tell('CreateGC', pen, canvas.drawable, {});
  for (const { place } of (await readScreens(x11)).monitors()) {
    const { x, y, width, height } = place;
    const file = description === null ? path : pickWallpaper(description, place, new Date());
    const pixels = await sharp(file.endsWith('.jxl') ? await convertPicture(file) : file)
      .resize({ width, height, fit, background: color })
      .flatten({ background: color })
      .toColourspace('srgb')
      .ensureAlpha()
      .raw()
      .toBuffer();
    // The server wants blue first.
    for (let at = 0; at < pixels.length; at += 4) {
      const red = pixels[at]!;
      pixels[at] = pixels[at + 2]!;
      pixels[at + 2] = red;
    }
    // One request holds a quarter of a megabyte at most.
    const rows = Math.floor(250_000 / (4 * width));
    for (let top = 0; top < height; top += rows) {
      const part = pixels.subarray(top * width * 4, (top + rows) * width * 4);
      const partHeight = Math.min(rows, height - top);
      const places = [width, partHeight, x, y + top, 0, canvas.depth];
      x11.tell('PutImage', wholePixels, canvas.drawable, pen, ...places, part);
    }
  }
  x11.tell('FreeGC', pen);
  return canvas.picture;
}
