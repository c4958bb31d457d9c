import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import type { EditingController } from '../editing/editingController';
import { suggestZoomsForTimeline } from '../editing/suggestZooms';
import type { TimelineDocument } from './createTimelineDocument';
import { findAnnotationSpan, findCaptionSpan, findZoomSpan } from './placement/addBlock';

/** What is put on the timeline. */
export interface TimelineAdditions {
  addZoom(timeMs: number): void;
  addZoomAtPlayhead(): void;
  addCaption(timeMs: number): void;
  addAnnotation(trackIndex?: number): void;
  splitClip(): void;
  suggestZooms(): void;
  /** Suggests zooms whenever the editor asks for it; returns the way to stop. */
  suggestWhenAsked(): () => void;
}

export function createTimelineAdditions({
  stores: { timeline, ui, appearance },
  editing,
  document,
  notify,
}: {
  stores: EditorStores;
  editing: EditingController;
  document: TimelineDocument;
  notify: Notify;
}): TimelineAdditions {
  const hasTimeline = () => document.getTotalMs() > 0;

  const addZoom = (timeMs: number) => {
    if (!hasTimeline()) return;
    const span = findZoomSpan(document.readRoom(), timeMs);
    if (span) {
      editing.zoomCommands.handleZoomAdded(span);
      return;
    }
    notify.error('Cannot place zoom here', {
      description:
        'Zoom already exists here or there is not enough room before the next zoom or clip end.',
    });
  };

  const suggestZooms = () => {
    if (!hasTimeline()) return;
    if (appearance.getState().loopCursor) {
      notify.info('Suggested zooms are unavailable while cursor looping is enabled.');
      return;
    }
    const cursorTelemetry = editing.cursor.normalizedCursorTelemetry;
    if (cursorTelemetry.length < 2) {
      notify.info('No cursor telemetry available', {
        description: 'Record a screencast first to generate cursor-based suggestions.',
      });
      return;
    }
    const { clipRegions, zoomRegions } = timeline.getState();
    const { status, suggestions } = suggestZoomsForTimeline({
      cursorTelemetry,
      sourceDurationMs: Math.round(1000 * ui.getState().duration),
      clipRegions,
      zoomRegions,
    });
    switch (status) {
      case 'no-telemetry':
        notify.info('No usable cursor telemetry', {
          description: 'The recording does not include enough cursor movement data.',
        });
        break;
      case 'no-interactions':
        notify.info('No clear interaction moments found', {
          description: 'Try a recording with pauses or clicks around important actions.',
        });
        break;
      case 'no-slots':
        notify.info('No auto-zoom slots available', {
          description: 'Detected dwell points overlap existing zoom regions.',
        });
        break;
      case 'ok': {
        for (const { focus, ...span } of suggestions) {
          editing.zoomCommands.handleZoomSuggested(span, focus);
        }
        const plural = suggestions.length === 1 ? '' : 's';
        notify.success(`Added ${suggestions.length} interaction-based zoom suggestion${plural}`);
      }
    }
  };

  return {
    addZoom,
    addZoomAtPlayhead: () => addZoom(document.getPlayheadMs()),
    addCaption(timeMs) {
      const span = findCaptionSpan(document.readRoom(), timeMs);
      if (span) editing.captionCommands.handleCaptionAdded(span);
    },
    addAnnotation(trackIndex = 0) {
      if (!hasTimeline()) return;
      const span = findAnnotationSpan(document.getTotalMs(), document.getPlayheadMs());
      editing.annotationCommands.handleAnnotationAdded(span, trackIndex);
    },
    splitClip() {
      if (hasTimeline()) editing.clipCommands.handleClipSplit(document.getPlayheadMs());
    },
    suggestZooms,
    suggestWhenAsked() {
      const answer = () => {
        if (ui.getState().autoSuggestZoomsTrigger === 0) return;
        editing.handleAutoSuggestZoomsConsumed();
        suggestZooms();
      };
      answer();
      return ui.subscribe(answer);
    },
  };
}
