/*
 * Describes the bundled wallpapers and checks stored choices against the files that are really
 * there. `createWallpaperEntry` derives an id, a label and two paths from a file name: the plain
 * one matches names in the asset folder, the encoded one is what documents store.
 * `listWallpaperFiles` asks the bridge for the folder's contents, and both exported async
 * functions build on it. They read an empty answer as "unknown" and then take nothing away.
 */
import { findBridge } from '../../bridge/page';

export interface WallpaperEntry {
  id: string;
  label: string;
  /** In the asset folder. */
  relativePath: string;
  /** What a document stores. */
  publicPath: string;
}

const FOLDER = 'wallpapers';
/**
 * Marks a stored value as a bundled wallpaper; values without it are left as they are by
 * `resolveAvailableWallpaper`.
 */
const PUBLIC_PREFIX = `/${FOLDER}/`;

export const DEFAULT_WALLPAPER_RELATIVE_PATH = 'wallpapers/tahoe-light.jpg';
/**
 * The same file as above, in the stored form. The two have to change together.
 */
export const DEFAULT_WALLPAPER = '/wallpapers/tahoe-light.jpg';

/**
 * Anchored at the end, so a query has to be cut off before testing.
 */
const IMAGE_FILE = /\.(avif|gif|jpe?g|png|svg|webp)$/i;
const VIDEO_FILE = /\.(avi|m4v|mkv|mov|mp4|webm)$/i;

/**
 * Drops only what follows the last dot: "a.b.jpg" gives "a.b".
 */
const withoutExtension = (fileName: string) => fileName.replace(/\.[^.]*$/, '');

function labelOf(fileName: string): string {
  // "my_cool--sky.png" becomes "My Cool Sky". Only first letters are changed, so capitals within a
  // word stay.
  const words = withoutExtension(fileName)
    .replace(/[_-]+/g, ' ')
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/(^| )(\S)/g, (_, space: string, letter: string) => space + letter.toUpperCase());
  // A name such as "__.png" has no words left.
  return words || 'Wallpaper';
}

function slugOf(fileName: string): string {
  // Each run of other characters becomes one dash, so removing a single dash at either end is
  // enough: "(Blue) Sky.jpg" gives "blue-sky".
  return withoutExtension(fileName)
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
}

export function createWallpaperEntry(fileName: string, label?: string): WallpaperEntry {
  const encodedName = encodeURIComponent(fileName);
  // A name without Latin letters or digits has an empty slug. The encoded name, extension
  // included, then keeps the id from being empty.
  return {
    id: slugOf(fileName) || `wallpaper-${encodedName.toLowerCase()}`,
    label: label ?? labelOf(fileName),
    relativePath: `${FOLDER}/${fileName}`,
    publicPath: PUBLIC_PREFIX + encodedName,
  };
}

