/*
 * Gathers what the preview needs from the editor's stores and controllers, and sends what the
 * preview reports back to them. Values that shape the picture are subscribed to and passed down as
 * props, while the callbacks read or set the stores at the time of the call. The component also
 * decides what follows when playback breaks: it first tries the film again at another address, and
 * only a further break resets the position and warns the user. The player's key holds the video
 * path and the preview version, so a change of either mounts a new player.
 */
import { useState } from 'react';
import { say } from '../../locales/say';
import { breaksOff } from '../../scene/media/breaksOff';
import { toast } from '../../ui/toasts';
import {
  useAppearanceState,
  useEditorStores,
  useEditorUiState,
  useExportSettingsState,
  useProjectState,
  useTimelineState,
} from '../document/EditorStoresProvider';
import { explainUnplayableVideo } from '../document/explainUnplayableVideo';
import {
  useCursorTelemetry,
  useEditingController,
  useProjectController,
  useSourceAudio,
  useTimelineProjection,
} from '../editor/EditorProvider';
import { PreviewPlayer } from './PreviewPlayer';

/** Connects the live preview with the editor's document. */
export function PreviewPlayerBinding() {
  // These are the stores themselves, not their values. Reading them with `getState()` in a
  // callback gives the value of that moment and doesn't make this component render when it
  // changes.
  const { ui, project, parts } = useEditorStores();
  const { zoomCommands, annotationCommands, autoCaption, handleSelectAnnotation } =
    useEditingController();
  const { history } = useProjectController();
  const videoPath = useProjectState((state) => state.videoPath);
  /** The browser has failed to start at some of the places that this film offers for it. */
  const [hardFilm, setHardFilm] = useState<string | null>(null);
  // The whole state is selected, here and for the timeline, so any change in either store renders
  // the player with new props.
  const look = useAppearanceState((state) => state);
  const timeline = useTimelineState((state) => state);
  const previewVersion = useEditorUiState((state) => state.previewVersion);
  const aspectRatio = useEditorUiState((state) => state.aspectRatio);
  const exportSettings = useExportSettingsState((state) => state);
  // Null or undefined leaves the choice to the look's own `showCursor`. False is an override like
  // true, which is why `??` and not `||` joins the two below.
  const sessionShowCursor = useEditorUiState((state) => state.sessionShowCursorOverride);
  const previewVolume = useEditorUiState((state) => state.previewVolume);
  // This gain is multiplied by the preview volume: a gain of 0.5 at a volume of 0.8 plays the
  // recording at 0.4. A muted source or clip gives 0, whatever the slider says.
  const videoGain = useSourceAudio((audio) =>
    audio.shouldMutePreviewVideo || audio.isCurrentClipMuted ? 0 : audio.embeddedSourcePreviewGain,
  );
  const zoomRegions = useTimelineProjection((projection) => projection.effectiveZoomRegions);
  const film = useTimelineProjection((projection) => projection.film);
  const annotationRegions = useTimelineProjection(
    (projection) => projection.effectiveAnnotationRegions,
  );
  const cursorTelemetry = useCursorTelemetry((cursor) => cursor.effectiveCursorTelemetry);

  return (
    <PreviewPlayer
      // Another recording, or a document opened anew, gets a preview of its own.
      key={`${videoPath ?? 'no-video'}:${previewVersion}:inline`}
      ref={parts.videoPlaybackRef}
      videoPath={videoPath && hardFilm === videoPath ? `${videoPath}&keys=real` : (videoPath ?? '')}
      webcamVideoPath={look.webcam.sourcePath ? look.resolvedWebcamVideoUrl : null}
      aspectRatio={aspectRatio}
      exportSettings={exportSettings}
      volume={previewVolume * videoGain}
      look={look}
      zoomRegions={zoomRegions}
      film={film}
      annotationRegions={annotationRegions}
      autoCaptions={timeline.autoCaptions}
      autoCaptionSettings={timeline.autoCaptionSettings}
      selectedZoomId={timeline.selectedZoomId}
      selectedAnnotationId={timeline.selectedAnnotationId}
      cursorTelemetry={cursorTelemetry}
      showCursor={sessionShowCursor ?? look.showCursor}
      getStartTime={() => ui.getState().currentTime}
      onDurationChange={ui.getState().setDuration}
      onPreviewReadyChange={ui.getState().setIsPreviewReady}
      onTimeUpdate={(currentTime, playedStretch) => ui.setState({ currentTime, playedStretch })}
      onPlayStateChange={ui.getState().setIsPlaying}
      onError={project.getState().setError}
      // A media element that has failed plays nothing any more.
      onBreak={async () => {
        // The state is cleared before the remount, so that the new player doesn't find a stretch
        // or a running state left by the failed one. The remount is needed even though the address
        // may change, as `hardFilm` is no part of the key.
        ui.setState({ playedStretch: null, isPlaying: false });
        ui.getState().remountPreview();
        // The first break of a film only stores its path, which adds `&keys=real` to the address.
        // The position stays, so the new player opens where the old one failed, and no message
        // appears. If the same film breaks again, the position goes to 0 and the user is told. As
        // the path is stored and not a flag, another recording starts with its plain address.
        if (hardFilm !== videoPath) {
          setHardFilm(videoPath);
          return;
        }
        // The edit of what the file holds goes on.
        ui.setState({ currentTime: 0 });
        // If the check itself fails, the file isn't called incomplete and the message gives a
        // decoding error as the reason.
        const isIncomplete = await breaksOff(videoPath!).catch(() => false);
        const message = isIncomplete
          ? say('editor.messages.incompleteVideo')
          : say('editor.messages.videoNotLoaded', { reason: say('editor.messages.decodeError') });
        toast.warning(message, { id: message });
      }}
      onUnplayable={async (message) => {
        const explanation = await explainUnplayableVideo(project.getState().videoSourcePath ?? '');
        // Another recording may have been opened while the explanation was awaited. The path from
        // this render is compared with the current one, so that a late answer doesn't put an error
        // on the wrong film.
        if (project.getState().videoPath === videoPath) {
          project.getState().setError(explanation ?? message);
        }
      }}
      onWarning={(message) => toast.warning(message, { id: message })}
      onSelectZoom={zoomCommands.handleSelectZoom}
      onZoomFocusChange={zoomCommands.handleZoomFocusChange}
      onSelectAnnotation={handleSelectAnnotation}
      // The words that are there are selected, so that typing replaces them.
      onEditAnnotation={() => {
        parts.annotationTextRef.current?.focus();
        parts.annotationTextRef.current?.select();
      }}
      // As a step of its own, an undo would select it again, only to lose it again.
      onSelectedAnnotationGone={() => history.amend(() => handleSelectAnnotation(null))}
      onAnnotationPositionChange={annotationCommands.handleAnnotationPositionChange}
      onAnnotationSizeChange={annotationCommands.handleAnnotationSizeChange}
      onCaptionTyped={project.getState().setHasTypedText}
      onEditAutoCaption={autoCaption.handleSaveAutoCaptionEdit}
    />
  );
}
