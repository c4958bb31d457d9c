/*
 * Puts new zooms, captions, annotations and clip cuts on the timeline. The adders for blocks read
 * the document at the moment of the call, look for a free span and hand it to the matching
 * commands of the editing controller, which make the change; nothing is kept here between calls.
 * Suggested zooms come from the recorded cursor movement instead, either on direct request or when
 * a counter in the ui store asks for them. Where a zoom or caption can't be placed, the user is
 * told.
 */
import { isSingular, say } from '../../locales/say';
import { listFilledSpans } from '../../mediaTiming/film';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import type { EditingController } from '../editing/editingController';
import { suggestZooms } from '../editing/suggestZooms';
import type { TimelineDocument } from './createTimelineDocument';
import {
  findAnnotationSpan,
  findCaptionSpan,
  findZoomSpan,
  isOverCaption,
} from './placement/addBlock';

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
  // The total is 0 until the length of the recording is known, so until then the additions return
  // without a message.
  const hasTimeline = () => document.getTotalMs() > 0;

  const addZoom = (timeMs: number) => {
    if (!hasTimeline()) return;
    const span = findZoomSpan(document.readRoom(), timeMs);
    if (span) {
      editing.zoomCommands.handleZoomAdded(span);
      return;
    }
    notify.error(say('timeline.zoom.cannotPlace'), {
      description: say('timeline.zoom.existsOrNoSpace'),
    });
  };

  const addSuggestedZooms = () => {
    if (!hasTimeline()) return;
    if (appearance.getState().loopCursor) {
      notify.info(say('timeline.zoom.noneWhileLooping'));
      return;
    }
    // Read at each call, so a later request works with the telemetry of that moment.
    const cursorTelemetry = editing.cursor.normalizedCursorTelemetry;
    if (cursorTelemetry.length < 2) {
      notify.info(say('timeline.zoom.noTelemetry'), {
        description: say('timeline.zoom.recordFirst'),
      });
      return;
    }
    const { status, suggestions } = suggestZooms({
      cursorTelemetry,
      film: editing.projection.film,
      zoomRegions: timeline.getState().zoomRegions,
    });
    switch (status) {
      case 'no-telemetry':
        notify.info(say('timeline.zoom.noUsableTelemetry'), {
          description: say('timeline.zoom.notEnoughMovement'),
        });
        break;
      case 'no-interactions':
        notify.info(say('timeline.zoom.noInteractionMoments'), {
          description: say('timeline.zoom.tryRecording'),
        });
        break;
      case 'no-slots':
        notify.info(say('timeline.zoom.noAutoZoomSlots'), {
          description: say('timeline.zoom.dwellPointsOverlap'),
        });
        break;
      case 'ok': {
        // Whatever a suggestion holds besides its focus is passed on as the span.
        for (const { focus, ...span } of suggestions) {
          editing.zoomCommands.handleZoomSuggested(span, focus);
        }
        const count = suggestions.length;
        notify.success(
          isSingular(count)
            ? say('timeline.zoom.addedSuggestion')
            : say('timeline.zoom.addedSuggestions', { count }),
        );
      }
    }
  };

  return {
    addZoom,
    addZoomAtPlayhead: () => addZoom(document.getPlayheadMs()),
    addCaption(timeMs) {
      if (!hasTimeline()) return;
      const room = document.readRoom();
      const span = findCaptionSpan(room, timeMs);
      if (span) {
        editing.captionCommands.handleCaptionAdded(span);
        return;
      }
      // The same room is asked again, so the reason fits the failed search. With no caption at
      // that time, the message goes without a description.
      notify.error(say('timeline.caption.cannotPlace'), {
        description: isOverCaption(room, timeMs) ? say('timeline.caption.exists') : undefined,
      });
    },
    // Without a free span this ends silently, unlike zooms and captions.
    addAnnotation(trackIndex = 0) {
      if (!hasTimeline()) return;
      const playheadMs = document.getPlayheadMs();
      const { film, playedPlace, mapTimelineTimeToSourceTime } = editing.projection;
      // A millisecond of a fast clip holds many of the recording: rounded up, the annotation would begin
      // behind the picture that it is made for.
      const isRoundedUp =
        playedPlace !== null && mapTimelineTimeToSourceTime(playheadMs) > playedPlace.sourceMs;
      // The playhead is rounded to whole milliseconds: 2000.6 becomes 2001. If 2001 maps to a
      // later moment of the recording than the one played, 1 is taken off and the search starts at
      // 2000. At 2000.4 the playhead is already 2000, and nothing is taken off.
      const span = findAnnotationSpan(listFilledSpans(film), playheadMs - Number(isRoundedUp));
      if (span) editing.annotationCommands.handleAnnotationAdded(span, trackIndex);
    },
    splitClip() {
      if (hasTimeline()) editing.clipCommands.handleClipSplit(document.getPlayheadMs());
    },
    suggestZooms: addSuggestedZooms,
    suggestWhenAsked() {
      const answer = () => {
        if (ui.getState().autoSuggestZoomsTrigger === 0) return;
        // Comes before the zooms are added: this runs on every change of the ui store, and a
        // request still standing would be answered again.
        editing.handleAutoSuggestZoomsConsumed();
        addSuggestedZooms();
      };
      // Subscribing reports only later changes, so a request made before this point has to be
      // answered here.
      answer();
      return ui.subscribe(answer);
    },
  };
}
