import { findBridge } from '../../../../bridge/page';
import type { RecordingSession } from '../../../../bridge/records/recording';
import { say } from '../../../locales/say';
import { deriveFilm } from '../../../mediaTiming/film';
import { normalizeCropRegion } from '../../../project/cropRegion';
import {
  APPEARANCE_FIELDS,
  EXPORT_FIELDS,
  PICTURE_FIELDS,
  TIMELINE_FIELDS,
} from '../../../project/editFields';
import { fileUrlToPath } from '../../../project/fileUrls';
import { DEFAULT_EDITOR_STATE, type EditorState } from '../../../project/normalizeEditorState';
import { pickFields } from '../../../project/pickFields';
import {
  createProjectFile,
  isValidProjectFile,
  readProjectFile,
} from '../../../project/projectFile';
import { resolvePlayableMediaUrl } from '../../../project/resolvePlayableMediaUrl';
import type { WebcamOverlaySettings } from '../../../project/types';
import type { DocumentContext } from '../documentContext';
import { buildPersistedEditorState } from '../projectSnapshot';
import { continueRegionNumbers } from '../regionNumbers';
import { EMPTY_TIMELINE, NO_SELECTION } from '../timelineStore';
import type { SourceSession } from './sourceSession';

/** A recording or video to open as a new document. */
interface BareSource {
  /** A local path. */
  sourcePath: string;
  webcam?: Partial<WebcamOverlaySettings> & { sourcePath: string };
  /** Zooms are suggested for it by themselves. */
  isFreshRecording: boolean;
  /** Left out, the present one stays. */
  session?: RecordingSession | null;
}

/** The source to open for a recording, with its webcam. */
export function recordingToOpen(session: RecordingSession): BareSource {
  const { videoPath, webcamPath, timeOffsetMs = 0, webcamGaps: gaps = [] } = session;
  return {
    sourcePath: fileUrlToPath(videoPath),
    isFreshRecording: true,
    session,
    ...(webcamPath
      ? { webcam: { sourcePath: fileUrlToPath(webcamPath), timeOffsetMs, gaps } }
      : {}),
  };
}

type OpenOutcome = 'opened' | 'refused' | 'superseded';

export interface DocumentOpener {
  /** "refused" when it isn't a project file; nothing has changed then. */
  applyLoadedProject(project: unknown, path: string | null): Promise<OpenOutcome>;
  openBareSource(source: BareSource): Promise<OpenOutcome>;
  /** Empties the document for a new source; the look stays, and the crop of the old one goes. */
  resetSourceScopedEditorState(): void;
}

