import type { Film } from '../../mediaTiming/film';
import type { AudioRegion, ClipRegion, Span } from '../../project/types';

// The same film or region always gets the same object, so that what was found out about it can be kept.

const spansOfFilms = new WeakMap<Film, Map<string, Span[]>>();
const spansOfRegions = new WeakMap<AudioRegion, Span[]>();

/** What the film plays of a clip, in the recording. */
export function listClipSpans(film: Film, { id }: ClipRegion): readonly Span[] {
  let byClip = spansOfFilms.get(film);
  if (!byClip) {
    byClip = new Map();
    for (const { startMs, endMs, clip } of film.stretches) {
      byClip.set(clip.id, [...(byClip.get(clip.id) ?? []), { startMs, endMs }]);
    }
    spansOfFilms.set(film, byClip);
  }
  return byClip.get(id) ?? [];
}

/** What an added sound plays of its file. */
export function listPlayedSpans(region: AudioRegion): readonly Span[] {
  let spans = spansOfRegions.get(region);
  if (!spans) {
    spans = [{ startMs: 0, endMs: region.endMs - region.startMs }];
    spansOfRegions.set(region, spans);
  }
  return spans;
}
