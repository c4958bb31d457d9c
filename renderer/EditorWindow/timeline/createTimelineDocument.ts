import { findEndOfSound } from '../../mediaTiming/film';
import type { EditorStores } from '../document/editorStores';
import type { ClipEditLists } from '../editing/clipEdits';
import type { EditingController } from '../editing/editingController';
import { createTimelineItemsReader, type TimelineItems } from './items/timelineItems';
import type { Material } from './placement/resizeBlock';
import type { PlacementRoom } from './placement/resolveDragSpan';

/** The document as the timeline sees it. All times are timeline milliseconds. */
export interface TimelineDocument {
  /** 0 while it isn't known. */
  getTotalMs(): number;
  getPlayheadMs(): number;
  readItems(): TimelineItems;
  readRoom(): PlacementRoom;
  /** Of the recording, and of an added sound when that is what is asked about. */
  readMaterial(itemId: string): Material;
  readLists(): ClipEditLists;
}

export function createTimelineDocument(
  { timeline, ui }: Pick<EditorStores, 'timeline' | 'ui'>,
  { projection, audio }: Pick<EditingController, 'projection' | 'audio'>,
): TimelineDocument {
  const readList = createTimelineItemsReader();
  const document: TimelineDocument = {
    getTotalMs() {
      const { timelineDuration } = projection;
      // The clips of a project are there first, but may end before the recording does.
      const isKnown = ui.getState().duration > 0 && Number.isFinite(timelineDuration);
      return isKnown ? Math.round(1000 * timelineDuration) : 0;
    },
    getPlayheadMs: () => Math.round(1000 * projection.timelinePlayheadTime),
    readItems: () =>
      readList({
        ...timeline.getState(),
        autoCaptions: projection.effectiveCaptionRegions,
      }),
    readRoom: () => ({ items: document.readItems(), totalMs: document.getTotalMs() }),
    readMaterial(itemId) {
      const sound = timeline.getState().audioRegions.find(({ id }) => id === itemId);
      const soundMs = sound ? Math.floor(1000 * audio.getAddedSoundDuration(sound)) : 0;
      return {
        sourceDurationMs: Math.round(1000 * ui.getState().duration),
        soundLengthMs:
          sound && soundMs > 0
            ? findEndOfSound(projection.film, sound.startMs, soundMs) - sound.startMs
            : 0,
      };
    },
    readLists: timeline.getState,
  };
  return document;
}