/** `onOpened` is called at the beginning of the step that shows the new document. */
export function createDocumentOpener(
  { stores, history, notify }: Pick<DocumentContext, 'stores' | 'history' | 'notify'>,
  session: SourceSession,
  onOpened: () => void,
): DocumentOpener {
  const { project, timeline, appearance, ui, exportSettings, parts } = stores;
  const { regionNumbers, automaticEdits, exportSession } = stores;
  let newestOpening = 0;

  const pausePreview = () => {
    try {
      parts.videoPlaybackRef.current?.pause();
    } catch {
      // A failure doesn't matter, because the preview is about to be replaced.
    }
  };

  /**
   * Asks the main process first and then shows everything in one step, so that no save meets a
   * mixture of two documents. When two are being opened, the later one stays.
   */
  const open = async (
    sourcePath: string,
    prepare: () => Promise<void>,
    show: (videoPath: string) => void,
  ): Promise<OpenOutcome> => {
    newestOpening++;
    const opening = newestOpening;
    pausePreview();
    await prepare();
    const videoPath = await resolvePlayableMediaUrl(sourcePath);
    if (opening !== newestOpening) return 'superseded';
    onOpened();
    project.setState({ videoPath, videoSourcePath: sourcePath, windowTitle: null, error: null });
    ui.setState({
      isPlaying: false,
      currentTime: 0,
      playedStretch: null,
      duration: 0,
      // An open crop dialog belongs to the old document: cancelling it would bring back the old
      // crop.
      showCropModal: false,
    });
    // The menu tells of a film that was saved, which is not one of this document.
    const { exportJob, setExportJob } = exportSession.getState();
    if (exportJob.state === 'saved') setExportJob({ state: 'idle' });
    show(videoPath);
    // A film may begin in the middle of its recording.
    const [first] = deriveFilm(timeline.getState()).stretches;
    if (first) ui.setState({ currentTime: first.startMs / 1000, playedStretch: first });
    ui.getState().remountPreview();
    return 'opened';
  };

  const resetSourceScopedEditorState = () => {
    timeline.setState(({ autoCaptionSettings }) => ({
      ...EMPTY_TIMELINE,
      autoCaptionSettings: { ...autoCaptionSettings, enabled: false },
    }));
    appearance.setState(pickFields(DEFAULT_EDITOR_STATE, PICTURE_FIELDS));
    automaticEdits.clipInitializedRef.current = false;
    automaticEdits.autoFullTrackClipIdRef.current = null;
    automaticEdits.autoFullTrackClipEndMsRef.current = null;
    automaticEdits.autoSuggestedVideoPathRef.current = null;
    continueRegionNumbers(regionNumbers, timeline.getState());
    history.resetHistory();
  };

  /** Puts the loaded edit into the stores. It counts as the version that was saved last. */
  const showProject = (
    state: EditorState,
    sourcePath: string,
    path: string | null,
    projectId: string | undefined,
  ) => {
    appearance.setState({
      ...pickFields(state, APPEARANCE_FIELDS),
      zoomMotionBlurTuning: state.zoomMotionBlurTuning,
    });
    timeline.setState({ ...pickFields(state, TIMELINE_FIELDS), ...NO_SELECTION });
    exportSettings.setState(pickFields(state, EXPORT_FIELDS));
    ui.setState({ aspectRatio: state.aspectRatio });
    automaticEdits.clipInitializedRef.current = state.clipRegions.length > 0;
    automaticEdits.autoFullTrackClipIdRef.current = null;
    automaticEdits.autoFullTrackClipEndMsRef.current = null;
    automaticEdits.pendingFreshRecordingAutoZoomPathRef.current = null;
    continueRegionNumbers(regionNumbers, state);
    history.resetHistory();
    project.setState({
      currentProjectPath: path,
      lastSavedSnapshot: createProjectFile(sourcePath, buildPersistedEditorState(state), projectId),
    });
  };

  return {
    resetSourceScopedEditorState,
    async applyLoadedProject(file, path) {
      if (!isValidProjectFile(file)) return 'refused';
      const { videoPath: sourcePath, editor, isTrimmed } = readProjectFile(file);
      const { webcam } = editor;
      let recordingSession: RecordingSession | null = null;
      return open(
        sourcePath,
        async () => {
          const preserveProjectPath = path !== null;
          if (!webcam.sourcePath) {
            await session.setSource(sourcePath, { preserveProjectPath });
            return;
          }
          await session.setSource(sourcePath, {
            webcamPath: webcam.sourcePath,
            timeOffsetMs: webcam.timeOffsetMs,
            webcamGaps: webcam.gaps,
            preserveProjectPath,
          });
          const reply = await findBridge().getCurrentRecordingSession?.();
          if (reply?.success) recordingSession = reply.session;
        },
        () => {
          ui.getState().applySessionPresentation(recordingSession);
          showProject(editor, sourcePath, path, file.projectId);
          if (isTrimmed) notify.warning(say('editor.project.trimmed'));
        },
      );
    },
    openBareSource({ sourcePath, webcam, isFreshRecording, session: recordingSession }) {
      return open(
        sourcePath,
        async () => {},
        (videoPath) => {
          resetSourceScopedEditorState();
          project.setState({
            currentProjectPath: null,
            lastSavedSnapshot: null,
            windowTitle: recordingSession?.windowTitle ?? null,
          });
          const suggestsZooms =
            isFreshRecording && appearance.getState().autoApplyFreshRecordingAutoZooms;
          automaticEdits.pendingFreshRecordingAutoZoomPathRef.current = suggestsZooms
            ? videoPath
            : null;
          appearance.getState().setWebcam((look) => ({
            ...look,
            sourcePath: null,
            timeOffsetMs: 0,
            gaps: [],
            ...webcam,
            enabled: webcam !== undefined,
          }));
          // The crop's settings take it back.
          if (recordingSession?.windowArea) {
            appearance.getState().setCropRegion(normalizeCropRegion(recordingSession.windowArea));
          }
          if (recordingSession !== undefined) {
            ui.getState().applySessionPresentation(recordingSession);
          }
        },
      );
    },
  };
}
