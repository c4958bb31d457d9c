import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeInPlace } from '../ground/replaceFile';
import type { ReadableFile } from './readableFile';

const shorterSide = 96;
const longestFileName = 255;

/** One name for each state of an image; a changed image gets a new thumbnail. */
function thumbnailFileName({ realPath, modifiedAtMs }: ReadableFile): string {
  const key = `${realPath}:${modifiedAtMs}`;
  const name = `${Buffer.from(key).toString('base64url')}.jpg`;
  return name.length <= longestFileName
    ? name
    : `${createHash('sha256').update(key).digest('base64url')}.jpg`;
}

async function renderThumbnail(path: string): Promise<Uint8Array> {
  // Loaded late: the program starts faster without it.
  const { default: sharp } = await import('sharp');
  // Its cache would keep 200 MB of pictures that are never asked for again.
  sharp.cache(false);
  const image = sharp(path).autoOrient();
  const metadata = await image.metadata().catch((error: unknown) => {
    throw new Error('Failed to load image', { cause: error });
  });
  const { width, height } = metadata.autoOrient;
  const scale = shorterSide / Math.min(width, height);
  return image
    .resize(Math.round(width * scale), Math.round(height * scale), { fit: 'fill' })
    .jpeg({ quality: 70 })
    .toBuffer();
}

/** Small pictures of wallpapers, made one after another and kept in a folder. */
export function createWallpaperThumbnails(folder: string) {
  let queue: Promise<unknown> = Promise.resolve();

  async function create(image: ReadableFile, cachePath: string): Promise<Uint8Array> {
    const thumbnail = await renderThumbnail(image.realPath);
    await writeInPlace(cachePath, thumbnail);
    return thumbnail;
  }

  return async (image: ReadableFile): Promise<Uint8Array> => {
    const cachePath = join(folder, thumbnailFileName(image));
    const cached = await readFile(cachePath).catch(() => null);
    if (cached) return cached;
    const thumbnail = queue.then(() => create(image, cachePath));
    queue = thumbnail.catch(() => undefined);
    return thumbnail;
  };
}
