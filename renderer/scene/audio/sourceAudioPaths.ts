import type { SourceAudioTrackId } from '../../project/types';
import { extractLocalSourcePath } from '../media/mediaReferences';

/** Which of the recording's sounds a file holds; its name tells. */
export function sourceAudioTrackKind(path: string): SourceAudioTrackId {
  const name = path.toLowerCase();
  if (name.includes('.mic.')) return 'mic';
  return name.includes('.system.') ? 'system' : 'mixed';
}

/** The same for every spelling of one file. */
function normalizePathKey(reference: string): string {
  const path = (extractLocalSourcePath(reference) ?? reference).trim();
  const isWindowsPath = /^([a-z]:[\\/]|\\\\[^\\]+\\[^\\]+)/i.test(path);
  return isWindowsPath ? path.replaceAll('/', '\\').toLowerCase() : path;
}

/**
 * The list of files that carry a recording's sound may name the recording itself: then its own track
 * belongs to the mix.
 */
export function splitSourceAudioPaths(
  video: string | null | undefined,
  sidecarPaths: readonly string[],
): { hasEmbeddedSourceAudio: boolean; externalAudioPaths: string[] } {
  const paths = sidecarPaths.filter((path) => path.trim() !== '');
  const videoKey = video ? normalizePathKey(video) : null;
  const externalAudioPaths = paths.filter((path) => normalizePathKey(path) !== videoKey);
  return {
    hasEmbeddedSourceAudio: externalAudioPaths.length < paths.length,
    externalAudioPaths,
  };
}
