/*
 * Builds the parts that edit an open document and joins them over one set of stores. Commands
 * write to the stores, and the projection converts between timeline and recording time for the
 * parts that need both. Creating the controller is separate from following the document: the
 * followers start with connect() and run until the function it returns is called. They set up
 * clips, load telemetry, suggest zooms and drop selections that no longer hold.
 */
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import type { ProjectController } from '../document/lifecycle/projectController';
import { createTimelineProjection, type TimelineProjection } from '../document/timelineProjection';
import { NO_SELECTION } from '../document/timelineStore';
import {
  createSourceAudioPreview,
  type SourceAudioPreview,
} from '../sound/createSourceAudioPreview';
import { createAddAudio } from './addAudioFromFile';
import { type AnnotationCommands, createAnnotationCommands } from './annotationCommands';
import { type AudioCommands, createAudioCommands } from './audioCommands';
import { type AutoCaptionController, createAutoCaptionController } from './autoCaptions';
import { type CaptionCommands, createCaptionCommands } from './captionCommands';
import { type ClipCommands, createClipCommands } from './clipCommands';
import { keepClipsSetUp } from './clipSetup';
import {
  type CursorTelemetryViews,
  createCursorTelemetryViews,
  loadCursorTelemetry,
} from './cursorTelemetry';
import { suggestZoomsForFreshRecording } from './freshRecordingZooms';
import { createPlaybackCommands, type PlaybackCommands } from './playbackCommands';
import { dropLostSelections, dropWordlessCaptions } from './selection';
import { stayInFilm } from './stayInFilm';
import { createZoomCommands, type ZoomCommands } from './zoomCommands';

/** Turns what the user does into edits. Its members stay the same as long as the window lives. */
export interface EditingController {
  readonly cursor: CursorTelemetryViews;
  readonly projection: TimelineProjection;
  readonly audio: SourceAudioPreview;
  readonly playback: PlaybackCommands;
  readonly zoomCommands: ZoomCommands;
  readonly clipCommands: ClipCommands;
  readonly audioCommands: AudioCommands;
  readonly annotationCommands: AnnotationCommands;
  readonly captionCommands: CaptionCommands;
  readonly autoCaption: AutoCaptionController;
  /** Lets the user choose a sound file for the playhead's place. */
  handleAddAudio(wantedTrack?: number): Promise<void>;
  /**
   * An id takes the selection from everything else, while null only clears the annotation's own.
   */
  handleSelectAnnotation(id: string | null): void;
  /**
   * Sets the trigger back to 0 once the suggestion was taken up, so that the same request isn't
   * acted on twice.
   */
  handleAutoSuggestZoomsConsumed(): void;
  /** Starts to follow the document; returns the way to stop. */
  connect(): () => void;
}

export function createEditingController({
  stores,
  projectController,
  notify,
}: {
  stores: EditorStores;
  projectController: Pick<ProjectController, 'makeOwnChange' | 'lifecycle' | 'status' | 'history'>;
  notify: Notify;
}): EditingController {
  const { timeline, ui } = stores;
  // One projection is shared by all parts below, so the playhead, captions and sounds are
  // converted by the same clips.
  const projection = createTimelineProjection(stores);
  const cursor = createCursorTelemetryViews(stores, projection);
  const audio = createSourceAudioPreview({ stores, projection, notify });
  const playback = createPlaybackCommands(stores, projection, audio);
  const audioCommands = createAudioCommands(stores);
  const autoCaption = createAutoCaptionController(
    { stores, notify },
    projectController,
    projection,
  );
  return {
    cursor,
    projection,
    audio,
    playback,
    zoomCommands: createZoomCommands(stores),
    clipCommands: createClipCommands(stores, { notify }),
    audioCommands,
    annotationCommands: createAnnotationCommands(stores),
    captionCommands: createCaptionCommands(stores, projection, playback),
    autoCaption,
    handleAddAudio: createAddAudio({
      stores,
      projection,
      status: projectController.status,
      notify,
      addAudio: audioCommands.handleAudioAdded,
    }),
    handleSelectAnnotation(id) {
      // Spreading false adds nothing, so null leaves a selected zoom or clip alone. The id comes
      // last, or NO_SELECTION could overwrite it.
      timeline.setState({ ...(id !== null && NO_SELECTION), selectedAnnotationId: id });
    },
    handleAutoSuggestZoomsConsumed: () => ui.getState().setAutoSuggestZoomsTrigger(0),
    connect() {
      const stops = [
        keepClipsSetUp(stores, projectController.makeOwnChange),
        loadCursorTelemetry(stores),
        suggestZoomsForFreshRecording(stores, cursor),
        dropLostSelections(stores),
        dropWordlessCaptions(stores, projectController.makeOwnChange),
        stayInFilm(stores, projection),
        audio.connect(),
        autoCaption.connect(),
      ];
      // Ends the followers in the order they were started. The stores and commands remain, as only
      // the following stops.
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}
