import { isRegionActiveAt } from '../../scene/annotations/annotationPlacement';
import type { EditorStores } from '../document/editorStores';
import type { EditingController } from '../editing/editingController';

/** A seek takes a moment; one that takes longer than this isn't for the sake of the selection. */
const PATIENCE_MS = 1000;

/**
 * Selects an annotation. The preview lets go of one that it doesn't show, so the playhead is brought
 * to it first.
 */
export function createAnnotationSelector(
  { ui }: Pick<EditorStores, 'ui'>,
  { projection, playback, handleSelectAnnotation }: EditingController,
): (id: string | null) => void {
  let stopWaiting = () => {};
  return (id) => {
    stopWaiting();
    const shown = projection.effectiveAnnotationRegions.filter((region) => region.id === id);
    const isShown = () =>
      shown.some((region) => isRegionActiveAt(region, 1000 * ui.getState().currentTime));
    const [first] = shown;
    if (!first || isShown()) {
      handleSelectAnnotation(id);
      return;
    }
    const askedAt = performance.now();
    stopWaiting = ui.subscribe(() => {
      const isLate = performance.now() - askedAt > PATIENCE_MS;
      if (!isLate && !isShown()) return;
      stopWaiting();
      if (!isLate) handleSelectAnnotation(id);
    });
    // Not to its very edge, which rounding could miss.
    playback.handleTimelineSeek(projection.mapSourceTimeToTimelineTime(first.startMs + 1) / 1000);
  };
}
