import { REGION_KINDS } from '../../project/regionKinds';
import type { EditorStores } from '../document/editorStores';
import type { EditorSection } from '../document/editorUiStore';
import type { ProjectController } from '../document/lifecycle/projectController';
import { createSettledTask } from '../document/settledTask';
import { dropLost } from '../document/timelineStore';

/** Leaves a section of the settings whose region is no longer selected. */
export function leaveSection({ ui }: Pick<EditorStores, 'ui'>, section: EditorSection): void {
  ui.getState().setActiveEffectSection((shown) => (shown === section ? 'scene' : shown));
}

/** Shows the settings of what is selected now in place of those of what was; others stay open. */
export function followSelection({ ui }: Pick<EditorStores, 'ui'>, section: EditorSection): void {
  ui.getState().setActiveEffectSection((shown) =>
    Object.values(REGION_KINDS).some((kind) => kind.section === shown) ? section : shown,
  );
}

/** Drops the selection of a region that is gone, after an undo or a load; returns the way to stop. */
export function dropLostSelections({ timeline }: Pick<EditorStores, 'timeline'>): () => void {
  const drop = createSettledTask(() => {
    const lost = dropLost(timeline.getState());
    if (Object.keys(lost).length > 0) timeline.setState(lost);
  });
  return timeline.subscribe(drop.schedule);
}

/** A caption without words, as each new one is, stays only while it is selected; returns the way to stop. */
export function dropWordlessCaptions(
  { timeline }: Pick<EditorStores, 'timeline'>,
  makeOwnChange: ProjectController['makeOwnChange'],
): () => void {
  const drop = createSettledTask(() => {
    const { autoCaptions, selectedCaptionId, setAutoCaptions } = timeline.getState();
    const kept = autoCaptions.filter(({ id, text }) => text !== '' || id === selectedCaptionId);
    if (kept.length < autoCaptions.length) makeOwnChange(() => setAutoCaptions(kept));
  });
  return timeline.subscribe(drop.schedule);
}
