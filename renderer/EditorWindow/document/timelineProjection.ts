import type { InSource, SourceMs, TimelineMs } from '../../mediaTiming/clocks';
import {
  type ByPassage,
  deriveFilm,
  type Film,
  type FilmPlace,
  findPlaceOfSource,
  mapRegionsToFilm,
  mapSpansToTimeline,
  placeToTimelineMs,
} from '../../mediaTiming/film';
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import {
  createTimeMapping,
  getTimelineDurationMs,
  timelineSpanToSource,
} from '../../mediaTiming/timeMapping';
import type {
  AnnotationRegion,
  CaptionCue,
  ClipRegion,
  Span,
  SpeedRegion,
  TrimRegion,
  ZoomRegion,
} from '../../project/types';
import { placeInCrop } from '../../scene/annotations/annotationPlacement';
import { placeZoomsInCrop } from '../../scene/camera/zoomFocus';
import type { EditorStores } from './editorStores';

/**
 * The document on the other clock. Every member is computed when it is read, and again only after
 * what it is made of has changed: the same list comes back until then.
 */
export interface TimelineProjection {
  mapTimelineTimeToSourceTime(timelineMs: TimelineMs): SourceMs;
  mapSourceTimeToTimelineTime(sourceMs: SourceMs): TimelineMs;
  /** Null where no clip lies. */
  mapTimelineSpanToSource(span: TimelineSpan): Span | null;
  readonly film: Film;
  /** The moment of the film at which the editor stands; null for an empty film. */
  readonly playedPlace: FilmPlace | null;
  /** The zooms and annotations as the preview and the exports read them. */
  readonly effectiveZoomRegions: ByPassage<InSource<ZoomRegion>>;
  readonly effectiveAnnotationRegions: ByPassage<InSource<AnnotationRegion>>;
  /** Timeline time, as the timeline shows them; without those that were cut away. */
  readonly effectiveCaptionRegions: readonly CaptionCue[];
  /** Seconds of the timeline, as `timelineDuration`. */
  readonly timelinePlayheadTime: number;
  readonly timelineDuration: number;
}

/** Longer than any zoom takes to begin or end. */
const HELD_ZOOM_MS = 5000;

/** Keeps the latest result for as long as the arguments stay the same objects. */
export function rememberLatest<Args extends readonly unknown[], Result>(
  compute: (...args: Args) => Result,
): (...args: Args) => Result {
  let latest: { args: Args; result: Result } | null = null;
  return (...args) => {
    if (!latest?.args.every((arg, index) => Object.is(arg, args[index]))) {
      latest = { args, result: compute(...args) };
    }
    return latest.result;
  };
}

export function createTimelineProjection({
  timeline,
  appearance,
  ui,
}: Pick<EditorStores, 'timeline' | 'appearance' | 'ui'>): TimelineProjection {
  const getMapping = rememberLatest(createTimeMapping);
  const placeZooms = rememberLatest(placeZoomsInCrop);
  const mapZooms = rememberLatest(mapRegionsToFilm<ZoomRegion>);
  const placeAnnotations = rememberLatest(placeInCrop);
  const mapAnnotations = rememberLatest(mapRegionsToFilm<AnnotationRegion>);
  const mapCaptions = rememberLatest(mapSpansToTimeline<CaptionCue>);
  const getFilm = rememberLatest(
    (
      clipRegions: readonly ClipRegion[],
      trimRegions: readonly TrimRegion[],
      speedRegions: readonly SpeedRegion[],
      duration: number,
    ) =>
      deriveFilm(
        { clipRegions, trimRegions, speedRegions },
        Math.round(1000 * duration) || undefined,
      ),
  );
  const currentMapping = () => getMapping(timeline.getState().clipRegions);

  return {
    mapTimelineTimeToSourceTime: (timelineMs) => currentMapping().timelineMsToSourceMs(timelineMs),
    mapSourceTimeToTimelineTime: (sourceMs) => currentMapping().sourceMsToTimelineMs(sourceMs),
    mapTimelineSpanToSource: ({ start, end }) =>
      timelineSpanToSource({ startMs: start, endMs: end }, timeline.getState().clipRegions),
    get film() {
      const { clipRegions, trimRegions, speedRegions } = timeline.getState();
      return getFilm(clipRegions, trimRegions, speedRegions, ui.getState().duration);
    },
    get playedPlace() {
      const { currentTime, playedStretch } = ui.getState();
      return findPlaceOfSource(this.film, Math.round(1000 * currentTime), playedStretch);
    },
    get effectiveZoomRegions() {
      const { cropRegion } = appearance.getState();
      const placed = placeZooms(timeline.getState().zoomRegions, cropRegion);
      return mapZooms(placed, this.film, HELD_ZOOM_MS);
    },
    get effectiveAnnotationRegions() {
      const { cropRegion } = appearance.getState();
      const placed = placeAnnotations(timeline.getState().annotationRegions, cropRegion);
      return mapAnnotations(placed, this.film);
    },
    get effectiveCaptionRegions() {
      return mapCaptions(this.film, timeline.getState().autoCaptions);
    },
    get timelinePlayheadTime() {
      const place = this.playedPlace;
      return place ? placeToTimelineMs(place) / 1000 : 0;
    },
    get timelineDuration() {
      const { clipRegions } = timeline.getState();
      return getTimelineDurationMs(clipRegions, ui.getState().duration * 1000) / 1000;
    },
  };
}
