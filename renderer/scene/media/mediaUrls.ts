import { findBridge } from '../../../bridge/page';
import { fileUrlToOsPath, pathToFileUrl } from '../../project/fileUrls';
import { resolvePlayableMediaUrl } from '../../project/resolvePlayableMediaUrl';
import { resolveAvailableWallpaper } from '../../project/wallpapers';
import {
  isShippedAssetPath,
  parseLocalMediaServerUrl,
  resolveLocalMediaPath,
} from './mediaReferences';
import { shrinkPicture } from './shrinkPicture';

const isServedPage = () => globalThis.location?.protocol.startsWith('http') ?? false;

/** Null when the pages' own server has the assets. */
async function readAssetBase(): Promise<string | null> {
  try {
    return (await findBridge().getAssetBasePath?.()) || null;
  } catch (error) {
    if (isServedPage()) return null;
    throw error;
  }
}

/** The URL of something that ships with the program, from its path in the asset folder. */
export async function resolveAssetUrl(assetPath: string): Promise<string> {
  const encodedPath = assetPath.split('/').filter(Boolean).map(encodeURIComponent).join('/');
  const base = await readAssetBase();
  if (base) return new URL(encodedPath, base.endsWith('/') ? base : `${base}/`).href;
  if (isServedPage()) return `/${encodedPath}`;
  throw new Error(`Failed to resolve asset base path for ${assetPath}`);
}

/** Whether a wallpaper can be shown as it stands: a colour, a gradient, or a picture in the text. */
export function isReadyToShow(image: string): boolean {
  return !image || /^(data:|blob:|#|linear-gradient|radial-gradient)/.test(image);
}

const isWebAddress = (reference: string) => /^https?:/i.test(reference);

const imageTypes: Record<string, string> = {
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
  svg: 'image/svg+xml',
  avif: 'image/avif',
};

function imageTypeOf(path: string): string {
  const extension = path.split('.').at(-1)!.toLowerCase();
  return imageTypes[extension] ?? 'image/jpeg';
}

async function readImage(path: string): Promise<string | null> {
  try {
    const reply = await findBridge().readLocalFile?.(path);
    if (!reply?.success || !reply.data) return null;
    // As text, a photo would make every style that names it millions of letters long.
    const image = new Blob([new Uint8Array(reply.data)], { type: imageTypeOf(path) });
    return URL.createObjectURL(await shrinkPicture(image));
  } catch {
    return null;
  }
}

/** By file URL, for as long as the page lives: the same few images are asked for at every redraw. */
const readImages = new Map<string, string>();

/** What an image element or a texture can load; local files are read by way of the main process. */
export async function resolveImageUrl(image: string): Promise<string> {
  if (isReadyToShow(image)) return image;
  if (isWebAddress(image)) return resolveStreamableMediaUrl(image);
  const available = await resolveAvailableWallpaper(image);
  const localPath = resolveLocalMediaPath(available);
  const url = localPath
    ? pathToFileUrl(localPath)
    : isShippedAssetPath(available)
      ? await resolveAssetUrl(available)
      : available;
  if (!url.startsWith('file://')) return url;
  const read = readImages.get(url) ?? (await readImage(fileUrlToOsPath(url)));
  if (!read) return url;
  readImages.set(url, read);
  return read;
}

/** What a video or audio element plays: a recording as well as a wallpaper that ships. */
export async function resolveMediaUrl(reference: string): Promise<string> {
  if (isShippedAssetPath(reference)) return resolveAssetUrl(reference);
  return resolveStreamableMediaUrl(reference);
}

/** What the decoders and the sound elements stream from. */
export async function resolveStreamableMediaUrl(reference: string): Promise<string> {
  if (parseLocalMediaServerUrl(reference)) return reference;
  const file = resolveLocalMediaPath(reference) ?? (isWebAddress(reference) ? reference : null);
  return file === null ? reference : resolvePlayableMediaUrl(file);
}

/** The same for what the online service or the news name: pages load nothing from the web themselves. */
export async function resolveWebMediaUrl(address: string): Promise<string> {
  return isWebAddress(address) ? resolvePlayableMediaUrl(address) : address;
}

export interface MediaElementSource {
  src: string;
  /** To be called once the element doesn't play the file any more. */
  revoke(): void;
}

export async function resolveMediaElementSource(reference: string): Promise<MediaElementSource> {
  return { src: await resolveStreamableMediaUrl(reference), revoke() {} };
}
