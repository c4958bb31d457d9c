import { getFileName } from '../../project/fileNames';
import { fileUrlToPath } from '../../project/fileUrls';

const LOOPBACK_HOSTNAMES: readonly string[] = ['127.0.0.1', 'localhost', '::1', '[::1]'];

/** The address of a picture or video that ships with the program. */
export function isShippedAssetPath(text: string): boolean {
  return /^\/(wallpapers|app-icons)\//.test(text);
}

/** A POSIX, drive or network path. */
function isAbsoluteLocalPath(text: string): boolean {
  return /^(\/|[a-z]:[\\/]|\\\\[^\\]+\\[^\\]+)/i.test(text);
}

/** Null for anything but an address of the server that gives pages the files they may play. */
export function parseLocalMediaServerUrl(text: string): URL | null {
  if (!/^https?:/i.test(text) || !URL.canParse(text)) return null;
  const url = new URL(text);
  return LOOPBACK_HOSTNAMES.includes(url.hostname) && url.pathname === '/video' ? url : null;
}

/**
 * The address of a copy of a file's sound that the main process makes: one in which browsers find every
 * place, or one that they can decode. Null for what isn't a file of this machine.
 */
export function addressSoundCopy(url: string, kind: 'indexed' | 'decodable'): string | null {
  const address = parseLocalMediaServerUrl(url);
  address?.searchParams.set('sound', kind);
  return address?.href ?? null;
}

/** The local file behind a path, a file URL or an address of the media server. */
export function extractLocalSourcePath(reference: string | null | undefined): string | null {
  if (!reference) return null;
  const served = parseLocalMediaServerUrl(reference);
  const path = fileUrlToPath(served ? (served.searchParams.get('path') ?? '') : reference);
  return isAbsoluteLocalPath(path) ? path : null;
}

/**
 * Like `extractLocalSourcePath`, but null for what ships with the program, which is no local file.
 */
export function resolveLocalMediaPath(reference: string | null | undefined): string | null {
  return reference && !isShippedAssetPath(reference) ? extractLocalSourcePath(reference) : null;
}

/** The name of a media file, for people. */
export function nameMediaFile(reference: string): string {
  return getFileName(extractLocalSourcePath(reference) ?? reference);
}
