import type { AudioRegion, Region } from '../../project/types';
import type { EditorStores } from '../document/editorStores';
import { findFreeTrack } from '../editing/addAudioFromFile';
import type { TimelineDocument } from './createTimelineDocument';
import { clampRegionSpan } from './placement/spans';

/** The same list when all regions lie inside. */
function pullInside<Kind extends Region>(regions: Kind[], totalMs: number): Kind[] {
  const pulled = regions.map((region) => {
    // A short region that lies inside keeps its length: made longer, it could run into the next
    // one.
    if (region.endMs <= totalMs) return region;
    const { start, end } = clampRegionSpan({ start: region.startMs, end: region.endMs }, totalMs);
    return { ...region, startMs: start, endMs: end };
  });
  return pulled.every((region, index) => region === regions[index]) ? regions : pulled;
}

/** Sounds that were pulled back to the same place need a track each. */
function pullSoundsInside(sounds: AudioRegion[], totalMs: number): AudioRegion[] {
  const pulled = pullInside(sounds, totalMs);
  if (pulled === sounds) return sounds;
  const placed = pulled.filter((sound, index) => sound === sounds[index]);
  return pulled.map((sound, index) => {
    if (sound === sounds[index]) return sound;
    const trackIndex =
      findFreeTrack(placed, sound, sound.trackIndex) ?? findFreeTrack(placed, sound)!;
    placed.push({ ...sound, trackIndex });
    return placed.at(-1)!;
  });
}

/**
 * Pulls zooms and sounds back when the timeline gets shorter than they reach. Returns the way to
 * stop.
 */
export function keepRegionsInside({
  stores: { timeline, ui },
  document,
  makeOwnChange,
}: {
  stores: Pick<EditorStores, 'timeline' | 'ui'>;
  document: TimelineDocument;
  makeOwnChange(change: () => void): void;
}): () => void {
  const update = () => {
    const totalMs = document.getTotalMs();
    const { clipRegions, zoomRegions, audioRegions } = timeline.getState();
    // Before the clips are known the end isn't either, and nothing may be cut off.
    if (clipRegions.length === 0 || !(ui.getState().duration > 0)) return;
    const inside = {
      zoomRegions: pullInside(zoomRegions, totalMs),
      audioRegions: pullSoundsInside(audioRegions, totalMs),
    };
    if (inside.zoomRegions !== zoomRegions || inside.audioRegions !== audioRegions) {
      timeline.setState(inside);
    }
  };
  const stopWatching = [
    timeline.subscribe((now, before) => {
      if (
        now.clipRegions !== before.clipRegions ||
        now.zoomRegions !== before.zoomRegions ||
        now.audioRegions !== before.audioRegions
      ) {
        update();
      }
    }),
    ui.subscribe((now, before) => {
      if (now.duration !== before.duration) makeOwnChange(update);
    }),
  ];
  makeOwnChange(update);
  return () => {
    for (const stop of stopWatching) stop();
  };
}
