import { findBridge } from '../../../bridge/page';
import { bytesToBase64 } from './bytesToBase64';
import { isShippedAssetPath, resolveLocalMediaPath } from './mediaReferences';
import { isReadyToShow, resolveImageUrl } from './mediaUrls';

/** Lets so many tasks run at once; the others wait in the order in which they came. */
function createGate(limit: number) {
  let running = 0;
  const waiting: (() => void)[] = [];
  return async <Result>(task: () => Promise<Result>): Promise<Result> => {
    if (running < limit) running++;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await task();
    } finally {
      const next = waiting.shift();
      // The next waiting task takes over this one's place.
      if (next) next();
      else running--;
    }
  };
}

const thumbnails = new Map<string, string>();
const passGate = createGate(3);

async function generateThumbnail(path: string): Promise<string | null> {
  try {
    const reply = await findBridge().generateWallpaperThumbnail?.(path);
    return reply?.success && reply.data
      ? `data:image/jpeg;base64,${bytesToBase64(reply.data)}`
      : null;
  } catch {
    return null;
  }
}

/** A small picture for a wallpaper's tile; the wallpaper itself when there is none. */
export async function getWallpaperThumbnail(wallpaper: string): Promise<string> {
  if (isReadyToShow(wallpaper)) return wallpaper;
  const cached = thumbnails.get(wallpaper);
  if (cached) return cached;
  // For the main process, what ships with the program goes by the address that pages use.
  const path = isShippedAssetPath(wallpaper) ? wallpaper : resolveLocalMediaPath(wallpaper);
  const thumbnail = path && (await passGate(() => generateThumbnail(path)));
  if (!thumbnail) return resolveImageUrl(wallpaper);
  thumbnails.set(wallpaper, thumbnail);
  return thumbnail;
}
