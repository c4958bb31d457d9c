import type { StoreApi } from 'zustand/vanilla';
import type { AutoCaptionProgress } from '../../../bridge/records/captions';
import type { RecordingSession } from '../../../bridge/records/recording';
import type { FilmStretch } from '../../mediaTiming/film';
import type { KindSection } from '../../project/regionKinds';
import type { CropRegion } from '../../project/types';
import type { AppearanceState } from './appearanceStore';
import type { EditorPreferences } from './editorPreferences';
import { createValueStore, type ValueState } from './valueStore';

/** The side rail's sections, then those that a selection shows. */
export type EditorSection =
  | 'voiceover'
  | 'article'
  | 'scene'
  | 'cursor'
  | 'webcam'
  | 'captions'
  | 'settings'
  | 'extensions'
  | KindSection;

/** The names of sections that have become part of "scene". */
type MergedSection = 'frame' | 'crop';

/** What the editor shows and plays; nothing of it is saved with the project. */
interface EditorUiValues {
  /** "" until it is known. */
  appPlatform: string;
  isPlaying: boolean;
  /** Seconds of the recording, as `duration`. */
  currentTime: number;
  duration: number;
  /** Where the film was at that time: it may show the same footage several times. */
  playedStretch: FilmStretch | null;
  /** What the open recording says about drawing a cursor; null leaves it to the user's setting. */
  sessionShowCursorOverride: boolean | null;
  sessionNativeCaptureUnavailable: boolean;
  nativeCaptureUnavailableModalOpen: boolean;
  whisperExecutablePath: string | null;
  whisperModelPath: string | null;
  downloadedWhisperModelPath: string | null;
  whisperModelDownloadStatus: 'idle' | 'downloading' | 'downloaded' | 'error';
  /** 0 to 100. */
  whisperModelDownloadProgress: number;
  isGeneratingCaptions: boolean;
  /** The progress of the captions; null until there is one. */
  captionProgress: AutoCaptionProgress | null;
  /** Captions were asked for, but the program that listens has to be built first. */
  isCaptionRuntimeMissing: boolean;
  previewVolume: number;
  aspectRatio: string;
  activeEffectSection: EditorSection;
  showCropModal: boolean;
  /** Raised to build the preview anew. */
  previewVersion: number;
  isPreviewReady: boolean;
  /** Raised to let the timeline suggest zooms once. */
  autoSuggestZoomsTrigger: number;
}

interface EditorUiActions {
  setActiveEffectSection(
    section:
      | EditorSection
      | MergedSection
      | ((previous: EditorSection) => EditorSection | MergedSection),
  ): void;
  applySessionPresentation(session: RecordingSession | null): void;
  /** After the user's choice, the recording's own value no longer counts. */
  handleShowCursorChange(isShown: boolean): void;
  remountPreview(): void;
  handleOpenCropEditor(): void;
  handleCloseCropEditor(): void;
  handleCancelCropEditor(): void;
}

export type EditorUiState = Omit<ValueState<EditorUiValues>, keyof EditorUiActions> &
  EditorUiActions;

/** Whether the cursor is drawn, in the preview as in an export. */
export function isCursorShown(
  ui: Pick<EditorUiValues, 'sessionShowCursorOverride'>,
  appearance: Pick<AppearanceState, 'showCursor'>,
): boolean {
  return ui.sessionShowCursorOverride ?? appearance.showCursor;
}

/** Half a percent is the least that counts as cropped. */
export function isCropped({ x, y, width, height }: CropRegion): boolean {
  return [x, y, 1 - x - width, 1 - y - height].some((inset) => Math.round(inset * 100) > 0);
}

export function createEditorUiStore(
  preferences: Pick<
    EditorPreferences,
    'aspectRatio' | 'whisperExecutablePath' | 'whisperModelPath'
  >,
  appearance: StoreApi<AppearanceState>,
): StoreApi<EditorUiState> {
  const isMac = typeof navigator !== 'undefined' && /mac/i.test(navigator.platform);
  const store = createValueStore<EditorUiValues>({
    appPlatform: isMac ? 'darwin' : '',
    isPlaying: false,
    currentTime: 0,
    playedStretch: null,
    duration: 0,
    sessionShowCursorOverride: null,
    sessionNativeCaptureUnavailable: false,
    nativeCaptureUnavailableModalOpen: false,
    whisperExecutablePath: preferences.whisperExecutablePath,
    whisperModelPath: preferences.whisperModelPath,
    downloadedWhisperModelPath: null,
    whisperModelDownloadStatus: preferences.whisperModelPath ? 'downloaded' : 'idle',
    whisperModelDownloadProgress: 0,
    isGeneratingCaptions: false,
    captionProgress: null,
    isCaptionRuntimeMissing: false,
    previewVolume: 1,
    aspectRatio: preferences.aspectRatio,
    activeEffectSection: 'voiceover',
    showCropModal: false,
    previewVersion: 0,
    isPreviewReady: false,
    autoSuggestZoomsTrigger: 0,
  }) as unknown as StoreApi<EditorUiState>;
  const { setState, getState } = store;
  let cropBeforeEditing: CropRegion | null = null;
  const actions: EditorUiActions = {
    setActiveEffectSection(update) {
      const section =
        typeof update === 'function' ? update(getState().activeEffectSection) : update;
      setState({
        activeEffectSection: section === 'frame' || section === 'crop' ? 'scene' : section,
      });
    },
    applySessionPresentation(session) {
      const isUnavailable = session?.nativeCaptureUnavailable === true;
      setState({
        sessionShowCursorOverride: session?.hideOverlayCursorByDefault ? false : null,
        sessionNativeCaptureUnavailable: isUnavailable,
        nativeCaptureUnavailableModalOpen: isUnavailable,
      });
    },
    handleShowCursorChange(isShown) {
      setState({ sessionShowCursorOverride: null });
      appearance.getState().setShowCursor(isShown);
    },
    remountPreview() {
      setState(({ previewVersion }) => ({
        isPreviewReady: false,
        previewVersion: previewVersion + 1,
      }));
    },
    handleOpenCropEditor() {
      cropBeforeEditing = appearance.getState().cropRegion;
      setState({ showCropModal: true });
    },
    handleCloseCropEditor: () => setState({ showCropModal: false }),
    handleCancelCropEditor() {
      if (cropBeforeEditing) appearance.getState().setCropRegion(cropBeforeEditing);
      setState({ showCropModal: false });
    },
  };
  setState(actions);
  return store;
}
