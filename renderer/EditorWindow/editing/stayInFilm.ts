import { findPlaceOfSource } from '../../mediaTiming/film';
import type { EditorStores } from '../document/editorStores';
import { createSettledTask } from '../document/settledTask';
import type { TimelineProjection } from '../document/timelineProjection';

/** Less than a frame: a media element doesn't stand exactly where it was told to. */
const TOLERANCE_MS = 15;

/**
 * The preview never stays on footage that the film doesn't show: after a cut it goes to the joint, and an
 * edit opens on its first picture. Returns the way to stop.
 */
export function stayInFilm(
  { timeline, ui, parts }: Pick<EditorStores, 'timeline' | 'ui' | 'parts'>,
  projection: Pick<TimelineProjection, 'film' | 'playedPlace'>,
): () => void {
  const check = createSettledTask(() => {
    const { isPlaying, isPreviewReady, playedStretch } = ui.getState();
    const preview = parts.videoPlaybackRef.current;
    if (!isPreviewReady || !preview?.video) return;
    const positionMs = 1000 * preview.video.currentTime;
    // While it plays, the editor hears of the position only now and then.
    const place = isPlaying
      ? findPlaceOfSource(projection.film, positionMs, playedStretch)
      : projection.playedPlace;
    if (place && Math.abs(place.sourceMs - positionMs) > TOLERANCE_MS) preview.seek(place);
  });
  const stops = [
    timeline.subscribe((now, before) => {
      const isCut =
        now.clipRegions !== before.clipRegions || now.trimRegions !== before.trimRegions;
      if (isCut) check.schedule();
    }),
    ui.subscribe((now, before) => {
      if (now.isPreviewReady && !before.isPreviewReady) check.schedule();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
