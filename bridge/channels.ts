import { as, type CamelCase, camelCase, event, oneWay, request, sync } from './channelTypes';
import type {
  AutoCaptionProgress,
  AutoCaptionRequest,
  AutoCaptionResult,
  FilePickResult,
  VideoFilePickResult,
  WhisperModelDownloadProgress,
  WhisperModelStatus,
} from './records/captions';
import type {
  AccountProfile,
  AccountState,
  BackgroundJob,
  CloudResult,
  LiveTranscript,
  LiveTranscriptionToken,
  Playlist,
  ProjectLink,
  RecordingFinishedPayload,
  StudioProject,
  UploadProgress,
  UploadRequest,
  VoiceCatalog,
  Wallet,
} from './records/cloud';
import type {
  ArticleChatReply,
  ArticleDownloadFormat,
  ArticleExportFormat,
  InstructionArticle,
  InstructionsDocument,
  SpeechOptions,
} from './records/cloudDocuments';
import type { SystemCursorAssetsReply } from './records/cursorAssets';
import type { ExportHardwareInfo, NativeExportCapabilities } from './records/exportHardware';
import type { FilmMotion } from './records/filmMotion';
import type { IpcResult } from './records/ipcResult';
import type { Locale } from './records/locale';
import type { MicrophoneSidecarMetadata } from './records/microphoneSidecar';
import type {
  AudioMuxOptions,
  CaptionSidecarPayload,
  ExportSaveResult,
  FinalizeExportPayload,
  MuxedExportResult,
  NativeFrameBatchWriteRequest,
  NativeFrameWriteRequest,
  NativeFrameWriteResult,
  NativeVideoExportResult,
  NativeVideoExportStartOptions,
  NativeVideoExportStartResult,
  StoredFrames,
} from './records/nativeExport';
import type {
  AccessibilityPermissionReply,
  ScreenRecordingPermissionReply,
} from './records/permissions';
import type {
  ChooseRecordingsDirectoryReply,
  CurrentVideoOptions,
  ProjectData,
  ProjectLibraryListing,
  ProjectLoadResult,
  ProjectSaveMode,
  ProjectSaveResult,
  RecordingsDirectoryReply,
} from './records/projects';
import type {
  AudioFallbackPaths,
  CaptureSource,
  CaptureSourceQuery,
  CursorTelemetryReply,
  CursorTelemetrySample,
  CursorType,
  NativeCaptureDiagnostics,
  NativeRecordingOptions,
  NativeRecordingResumeResult,
  NativeRecordingStartResult,
  NativeRecordingStopOptions,
  RecordingEnd,
  RecordingInterruption,
  RecordingSession,
  RecordingStateChange,
  StoredRecordingResult,
  WebcamTiming,
} from './records/recording';
import type {
  ActiveCountdownReply,
  AppSettingReply,
  BrowserMicrophoneProfileConfig,
  CountdownDelayReply,
  CountdownResult,
  RecordingPreferences,
  RecordingPreferencesReply,
} from './records/settings';
import type {
  NativeStaticLayoutProgress,
  NativeStaticLayoutRequest,
  NativeStaticLayoutResult,
} from './records/staticLayoutExport';
import type { TakeEncoderOptions, TakePart } from './records/takeEncoder';
import type {
  ExperimentalUpdatesReply,
  UpdateCheckReply,
  UpdateStatusSummary,
  UpdateToastPayload,
} from './records/updates';
import type { VideoSourceMetadata } from './records/videoMetadata';

/**
 * Every named channel between the pages and the main process, once: its kind, what travels on it
 * and, where the rule (lower camel case of the name) doesn't give it, the name of its bridge member.
 * Both ends take their types from here.
 */
