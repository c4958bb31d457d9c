/*
 * Selects regions in the timeline state and makes the hand edits, a new span or a removal, for
 * kinds that lie over clips. REGION_KINDS tells which state fields belong to a kind, so the same
 * code serves several of them. Both edits go through one helper, which writes the new list and the
 * matching record of cut-off regions in a single state update.
 */
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import {
  type CoveringKindName,
  REGION_KINDS,
  type RegionKindName,
} from '../../project/regionKinds';
import type { Region } from '../../project/types';
import type { EditorStores } from '../document/editorStores';
import { NO_SELECTION, type TimelineState } from '../document/timelineStore';
import { forgetCutOff } from './cutOffRegions';
import { changeSpan } from './regionEdits';

/** Selects one region and nothing else, and shows its settings. */
export function selectRegion(
  { timeline, ui }: Pick<EditorStores, 'timeline' | 'ui'>,
  kind: RegionKindName,
  id: string,
): void {
  const { selection, section } = REGION_KINDS[kind];
  timeline.setState({ ...NO_SELECTION, [selection]: id });
  if (section) ui.getState().setActiveEffectSection(section);
}

/** What the user does by hand to regions that lie over clips. */
export function createRegionCommands(
  { timeline }: Pick<EditorStores, 'timeline'>,
  kind: CoveringKindName,
) {
  const { list, selection } = REGION_KINDS[kind];
  const change = (edit: (regions: Region[]) => Region[]) =>
    timeline.setState((state) => {
      const regions = edit(state[list]);
      const covering = { regions: state[list], kept: state.cutOffRegions[list] };
      // The record is worked out from the list before the edit and the one after it, so both have
      // to come from the same state.
      const kept = forgetCutOff(covering, regions, state.clipRegions);
      return {
        [list]: regions,
        cutOffRegions: { ...state.cutOffRegions, [list]: kept },
      } as Partial<TimelineState>;
    });
  return {
    changeSpan(id: string, span: TimelineSpan, trackIndex?: number) {
      change((regions) => changeSpan(regions, id, span, trackIndex));
    },
    remove(...ids: string[]) {
      const removed = new Set(ids);
      change((regions) => regions.filter(({ id }) => !removed.has(id)));
      // Read after the list has changed. The selection is cleared when it names a removed region;
      // with "a" selected, removing "b" leaves it alone.
      const selected = timeline.getState()[selection];
      if (selected !== null && removed.has(selected)) timeline.setState({ [selection]: null });
    },
  };
}
