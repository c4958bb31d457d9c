import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import { activeAnnotationsAt } from '../../scene/annotations/annotationPlacement';
import type { EditorStores } from '../document/editorStores';
import type { EditingController } from '../editing/editingController';
import { annotationTrackFromRowId, audioTrackFromRowId } from './items/rowIds';
import type { TimelineItem } from './items/timelineItems';

interface BlockCommand {
  select(id: string | null): void;
  changeSpan(id: string, span: TimelineSpan, rowId: string): void;
}

interface RemovableBlockCommand extends BlockCommand {
  remove(...ids: string[]): void;
}

/** The commands of the document for each kind of block. */
export type BlockCommands = Record<
  Exclude<TimelineItem['variant'], 'clip'>,
  RemovableBlockCommand
> & {
  /** A clip takes everything that lies over it along, so only its settings offer to delete it. */
  clip: BlockCommand;
};

export function createBlockCommands(
  stores: Pick<EditorStores, 'ui' | 'timeline' | 'appearance'>,
  editing: EditingController,
): BlockCommands {
  const { projection, zoomCommands, clipCommands } = editing;
  const { annotationCommands, audioCommands, captionCommands } = editing;

  /**
   * Selecting a zoom shows its frame over the picture, so the picture must be one of that moment.
   */
  const showZoom = (id: string | null) => {
    const zoom = stores.timeline.getState().zoomRegions.find((region) => region.id === id);
    if (!zoom) return;
    const playheadMs = 1000 * projection.timelinePlayheadTime;
    if (zoom.startMs <= playheadMs && playheadMs <= zoom.endMs) return;
    const isZoomedInMs = zoom.startMs + stores.appearance.getState().zoomInDurationMs;
    editing.playback.handleTimelineSeek(
      Math.min(isZoomedInMs, (zoom.startMs + zoom.endMs) / 2) / 1000,
    );
  };

  /** The preview lets go of an annotation that it doesn't show, so the playhead is brought to it first. */
  const selectAnnotation = (id: string | null) => {
    const isIt = (annotation: { id: string }) => annotation.id === id;
    const { playedPlace: place, effectiveAnnotationRegions: inFilm } = projection;
    const isShown =
      place && activeAnnotationsAt(inFilm[place.stretch.passage]!, place.sourceMs).some(isIt);
    const annotation = stores.timeline.getState().annotationRegions.find(isIt);
    if (annotation && !isShown && inFilm.flat().some(isIt)) {
      // Not to its very edge, which rounding could miss.
      editing.playback.handleTimelineSeek((annotation.startMs + 1) / 1000);
    }
    editing.handleSelectAnnotation(id);
  };

  return {
    zoom: {
      select(id) {
        zoomCommands.handleSelectZoom(id);
        showZoom(id);
      },
      changeSpan: (id, span) => zoomCommands.handleZoomSpanChange(id, span),
      remove: zoomCommands.handleZoomDelete,
    },
    clip: {
      select: clipCommands.handleSelectClip,
      changeSpan: clipCommands.handleClipSpanChange,
    },
    annotation: {
      select: selectAnnotation,
      changeSpan(id, span, rowId) {
        annotationCommands.handleAnnotationSpanChange(id, span, annotationTrackFromRowId(rowId));
        // The preview deselects an annotation that isn't under the playhead any more, and the next
        // key would do nothing. Selecting the annotation brings the playhead to it.
        selectAnnotation(id);
      },
      remove: annotationCommands.handleAnnotationDelete,
    },
    audio: {
      select: audioCommands.handleSelectAudio,
      changeSpan: (id, span, rowId) =>
        audioCommands.handleAudioSpanChange(id, span, audioTrackFromRowId(rowId)),
      remove: audioCommands.handleAudioDelete,
    },
    caption: {
      select: captionCommands.handleSelectCaption,
      changeSpan: captionCommands.handleCaptionSpanChange,
      remove(...ids) {
        for (const id of ids) captionCommands.handleCaptionDelete(id);
      },
    },
  };
}
