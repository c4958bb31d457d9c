import {
  deriveClipsFromTrimRegions,
  deriveTrimRegionsFromClips,
  extendAutoFullTrackClip,
} from '../../mediaTiming/clips';
import { nextRegionIdNumber } from '../../project/regionIds';
import type { EditorStores } from '../document/editorStores';
import { isDeepEqual } from '../document/isDeepEqual';
import { takeRegionId } from '../document/regionNumbers';

/**
 * Gives a source its first clips as soon as its length is known, and keeps the trims what the clips
 * leave. None of it is the user's doing, so it goes through `makeOwnChange`. Returns the way to
 * stop.
 */
export function keepClipsSetUp(
  {
    timeline,
    ui,
    regionNumbers,
    automaticEdits,
  }: Pick<EditorStores, 'timeline' | 'ui' | 'regionNumbers' | 'automaticEdits'>,
  makeOwnChange: (change: () => void) => void,
): () => void {
  const getDurationMs = () => Math.round(ui.getState().duration * 1000);

  const createFirstClips = (durationMs: number) => {
    const { trimRegions, clipRegions, setClipRegions } = timeline.getState();
    automaticEdits.clipInitializedRef.current = true;
    if (clipRegions.length > 0) return;
    const clips = deriveClipsFromTrimRegions(trimRegions, durationMs);
    // A project whose trims leave nothing also starts anew, because it could never get a clip
    // otherwise.
    if (trimRegions.length > 0 && clips.length > 0) {
      const ids = clips.map((clip) => clip.id);
      regionNumbers.nextClipIdRef.current = nextRegionIdNumber('clip', ids);
      makeOwnChange(() => setClipRegions(clips));
      return;
    }
    const id = takeRegionId(regionNumbers, 'clip');
    automaticEdits.autoFullTrackClipIdRef.current = id;
    automaticEdits.autoFullTrackClipEndMsRef.current = durationMs;
    makeOwnChange(() => setClipRegions([{ id, startMs: 0, endMs: durationMs, speed: 1 }]));
  };

  const growFullLengthClip = (durationMs: number) => {
    const { autoFullTrackClipIdRef, autoFullTrackClipEndMsRef } = automaticEdits;
    const clips = extendAutoFullTrackClip(
      timeline.getState().clipRegions,
      autoFullTrackClipIdRef.current,
      autoFullTrackClipEndMsRef.current,
      durationMs,
    );
    if (!clips) return;
    autoFullTrackClipEndMsRef.current = durationMs;
    makeOwnChange(() => timeline.getState().setClipRegions(clips));
  };

  const deriveTrims = (durationMs: number) => {
    const { clipRegions, trimRegions, setTrimRegions } = timeline.getState();
    if (clipRegions.length === 0) return;
    const trims = deriveTrimRegionsFromClips(clipRegions, durationMs);
    if (!isDeepEqual(trims, trimRegions)) setTrimRegions(trims);
  };

  const followClips = () => {
    const durationMs = getDurationMs();
    if (!(durationMs > 0)) return;
    if (automaticEdits.clipInitializedRef.current) growFullLengthClip(durationMs);
    else createFirstClips(durationMs);
    deriveTrims(durationMs);
  };

  const stopWatching = [
    timeline.subscribe((now, before) => {
      if (now.clipRegions !== before.clipRegions) followClips();
    }),
    ui.subscribe((now, before) => {
      // A video's length often turns out a little different from what was saved with the project.
      if (now.duration !== before.duration) makeOwnChange(followClips);
    }),
  ];
  followClips();
  return () => {
    for (const stop of stopWatching) stop();
  };
}
