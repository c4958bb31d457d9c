import { parseLocalMediaServerUrl } from '../media/mediaReferences';

// A recording's sound files may be written anew while it is open; each state of them has a version.

const PARAMETER = 'quillaryAudioVersion';

const toVersion = (version: number) =>
  Number.isFinite(version) ? Math.max(0, Math.trunc(version)) : 0;

export function audioVersionCacheKey(key: string, version: number): string {
  return `${key}::quillary-audio-v${toVersion(version)}`;
}

/** An address of its own for each version, so that no stale copy is played. */
export function withAudioVersionParam(src: string, version: number): string {
  const url = toVersion(version) > 0 ? parseLocalMediaServerUrl(src) : null;
  if (!url) return src;
  url.searchParams.set(PARAMETER, String(toVersion(version)));
  return url.href;
}
