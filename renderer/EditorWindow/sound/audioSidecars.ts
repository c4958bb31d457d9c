import type { StoreApi } from 'zustand/vanilla';
import { findBridge } from '../../../bridge/page';
import type { AudioFallbackPaths } from '../../../bridge/records/recording';
import { say } from '../../locales/say';
import { openMedia } from '../../scene/media/MediaDemuxer';
import { addressSoundCopy, extractLocalSourcePath } from '../../scene/media/mediaReferences';
import { resolveStreamableMediaUrl } from '../../scene/media/mediaUrls';
import { describeError, firstNonEmptyLine } from '../document/describeError';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import { getCurrentSourcePath } from '../document/projectSnapshot';

const SOURCE_AUDIO_FALLBACK_TOAST_ID = 'source-audio-fallback-error';
export const SOUND_WARNING_MS = 10_000;

/** The sound files that were recorded beside the open source, as the main process finds them. */
export interface AudioSidecars extends Readonly<AudioFallbackPaths> {
  /** The recording that was looked up; null until there is an answer. */
  sourcePath: string | null;
  /** The recording's own sound where the browser can't decode it, and plays the video silently. */
  ownSoundCopy: string | null;
}

export const NO_AUDIO_SIDECARS: AudioSidecars = {
  paths: [],
  startDelayMsByPath: {},
  sourcePath: null,
  ownSoundCopy: null,
};

async function findOwnSoundCopy(sourcePath: string): Promise<string | null> {
  const media = await openMedia(sourcePath);
  const canPlay = media.info.audio?.canDecode !== false;
  media.destroy();
  return canPlay
    ? null
    : addressSoundCopy(await resolveStreamableMediaUrl(sourcePath), 'decodable');
}

/**
 * Looks the files up for every source that is opened, and again when they may have changed. Returns
 * the way to stop.
 */
export function followAudioSidecars(
  stores: Pick<EditorStores, 'project' | 'timeline'>,
  sidecars: StoreApi<AudioSidecars>,
  notify: Notify,
): () => void {
  const toPath = (reference: string | null) => extractLocalSourcePath(reference) ?? reference;
  const getSourcePath = () => toPath(getCurrentSourcePath(stores));
  let sourcePath: string | null = null;
  let latestLookup = 0;

  const warn = (error?: string) =>
    notify.warning(
      error
        ? say('editor.messages.companionFailedBecause', { error: firstNonEmptyLine(error) })
        : say('editor.messages.companionFailed'),
      { id: SOURCE_AUDIO_FALLBACK_TOAST_ID, duration: SOUND_WARNING_MS },
    );

  const lookUp = async () => {
    const lookup = ++latestLookup;
    const reference = getCurrentSourcePath(stores);
    const path = toPath(reference);
    if (path !== sourcePath) sidecars.setState(NO_AUDIO_SIDECARS);
    sourcePath = path;
    if (reference === null || path === null) return;
    try {
      const reply = await findBridge().getVideoAudioFallbackPaths?.(path);
      if (!reply || lookup !== latestLookup) return;
      if (!reply.success) {
        warn(reply.error);
        sidecars.setState({ sourcePath });
        return;
      }
      notify.dismiss?.(SOURCE_AUDIO_FALLBACK_TOAST_ID);
      sidecars.setState({
        paths: reply.paths ?? [],
        startDelayMsByPath: reply.startDelayMsByPath ?? {},
        sourcePath,
      });
      // Only now may the page read the recording for certain. The preview says it when it can't be played.
      const ownSoundCopy = await findOwnSoundCopy(reference).catch(() => null);
      if (lookup === latestLookup) sidecars.setState({ ownSoundCopy });
    } catch (error) {
      if (lookup !== latestLookup) return;
      warn(describeError(error));
      sidecars.setState({ sourcePath });
    }
  };

  const stopWatching = [
    stores.project.subscribe(() => {
      if (getSourcePath() !== sourcePath) void lookUp();
    }),
    stores.timeline.subscribe((now, before) => {
      if (now.sourceAudioFallbackRefreshKey !== before.sourceAudioFallbackRefreshKey) void lookUp();
    }),
  ];
  void lookUp();
  return () => {
    latestLookup++;
    for (const stop of stopWatching) stop();
  };
}
