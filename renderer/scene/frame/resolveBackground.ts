import type { CSSProperties } from 'react';
import {
  DEFAULT_WALLPAPER,
  DEFAULT_WALLPAPER_RELATIVE_PATH,
  isVideoWallpaper,
} from '../../project/wallpapers';
import { resolveAssetUrl, resolveImageUrl, resolveMediaUrl } from '../media/mediaUrls';

export interface Background {
  /** "style" is a colour or a gradient. */
  kind: 'image' | 'style' | 'video';
  value: string;
}

const isStyle = (value: string) => /^(#|linear-gradient|radial-gradient)/.test(value);
const isAddress = (value: string) => /^(http|file:\/\/|\/)/.test(value);

/** What the page can show for a stored wallpaper. */
export async function resolveBackground(wallpaper: string): Promise<Background> {
  if (isStyle(wallpaper)) return { kind: 'style', value: wallpaper };
  const kind = isVideoWallpaper(wallpaper) ? 'video' : 'image';
  try {
    return { kind, value: await resolveWallpaperUrl(wallpaper, kind) };
  } catch {
    return { kind, value: wallpaper || DEFAULT_WALLPAPER };
  }
}

async function resolveWallpaperUrl(wallpaper: string, kind: 'image' | 'video'): Promise<string> {
  if (!wallpaper) return resolveAssetUrl(DEFAULT_WALLPAPER_RELATIVE_PATH);
  if (kind === 'video') return resolveMediaUrl(wallpaper);
  if (wallpaper.startsWith('data:')) return wallpaper;
  return resolveImageUrl(isAddress(wallpaper) ? wallpaper : await resolveAssetUrl(wallpaper));
}

/** Rejects when the image can't be shown; a video reports that itself. */
export async function loadBackground({ kind, value }: Background): Promise<void> {
  if (kind !== 'image') return;
  const image = new Image();
  image.src = value;
  await image.decode();
}

export function backgroundStyle({ kind, value }: Background): CSSProperties {
  if (kind === 'video') return {};
  if (kind === 'style') return { background: value };
  // Quoted and escaped, so that a file's name can't become a style of its own.
  const url = value.replace(/["\\\n]/g, (character) => encodeURIComponent(character));
  return { background: `center / cover no-repeat url("${url}")` };
}