export const channels = {
  // Launch-bar window
  'hud-overlay-set-ignore-mouse': oneWay<[ignore: boolean]>(),
  /** No page calls it. */
  'hud-overlay-set-source-selection-active': oneWay<[active: boolean]>(),
  /** No page calls it. */
  'hud-overlay-drag': oneWay<[phase: 'start' | 'move' | 'end', screenX: number, screenY: number]>(),
  'hud-overlay-hide': oneWay<[]>(),
  /** True when a recording is on its way, and again when it begins. */
  'hud-overlay-keep-in-view': oneWay<[isNeeded: boolean]>(),
  'hud-overlay-close': oneWay<[]>(),
  /**
   * The recording is handed over. The launch bar closes; a new one takes its place if the user has called
   * for it meanwhile.
   */
  'hud-overlay-done': oneWay<[]>(),
  'hud-overlay-renderer-ready': oneWay<[]>(),
  'hud-overlay-shown': event(),
  'get-hud-overlay-capture-protection': request<
    [],
    { success: true; supported: boolean; enabled: boolean }
  >(),
  'get-hud-overlay-mouse-passthrough-supported': request<
    [],
    { success: true; supported: boolean }
  >(),
  'set-hud-overlay-capture-protection': request<
    [enabled: boolean],
    { success: true; enabled: boolean }
  >(),

  // Application assets and local files
  'get-asset-base-path': request<[], string | null>(),
  'list-asset-directory': request<[folder?: string], IpcResult<{ files: string[] }>>(),
  'read-local-file': request<[path: string], IpcResult<{ data: Uint8Array }>>(),
  /** Keeps a picture that the user has chosen as a file of the program's own. */
  'keep-picture': request<[data: Uint8Array], IpcResult<{ path: string }>>(),
  'generate-wallpaper-thumbnail': request<[path: string], IpcResult<{ data: Uint8Array }>>(),

  // Permissions and links
  'open-external-url': request<[url: string], IpcResult>(),
  'get-accessibility-permission-status': request<[], AccessibilityPermissionReply>(),
  'request-accessibility-permission': request<[], AccessibilityPermissionReply>(),
  'get-screen-recording-permission-status': request<[], ScreenRecordingPermissionReply>(),
  'open-screen-recording-preferences': request<[], IpcResult>(),
  'open-accessibility-preferences': request<[], IpcResult>(),

  // Updates
  'install-downloaded-update': request<[], IpcResult>(),
  'download-available-update': request<[installAfterDownload?: boolean], IpcResult>(),
  'defer-downloaded-update': request<[delayMs?: number], IpcResult>(),
  'dismiss-update-toast': request<[], IpcResult>(),
  /** No page calls it. */
  'skip-update-version': request<[], IpcResult>(),
  'get-current-update-toast-payload': request<[], UpdateToastPayload | null>(),
  /** No page calls it. */
  'get-update-status-summary': request<[], UpdateStatusSummary>(),
  /** No page calls it. */
  'get-experimental-updates-enabled': request<[], boolean>(),
  /** No page calls it. */
  'set-experimental-updates-enabled': request<[enabled: boolean], ExperimentalUpdatesReply>(),
  /** No page calls it. */
  'preview-update-toast': request<[], { success: boolean }>(),
  'check-for-app-updates': request<[], UpdateCheckReply>(),
  'update-toast-state': as('onUpdateToastStateChanged', event<UpdateToastPayload | null>()),
  /** Never sent. */
  'update-ready-toast': event<UpdateToastPayload>(),

  // Menu and tray commands
  'menu-load-project': event(),
  'menu-save-project': event(),
  'menu-save-project-as': event(),
  'stop-recording-from-tray': event(),

  // Application, settings and countdown
  'app:getVersion': as('getAppVersion', request<[], string>()),
  'get-platform': request<[], NodeJS.Platform>(),
  /** Has no handler. */
  'get-linux-window-system': request<[], never>(),
  'hide-cursor': as('hideOsCursor', request<[], { success: boolean }>()),
  'get-shortcuts': request<[], unknown>(),
  'save-shortcuts': request<[shortcuts: unknown], IpcResult>(),
  'announcements:get': as('getAnnouncements', request<[], unknown>()),
  'get-recording-preferences': request<[], RecordingPreferencesReply>(),
  'set-recording-preferences': request<[patch: Partial<RecordingPreferences>], IpcResult>(),
  'get-recording-audio-lab-config': request<[], BrowserMicrophoneProfileConfig>(),
  'get-countdown-delay': request<[], CountdownDelayReply>(),
  'set-countdown-delay': request<[seconds: number], IpcResult>(),
  'start-countdown': request<[seconds: number], CountdownResult>(),
  'cancel-countdown': request<[], { success: true }>(),
  'get-active-countdown': request<[], ActiveCountdownReply>(),
  'countdown-tick': event<number>(),
  'app-settings:get': as('getAppSetting', sync<[key: string], AppSettingReply>()),
  'app-settings:set': as(
    'setAppSetting',
    sync<[key: string, value: unknown], { success: boolean }>(),
  ),

  // Editor close guard and windows
  'set-has-unsaved-changes': oneWay<[hasUnsavedChanges: boolean]>(),
  /** Tells that the editor's page is exporting a video, or keeps one that isn't saved yet. */
  'set-has-unfinished-export': oneWay<[hasUnfinishedExport: boolean]>(),
  /** Tells that the editor's page makes a small copy of an edit, whose files it has to read. */
  'set-is-copying-edit': oneWay<[isCopyingEdit: boolean]>(),
  'set-film-motion': oneWay<[motion: FilmMotion]>(),
  'request-save-before-close': event(),
  'hold-autosave': event<boolean>(),
  'save-before-close-done': as(null, oneWay<[saved: boolean]>()),
  'set-ui-language': oneWay<[locale: Locale]>(),
  /** No page listens to it. */
  'main-process-message': as(null, event<string>()),
  'quillary:open-home': request<[], void>(),
  'quillary:show-recorder': request<[], void>(),

  // Capture sources and recording
  'get-sources': request<[query?: CaptureSourceQuery], CaptureSource[]>(),
  'switch-to-editor': request<[], void>(),
  'open-source-selector': request<[], void>(),
  /**
   * True where the desktop itself asks what to record, so that the launch bar has nothing to offer.
   */
  'get-desktop-asks-for-source': request<[], boolean>(),
  'select-source': request<[source: CaptureSource], CaptureSource>(),
  'show-source-highlight': request<[source: CaptureSource], { success: boolean }>(),
  'get-selected-source': request<[], CaptureSource | null>(),
  'start-native-screen-recording': request<
    [source: CaptureSource, options: NativeRecordingOptions],
    NativeRecordingStartResult
  >(),
  'stop-native-screen-recording': request<
    [options?: NativeRecordingStopOptions],
    StoredRecordingResult
  >(),
  'recover-native-screen-recording': request<[], StoredRecordingResult>(),
  'get-last-native-capture-diagnostics': request<
    [],
    { success: true; diagnostics: NativeCaptureDiagnostics | null }
  >(),
  'pause-native-screen-recording': request<[], IpcResult>(),
  'resume-native-screen-recording': request<[], NativeRecordingResumeResult>(),
  'pause-cursor-capture': request<[epochMs: number], { success: true }>(),
  'resume-cursor-capture': request<[epochMs: number], { success: true }>(),
  /** No page calls it. */
  'start-ffmpeg-recording': request<[source: CaptureSource], IpcResult>(),
  /** No page calls it. */
  'stop-ffmpeg-recording': request<[], StoredRecordingResult>(),
  /** Takes a whole recording. No page calls it. */
  'store-recorded-video': request<[data: Uint8Array, fileName: string], StoredRecordingResult>(),
  /** Takes a recording while it is made, each part after the one before. */
  'append-recorded-video': request<
    [data: Uint8Array, fileName: string, webcam?: WebcamTiming],
    StoredRecordingResult
  >(),
  'end-recorded-video': request<[fileName: string, end: RecordingEnd], StoredRecordingResult>(),
  /** Starts x264 for what a page records. It ends with the page. */
  'take-encoder-open': request<[options: TakeEncoderOptions], IpcResult<{ encoderId: string }>>(),
  /**
   * Puts a part into a file of the recordings folder, where it is an unfinished recording. Answered
   * when the frames have been read.
   */
  'take-encoder-add': request<[encoderId: string, fileName: string, part: TakePart], IpcResult>(),
  /**
   * Nothing more comes. What was recorded beyond the take's end is left out. Answered when all is in
   * the file, and whether there is anything.
   */
  'take-encoder-finish': request<
    [encoderId: string, durationMs: number],
    IpcResult<{ hasData: boolean }>
  >(),
  'take-encoder-close': request<[encoderId: string], IpcResult>(),
  'store-microphone-sidecar': request<
    [data: Uint8Array, videoPath: string, metadata?: MicrophoneSidecarMetadata],
    IpcResult<{ path: string }>
  >(),
  /** No page calls it. */
  'get-recorded-video-path': request<[], IpcResult<{ path: string }>>(),
  /** Whether a recording could be written now. */
  'check-recordings-folder': request<[], IpcResult<{ path: string }>>(),
  /** The paths of recordings that were cut short, newest first. */
  'get-rescued-recordings': request<[], string[]>(),
  /** For one that the user has been told of and doesn't open. */
  'forget-rescued-recording': request<[path: string], void>(),
  /** `startedAt` is when the first picture came, by the page's clock. */
  'set-recording-state': request<[recording: boolean, startedAt?: number], void>(),
  /** Has no handler. */
  'set-cursor-scale': request<[scale: number], never>(),
  'get-cursor-telemetry': request<[videoPath?: string | null], CursorTelemetryReply>(),
  /** No page calls it. */
  'set-cursor-telemetry': request<
    [videoPath: string | null | undefined, samples: CursorTelemetrySample[]],
    CursorTelemetryReply
  >(),
  /** No page calls it. */
  'get-system-cursor-assets': request<[], SystemCursorAssetsReply>(),
  'get-video-audio-fallback-paths': request<
    [videoPath: string],
    { success: boolean; error?: string } & AudioFallbackPaths
  >(),
  'is-native-windows-capture-available': request<[], { available: boolean }>(),
  'mux-native-windows-recording': request<[expectedDurationMs?: number], StoredRecordingResult>(),
  'selected-source-changed': event<CaptureSource>(),
  /** No page listens to it. */
  'recording-state-changed': event<RecordingStateChange>(),
  'recording-interrupted': event<RecordingInterruption>(),
  /** True when it was unplugged: the recording goes on with its last picture. False once it is back. */
  'recorded-screen-lost': event<boolean>(),
  /** No page listens to it. */
  'cursor-state-changed': event<{ cursorType: CursorType }>(),

  // Native export
  'probe-native-video-metadata': request<
    [path: string],
    IpcResult<{ metadata: VideoSourceMetadata }>
  >(),
  'get-native-export-capabilities': request<
    [],
    IpcResult<{ capabilities: NativeExportCapabilities }>
  >(),
  'get-export-hardware-info': request<[], IpcResult<{ hardware: ExportHardwareInfo }>>(),
  'native-static-layout-export': request<
    [request: NativeStaticLayoutRequest],
    NativeStaticLayoutResult
  >(),
  'native-static-layout-export-cancel': request<[sessionId: string], { success: true }>(),
  /** While the user still chooses how to export. */
  'native-video-export-prepare': oneWay<[]>(),
  'native-video-export-start': request<
    [options: NativeVideoExportStartOptions],
    NativeVideoExportStartResult
  >(),
  /** Answered when the frames have been read, so that their places in the file are free again. */
  'native-video-export-encode-stored-frames': as(
    'nativeVideoExportEncodeStoredFrames',
    request<[sessionId: string, frames: StoredFrames], IpcResult>(),
  ),
  /** Before the first frame. Answered when the sound is ready; it then becomes a part of the video. */
  'native-video-export-add-sound': request<
    [sessionId: string, audio: AudioMuxOptions],
    IpcResult
  >(),
  'native-video-export-finish': request<
    [sessionId: string, audio?: AudioMuxOptions],
    NativeVideoExportResult
  >(),
  'native-video-export-cancel': request<[sessionId: string], { success: true }>(),
  'native-video-export-write-frame-async': as(
    'nativeVideoExportWriteFrame',
    oneWay<[write: NativeFrameWriteRequest]>(),
  ),
  'native-video-export-write-frames-async': as(
    'nativeVideoExportWriteFrames',
    oneWay<[write: NativeFrameBatchWriteRequest]>(),
  ),
  'native-video-export-write-frame-result': as(null, event<NativeFrameWriteResult>()),
  'native-static-layout-export-progress': event<NativeStaticLayoutProgress>(),
  /** Answers a smaller file that needs no more work, in place of a WAV file that an export has written. */
  'encode-exported-audio': request<[tempPath: string], IpcResult<{ tempPath: string }>>(),
  'mux-exported-video-audio': request<
    [data: Uint8Array, audio?: AudioMuxOptions],
    MuxedExportResult
  >(),
  'mux-exported-video-audio-from-path': request<
    [tempPath: string, audio?: AudioMuxOptions],
    MuxedExportResult
  >(),
  'export-stream-open': as(
    'openExportStream',
    request<
      [options?: { extension?: string }],
      IpcResult<{ streamId: string; tempPath: string }>
    >(),
  ),
  'export-stream-write': as(
    'writeExportStreamChunk',
    request<[streamId: string, position: number, data: Uint8Array], IpcResult>(),
  ),
  'export-stream-close': as(
    'closeExportStream',
    request<
      [streamId: string, options?: { abort?: boolean }],
      IpcResult<{ tempPath: string | null; bytesWritten: number }>
    >(),
  ),
  'finalize-exported-video': request<[payload: FinalizeExportPayload], ExportSaveResult>(),
  'discard-exported-temp': request<[tempPath: string], IpcResult>(),
  'save-exported-video': request<
    [
      data: Uint8Array,
      fileName: string,
      captions?: CaptionSidecarPayload | null,
      sourcePaths?: readonly string[],
    ],
    ExportSaveResult
  >(),
  'write-exported-video-to-path': request<
    [
      data: Uint8Array,
      path: string,
      captions?: CaptionSidecarPayload | null,
      sourcePaths?: readonly string[],
    ],
    ExportSaveResult
  >(),

  /** The process ends, with a code that tells whether the video was saved. */
  'end-unattended-export': oneWay<[isSaved: boolean]>(),

  // Project files and current media
  'set-current-video-path': request<
    [path: string, options?: CurrentVideoOptions],
    IpcResult<{ webcamPath: string | null }>
  >(),
  'set-current-recording-session': request<
    [session: RecordingSession, options?: Pick<CurrentVideoOptions, 'preserveProjectPath'>],
    IpcResult
  >(),
  'get-current-recording-session': request<[], IpcResult<{ session: RecordingSession }>>(),
  'get-current-video-path': request<[], IpcResult<{ path: string }>>(),
  /** No page calls it. */
  'clear-current-video-path': request<[], IpcResult>(),
  /** No page calls it. */
  'delete-recording-file': request<[path: string], IpcResult>(),
  'get-local-media-url': request<[path: string], IpcResult<{ url: string }>>(),
  /** A thumbnail of `null` removes the old one, a missing one keeps it. */
  'save-project-file': request<
    [
      project: ProjectData,
      suggestedName?: string | null,
      existingPath?: string | null,
      thumbnailDataUrl?: string | null,
    ],
    ProjectSaveResult
  >(),
  'save-project-file-named': request<
    [project: ProjectData, name: string, thumbnailDataUrl?: string | null, mode?: ProjectSaveMode],
    ProjectSaveResult
  >(),
  /** No page calls it. */
  'load-project-file': request<[], ProjectLoadResult>(),
  'load-current-project-file': request<[], ProjectLoadResult>(),
  /** No page calls it. */
  'get-projects-directory': request<[], IpcResult<{ path: string }>>(),
  'list-project-files': request<[], ProjectLibraryListing>(),
  'open-project-file-at-path': request<[path: string], ProjectLoadResult>(),
  /** No page calls it. */
  'open-projects-directory': request<[], IpcResult<{ path: string }>>(),
  'reveal-in-folder': request<[path: string], IpcResult>(),
  /** No page calls it. */
  'open-recordings-folder': request<[], IpcResult>(),
  /** No page calls it. */
  'get-recordings-directory': request<[], RecordingsDirectoryReply>(),
  'choose-recordings-directory': request<[], ChooseRecordingsDirectoryReply>(),
  'recording-session-changed': event<RecordingSession>(),

  // File pickers, captions and the speech model
  'open-video-file-picker': request<
    [options?: { includeProjects?: boolean }],
    VideoFilePickResult
  >(),
  /** What was dropped into the page last, as if it had been picked to be imported. */
  'open-dropped-file': request<[], VideoFilePickResult>(),
  'open-audio-file-picker': request<[], FilePickResult>(),
  'open-image-picker': request<
    [options: { title: string; extensions: readonly string[] }],
    FilePickResult
  >(),
  'open-whisper-executable-picker': request<[], FilePickResult>(),
  'open-whisper-model-picker': request<[], FilePickResult>(),
  'get-whisper-small-model-status': request<[], WhisperModelStatus>(),
  'download-whisper-small-model': request<
    [],
    IpcResult<{ path: string; alreadyDownloaded?: boolean }>
  >(),
  'cancel-whisper-small-model-download': request<[], void>(),
  'delete-whisper-small-model': request<[], IpcResult>(),
  'generate-auto-captions': request<[request: AutoCaptionRequest], AutoCaptionResult>(),
  /** Builds the program that listens, where the application runs from its sources. */
  'install-whisper-runtime': request<[], IpcResult>(),
  /** Ends the caption run or the build that this page has started. */
  'cancel-auto-captions': request<[], void>(),
  'auto-captions-progress': event<AutoCaptionProgress>(),
  'whisper-small-model-download-progress': event<WhisperModelDownloadProgress>(),

  // Cloud account, AI services, articles, playlists and the web studio
  'quillary:get-account': request<[], AccountState>(),
  'quillary:sign-in': request<[], CloudResult<AccountState>>(),
  'quillary:cancel-sign-in': request<[], void>(),
  'quillary:sign-out': request<[], void>(),
  'quillary:open-studio': request<[path?: string], void>(),
  'quillary:open-studio-recording': request<[sessionId: string], void>(),
  'quillary:get-profile': request<[], CloudResult<AccountProfile>>(),
  'quillary:get-wallet': request<[], CloudResult<Wallet>>(),
  'quillary:get-voices': request<[], CloudResult<VoiceCatalog>>(),
  'quillary:upload-for-ai': request<[upload: UploadRequest], CloudResult<{ sessionId: string }>>(),
  'quillary:cancel-upload': request<[], void>(),
  'quillary:get-instructions': request<
    [sessionId: string],
    CloudResult<InstructionsDocument | null>
  >(),
  'quillary:save-instructions': request<
    [sessionId: string, instructions: InstructionsDocument, changeSummary?: string],
    CloudResult<InstructionsDocument>
  >(),
  'quillary:generate-speech': request<
    [sessionId: string, options?: SpeechOptions],
    CloudResult<InstructionsDocument>
  >(),
  /** The script is the one that the user sees. */
  'quillary:translate-video': request<
    [sessionId: string, language: string, script: InstructionsDocument],
    CloudResult<InstructionsDocument>
  >(),
  'quillary:download-narration': request<
    [sessionId: string, url: string, fileName: string],
    CloudResult<string>
  >(),
  'quillary:generate-article': request<[sessionId: string], CloudResult<InstructionArticle>>(),
  'quillary:get-article': request<[sessionId: string], CloudResult<InstructionArticle | null>>(),
  'quillary:update-article': request<
    [sessionId: string, article: InstructionArticle],
    CloudResult<void>
  >(),
  'quillary:translate-article': request<
    [sessionId: string, language: string, article: InstructionArticle],
    CloudResult<InstructionArticle>
  >(),
  /** No page calls it. */
  'quillary:export-article': request<
    [sessionId: string, format: ArticleExportFormat],
    CloudResult<string>
  >(),
  'quillary:download-article': request<
    [sessionId: string, format: ArticleDownloadFormat, title?: string],
    CloudResult<string | null>
  >(),
  'quillary:chat-article': request<
    [sessionId: string, message: string, article: InstructionArticle],
    CloudResult<ArticleChatReply>
  >(),
  'quillary:get-project-link': request<[sourcePath: string], ProjectLink | null>(),
  'quillary:set-project-link': request<[sourcePath: string, link: ProjectLink | null], void>(),
  'quillary:create-proxy-path': as('createProxyRenderPath', request<[], string>()),
  'quillary:discard-proxy': as('discardProxyRender', request<[path: string], void>()),
  'quillary:show-item-in-folder': request<[path: string], void>(),
  'quillary:mint-deepgram-token': request<[], CloudResult<LiveTranscriptionToken>>(),
  'quillary:recording-finished': request<[payload: RecordingFinishedPayload], void>(),
  'quillary:get-background-job': request<[videoPath: string], BackgroundJob | null>(),
  'quillary:cancel-background-job': request<[videoPath: string], void>(),
  'quillary:get-live-transcript': request<[videoPath: string], LiveTranscript | null>(),
  'quillary:list-playlists': request<[], CloudResult<Playlist[]>>(),
  'quillary:create-playlist': request<
    [name: string, description?: string],
    CloudResult<Playlist>
  >(),
  'quillary:add-to-playlist': request<[playlistId: string, sessionId: string], CloudResult<void>>(),
  'quillary:list-studio-projects': request<[], CloudResult<StudioProject[]>>(),
  'quillary:account-changed': event<AccountState>(),
  'quillary:progress': event<UploadProgress>(),
  'quillary:background-job': event<BackgroundJob>(),
} as const;

