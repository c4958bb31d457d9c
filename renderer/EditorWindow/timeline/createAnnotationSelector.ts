import { activeAnnotationsAt } from '../../scene/annotations/annotationPlacement';
import type { EditorStores } from '../document/editorStores';
import { hasNewSelection } from '../document/timelineStore';
import type { EditingController } from '../editing/editingController';

/**
 * When a seek takes longer than this, or the annotation was changed or undone meanwhile, or something else was
 * selected, the user has moved on, and it isn't selected.
 */
const PATIENCE_MS = 1000;

/**
 * Selects an annotation. The preview lets go of one that it doesn't show, so the playhead is brought
 * to it first.
 */
export function createAnnotationSelector(
  { ui, timeline }: Pick<EditorStores, 'ui' | 'timeline'>,
  { projection, playback, handleSelectAnnotation }: EditingController,
): (id: string | null) => void {
  let stopWaiting = () => {};
  return (id) => {
    stopWaiting();
    const isShown = () => {
      const { stretch, sourceMs } = projection.playedPlace!;
      const annotations = projection.effectiveAnnotationRegions[stretch.passage]!;
      return activeAnnotationsAt(annotations, sourceMs).some((region) => region.id === id);
    };
    const annotation = timeline.getState().annotationRegions.find((region) => region.id === id);
    const isInFilm = projection.effectiveAnnotationRegions
      .flat()
      .some((region) => region.id === id);
    if (!annotation || !isInFilm || isShown()) {
      handleSelectAnnotation(id);
      return;
    }
    const askedAt = performance.now();
    const before = timeline.getState();
    stopWaiting = ui.subscribe(() => {
      const now = timeline.getState();
      const isMeant =
        performance.now() - askedAt <= PATIENCE_MS &&
        now.annotationRegions.includes(annotation) &&
        !hasNewSelection(now, before);
      if (isMeant && !isShown()) return;
      stopWaiting();
      if (isMeant) handleSelectAnnotation(id);
    });
    // Not to its very edge, which rounding could miss.
    playback.handleTimelineSeek((annotation.startMs + 1) / 1000);
  };
}
