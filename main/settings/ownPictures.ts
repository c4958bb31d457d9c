import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Directories } from '../ground/directories';
import { writeInPlaceSync } from '../ground/replaceFile';

type PictureHome = Pick<Directories, 'userData'>;

const kinds: [extension: string, isKind: (bytes: Buffer) => boolean][] = [
  ['.jpg', (bytes) => bytes.toString('latin1', 0, 3) === '\xff\xd8\xff'],
  ['.png', (bytes) => bytes.toString('latin1', 0, 4) === '\x89PNG'],
  ['.gif', (bytes) => bytes.toString('latin1', 0, 4) === 'GIF8'],
  ['.webp', (bytes) => bytes.toString('latin1', 8, 12) === 'WEBP'],
];

export const ownPicturePath = ({ userData }: PictureHome, name: string): string =>
  join(userData, 'pictures', name);

/** Keeps a picture of the user's as a file, the same one only once, and answers its path. */
export function keepPicture({ userData }: PictureHome, data: Uint8Array): string {
  const bytes = Buffer.from(data.buffer, data.byteOffset, data.byteLength);
  const extension = kinds.find(([, isKind]) => isKind(bytes))?.[0];
  if (!extension) throw new TypeError('This file is no picture');
  const name = createHash('sha256').update(bytes).digest('hex').slice(0, 32);
  const path = ownPicturePath({ userData }, name + extension);
  if (!existsSync(path)) writeInPlaceSync(path, bytes);
  return path;
}

/** The path of one, perhaps in the home that everything was moved from; its name tells what it shows. */
export const findOwnPictureName = (path: unknown): string | null =>
  (typeof path === 'string' && /\/pictures\/([\da-f]{32}\.[a-z]+)$/.exec(path)?.[1]) || null;

/**
 * Earlier versions kept pictures as text within settings and projects, which made reading and writing
 * these slow. The same value, with the path of a file in place of each; what can't be kept stays.
 */
export function moveOutPictures(home: PictureHome, value: unknown): unknown {
  if (typeof value === 'string') {
    const name = findOwnPictureName(value);
    const own = name && ownPicturePath(home, name);
    if (own && existsSync(own)) return own;
    const [, text] = /^data:image\/[a-z]+;base64,/.test(value) ? value.split(',', 2) : [];
    if (!text) return value;
    try {
      return keepPicture(home, Buffer.from(text, 'base64'));
    } catch (error) {
      console.warn('A picture stays within the settings:', error);
      return value;
    }
  }
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((entry) => moveOutPictures(home, entry));
  return Object.fromEntries(
    Object.entries(value).map(([key, entry]) => [key, moveOutPictures(home, entry)]),
  );
}
