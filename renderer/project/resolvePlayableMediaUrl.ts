import { findBridge } from '../../bridge/page';
import { fileUrlToPath, pathToFileUrl } from './fileUrls';

/**
 * The URL under which a page plays a media file that is given as a path or URL. What lies in the web
 * is loaded by the main process, and only if the user has agreed.
 */
export async function resolvePlayableMediaUrl(pathOrUrl: string): Promise<string> {
  const reference = pathOrUrl.trim();
  if (/^(blob|data):/i.test(reference)) return reference;
  const path = fileUrlToPath(reference);
  try {
    const reply = await findBridge().getLocalMediaUrl?.(path);
    if (reply?.success) return reply.url;
  } catch {
    // Without an answer of the main process the file's own URL is tried.
  }
  return /^https?:/i.test(path) ? 'about:blank' : pathToFileUrl(path);
}
