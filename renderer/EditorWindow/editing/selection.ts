import type { EditorStores } from '../document/editorStores';
import type { EditorSection } from '../document/editorUiStore';
import { createSettledTask } from '../document/settledTask';
import type { TimelineValues } from '../document/timelineStore';

/** Leaves a section of the settings whose region is no longer selected. */
export function leaveSection({ ui }: Pick<EditorStores, 'ui'>, section: EditorSection): void {
  ui.getState().setActiveEffectSection((shown) => (shown === section ? 'scene' : shown));
}

const SECTIONS_OF_SELECTION: readonly EditorSection[] = ['zoom', 'clip', 'audio', 'caption'];

/** Shows the settings of what is selected now in place of those of what was; others stay open. */
export function followSelection({ ui }: Pick<EditorStores, 'ui'>, section: EditorSection): void {
  ui.getState().setActiveEffectSection((shown) =>
    SECTIONS_OF_SELECTION.includes(shown) ? section : shown,
  );
}

/** Drops the selection of a region that is gone, after an undo or a load; returns the way to stop. */
export function dropLostSelections({ timeline }: Pick<EditorStores, 'timeline'>): () => void {
  const keep = (id: string | null, regions: readonly { id: string }[]) =>
    regions.some((region) => region.id === id) ? id : null;
  const drop = createSettledTask(() =>
    timeline.setState((state): Partial<TimelineValues> => {
      const kept = {
        selectedZoomId: keep(state.selectedZoomId, state.zoomRegions),
        selectedClipId: keep(state.selectedClipId, state.clipRegions),
        selectedAnnotationId: keep(state.selectedAnnotationId, state.annotationRegions),
        selectedAudioId: keep(state.selectedAudioId, state.audioRegions),
        selectedCaptionId: keep(state.selectedCaptionId, state.autoCaptions),
      };
      const hasLost = Object.entries(kept).some(
        ([selection, id]) => state[selection as keyof typeof kept] !== id,
      );
      return hasLost ? kept : state;
    }),
  );
  return timeline.subscribe(drop.schedule);
}