/** The wallpapers that ship with the program, in the order in which they are offered. */
export const BUNDLED_WALLPAPERS: readonly WallpaperEntry[] = [
  createWallpaperEntry('tahoe-light.jpg', 'Tahoe Light'),
  createWallpaperEntry('tahoe-dark.jpg', 'Tahoe Dark'),
  createWallpaperEntry('midnight-8.jpg', 'Midnight 8'),
  createWallpaperEntry('ipad-17-dark.jpg', 'iPad 17 Dark'),
  createWallpaperEntry('ipad-17-light.jpg', 'iPad 17 Light'),
  createWallpaperEntry('sequoia-blue.jpg', 'Sequoia Blue'),
  createWallpaperEntry('sequoia-blue-orange.jpg', 'Sequoia Blue Orange'),
  createWallpaperEntry('ventura.jpg', 'Ventura'),
  createWallpaperEntry('sonoma-clouds.jpg', 'Sonoma Clouds'),
  createWallpaperEntry('sonoma-light.jpg', 'Sonoma Light'),
  createWallpaperEntry('sonoma-dark.jpg', 'Sonoma Dark'),
  createWallpaperEntry('glassmorphism-3.jpg', 'Glassmorphism 3'),
  createWallpaperEntry('glassmorphism-4.jpg', 'Glassmorphism 4'),
  createWallpaperEntry('energy-19.jpg', 'Energy 19'),
  createWallpaperEntry('wallpaper3.jpg', 'Wallpaper 3'),
  createWallpaperEntry('wallpaper4.jpg', 'Wallpaper 4'),
  createWallpaperEntry('cityscape.jpg', 'Cityscape'),
  createWallpaperEntry('levels.jpg', 'Levels'),
  createWallpaperEntry('wallpaper10.jpg', 'Wallpaper 10'),
  createWallpaperEntry('ventura-dark.jpg', 'Ventura Dark'),
  createWallpaperEntry('sonoma-evening.jpg', 'Sonoma Evening'),
  createWallpaperEntry('sonoma-horizon.jpg', 'Sonoma Horizon'),
  createWallpaperEntry('iridescent-9.jpg', 'Iridescent 9'),
  createWallpaperEntry('energy-17.jpg', 'Energy 17'),
  createWallpaperEntry('wispysky.mp4', 'Wispy Sky'),
];

export function isVideoWallpaper(value: string | null | undefined): boolean {
  if (!value) return false;
  // In the name of a file of the user's a question mark is a letter like any other.
  const isAddress = value.startsWith(PUBLIC_PREFIX) || /^https?:/i.test(value);
  // "/wallpapers/wispysky.mp4?v=2" is tested without its query. A local "/home/ann/what?.mp4" is
  // tested whole, since cutting it would lose the extension.
  return VIDEO_FILE.test(isAddress ? value.split('?', 1)[0]! : value);
}

/** The names in the asset folder, or an empty list when they can't be told. */
async function listWallpaperFiles(): Promise<string[]> {
  try {
    // Awaited inside the `try`, so that a rejected call also ends in the empty list. A bridge
    // without this method gives no reply, with the same result.
    const reply = await findBridge().listAssetDirectory?.(FOLDER);
    return reply?.success ? reply.files : [];
  } catch {
    return [];
  }
}

/** The wallpapers whose files are there; all of them when that can't be told. */
export async function listAvailableWallpapers(): Promise<readonly WallpaperEntry[]> {
  const files = new Set(
    (await listWallpaperFiles()).filter((name) => IMAGE_FILE.test(name) || VIDEO_FILE.test(name)),
  );
  // Compares the plain name, "levels.jpg" out of "wallpapers/levels.jpg", because the folder
  // listing isn't encoded. Filtering the bundled list keeps its order and adds no other files.
  const available = BUNDLED_WALLPAPERS.filter((entry) =>
    files.has(entry.relativePath.slice(FOLDER.length + 1)),
  );
  // Also when the folder was read but holds none of them, so the choice is never empty.
  return available.length > 0 ? available : BUNDLED_WALLPAPERS;
}

function fileNameOfPublicPath(publicPath: string): string {
  // Cut before decoding, so that an encoded "%3F" stays part of the name:
  // "/wallpapers/my%20sky.jpg?v=2" gives "my sky.jpg".
  const segment = publicPath.split(/[?#]/, 1)[0]!.split('/').at(-1)!;
  try {
    return decodeURIComponent(segment);
  } catch {
    // A malformed escape makes `decodeURIComponent` throw; the raw segment is then compared.
    return segment;
  }
}

/** A stored wallpaper whose file no longer ships becomes the default one. */
export async function resolveAvailableWallpaper(wallpaper: string): Promise<string> {
  if (!wallpaper.startsWith(PUBLIC_PREFIX)) return wallpaper;
  const files = await listWallpaperFiles();
  // A failed listing must not replace the user's choice, so an empty list keeps it.
  return files.length === 0 || files.includes(fileNameOfPublicPath(wallpaper))
    ? wallpaper
    : DEFAULT_WALLPAPER;
}
