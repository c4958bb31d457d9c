/*
 * Tells from a stored background text what kind it is, and whether two wallpaper paths mean the
 * same file.
 */
import { isVideoWallpaper } from '../../../project/wallpapers';
import { wallpaperGradients } from './wallpaperGradients';

export type WallpaperKind = 'image' | 'video' | 'color' | 'gradient';

export function isHexColor(text: string): boolean {
  return /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.test(text);
}

export function wallpaperKind(value: string): WallpaperKind {
  // Gradients are recognised by their exact text; whatever matches no test counts as an image.
  if (wallpaperGradients.includes(value)) return 'gradient';
  if (isHexColor(value)) return 'color';
  return isVideoWallpaper(value) ? 'video' : 'image';
}

/** Older documents store a file URL for what ships with the program. */
export function isSameWallpaper(a: string, b: string): boolean {
  const [left, right] = [a, b].map((value) => value.replace(/^file:\/\//, '').replace(/^\//, ''));
  // Every string ends with an empty one, so without this an empty path would match all others.
  if (!left || !right) return false;
  return left.endsWith(right) || right.endsWith(left);
}
