import { say } from '../../locales/say';
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import type { ClipRegion } from '../../project/types';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import { takeRegionId } from '../document/regionNumbers';
import { changeClipSpan, changeClipSpeed, deleteClip, splitClipAt } from './clipEdits';
import { selectRegion } from './regionCommands';
import { changeRegion } from './regionEdits';
import { leaveSection } from './selection';

export function createClipCommands(
  { timeline, ui, regionNumbers }: Pick<EditorStores, 'timeline' | 'ui' | 'regionNumbers'>,
  { notify }: { notify: Notify },
) {
  const changeSelected = (change: Partial<ClipRegion>) =>
    timeline
      .getState()
      .setClipRegions((clips) =>
        changeRegion(clips, timeline.getState().selectedClipId, () => change),
      );

  return {
    handleSelectClip(id: string | null) {
      if (id !== null) {
        selectRegion({ timeline, ui }, 'clip', id);
        return;
      }
      timeline.setState({ selectedClipId: null });
      leaveSection({ ui }, 'clip');
    },
    handleClipSplit(timelineMs: number) {
      const split = splitClipAt(timeline.getState(), timelineMs, () =>
        takeRegionId(regionNumbers, 'clip'),
      );
      if (!split) return;
      timeline.setState(split.lists);
      selectRegion({ timeline, ui }, 'clip', split.rightId);
    },
    handleClipSpanChange(id: string, span: TimelineSpan) {
      const changed = changeClipSpan(timeline.getState(), id, span);
      if (changed) timeline.setState(changed);
    },
    handleClipSpeedChange(speed: number) {
      const change = changeClipSpeed(
        timeline.getState(),
        timeline.getState().selectedClipId,
        speed,
      );
      switch (change?.status) {
        case 'changed':
          timeline.setState(change.lists);
          break;
        case 'overlaps-clip':
          notify.warning(say('editor.timeline.speedClipOverlap'));
          break;
        case 'overlaps-zoom':
          notify.warning(say('editor.timeline.speedZoomOverlap'));
          break;
      }
    },
    handleClipMutedChange(muted: boolean) {
      changeSelected({ muted });
    },
    handleClipShowSourceAudioChange(showSourceAudio: boolean) {
      changeSelected({ showSourceAudio });
    },
    handleClipDelete(id: string) {
      // Without any clip there would be no film, and nothing to cut one from.
      if (timeline.getState().clipRegions.length === 1) {
        notify.info(say('editor.timeline.lastClip'));
        return;
      }
      const changed = deleteClip(timeline.getState(), id);
      if (!changed) return;
      timeline.setState(({ selectedClipId }) => ({
        ...changed,
        selectedClipId: selectedClipId === id ? null : selectedClipId,
      }));
      if (timeline.getState().selectedClipId === null) leaveSection({ ui }, 'clip');
    },
  };
}

export type ClipCommands = ReturnType<typeof createClipCommands>;
