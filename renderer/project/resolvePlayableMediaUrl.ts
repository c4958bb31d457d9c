import { findBridge } from '../../bridge/page';
import { fileUrlToPath, pathToFileUrl } from './fileUrls';

/** The URL under which a page plays a media file that is given as a path or URL. */
export async function resolvePlayableMediaUrl(pathOrUrl: string): Promise<string> {
  const reference = pathOrUrl.trim();
  if (/^(https?|blob|data):/i.test(reference)) return reference;
  const path = fileUrlToPath(reference);
  try {
    const reply = await findBridge().getLocalMediaUrl?.(path);
    if (reply?.success) return reply.url;
  } catch {
    // The file URL is the next best.
  }
  return pathToFileUrl(path);
}