type Channels = typeof channels;
type ChannelOf<Kind> = {
  [C in keyof Channels]: Channels[C] extends { kind: Kind } ? C : never;
}[keyof Channels];

export type Channel = keyof Channels;
export type RequestChannel = ChannelOf<'request'>;
export type OneWayChannel = ChannelOf<'one-way'>;
export type SyncChannel = ChannelOf<'sync'>;
export type EventChannel = ChannelOf<'event'>;

type TypesOf<C extends Channel> = NonNullable<Channels[C]['types']>;

export type RequestArgs<C extends RequestChannel> = TypesOf<C>['args'];
export type RequestReply<C extends RequestChannel> = TypesOf<C>['reply'];
export type OneWayArgs<C extends OneWayChannel> = TypesOf<C>['args'];
export type SyncArgs<C extends SyncChannel> = TypesOf<C>['args'];
export type SyncReply<C extends SyncChannel> = TypesOf<C>['reply'];
export type EventPayload<C extends EventChannel> = [TypesOf<C>['payload']] extends [undefined]
  ? []
  : [payload: TypesOf<C>['payload']];

/** Channels whose members stand in the bridge's `quillary` record. */
export const cloudPrefix = 'quillary:';
export type CloudChannel = Extract<keyof Channels, `${typeof cloudPrefix}${string}`>;

type LocalName<C extends string> = C extends `${typeof cloudPrefix}${infer Name}` ? Name : C;

/** The bridge member that wraps a channel; `never` for those that the bridge keeps to itself. */
export type MemberOf<C extends Channel> = Channels[C]['member'] extends infer Member
  ? Member extends string
    ? Member
    : Member extends null
      ? never
      : C extends EventChannel
        ? `on${Capitalize<CamelCase<LocalName<C>>>}`
        : CamelCase<LocalName<C>>
  : never;

export function memberOf(channel: Channel): string | null {
  const { member, kind } = channels[channel];
  if (member !== undefined) return member;
  const name = camelCase(
    channel.startsWith(cloudPrefix) ? channel.slice(cloudPrefix.length) : channel,
  );
  return kind === 'event' ? `on${name.charAt(0).toUpperCase()}${name.slice(1)}` : name;
}
