import type { CursorTelemetrySample } from '../../bridge/records/recording';
import type { InSource } from '../mediaTiming/clocks';
import type { ByPassage, Film } from '../mediaTiming/film';
import type { FilmMoment } from '../mediaTiming/filmFrames';
import type { AppearanceSettings } from '../project/editFields';
import type {
  ExportBackendPreference,
  ExportEncodingMode,
  ExportQuality,
  GifFrameRate,
  Mp4FrameRate,
} from '../project/exportOptions';
import type { AnnotationRegion, AutoCaptionSettings, ZoomRegion } from '../project/types';
import type { FilmCaption } from '../scene/captions/filmCaptions';
import type { FrameTimes } from './picture/frameContent';
import type { ExportProgress } from './progress/ExportProgress';
import type { AudioEdit } from './sound/audioEdit';

export interface Size {
  width: number;
  height: number;
}

// ---- What is asked for ---------------------------------------------------------------------------

/** The legacy pipeline can only be asked for by an unattended export. */
export type PipelineModel = 'modern' | 'legacy';

/** What is left out is taken from the export settings. */
export interface Mp4ExportRequest {
  format: 'mp4';
  quality?: ExportQuality;
  encodingMode?: ExportEncodingMode;
  mp4FrameRate?: Mp4FrameRate;
  pipelineModel?: PipelineModel;
  /** Write caption files beside the video. */
  includeCaptionSidecar?: boolean;
}

export interface GifExportRequest {
  format: 'gif';
  gifConfig: Size & { frameRate: GifFrameRate; loop: boolean };
}

export type ExportRequest = Mp4ExportRequest | GifExportRequest;

// ---- What an exporter gets -----------------------------------------------------------------------

/** The edit as it was when the export started. Regions are on the recording's clock. */
export interface ExportRenderConfig extends Omit<AppearanceSettings, 'loopCursor'> {
  film: Film;
  zoomRegions: ByPassage<InSource<ZoomRegion>>;
  annotationRegions: ByPassage<InSource<AnnotationRegion>>;
  /** On the film's own clock. */
  autoCaptions: ByPassage<FilmCaption>;
  autoCaptionSettings: AutoCaptionSettings;
  cursorTelemetry: readonly CursorTelemetrySample[];
  showShadow: boolean;
  /** Playable; null without a webcam. */
  webcamUrl: string | null;
  /** Pixels of the preview when the export started. */
  previewWidth: number;
  previewHeight: number;
  onProgress?(progress: ExportProgress): void;
}

/** Overrides of the limits that are chosen for the machine. */
export interface QueueLimits {
  maxEncodeQueue?: number;
  maxDecodeQueue?: number;
  maxPendingFrames?: number;
  maxInFlightNativeWrites?: number;
}

/** An H.264 encoder of the browser. */
export interface EncoderPath {
  codec: string;
  hardwareAcceleration: 'prefer-hardware' | 'prefer-software';
}

export interface VideoExportConfig extends Size, QueueLimits, ExportRenderConfig, AudioEdit {
  frameRate: number;
  /** Bits per second. */
  bitrate: number;
  codec: string;
  encodingMode?: ExportEncodingMode;
  preferredEncoderPath?: EncoderPath | null;
  /** "auto" when left out. */
  backendPreference?: ExportBackendPreference;
  experimentalNativeExport?: boolean;
  experimentalNvidiaCudaExport?: boolean;
}

export interface GifExportConfig
  extends Size,
    Pick<QueueLimits, 'maxDecodeQueue' | 'maxPendingFrames'>,
    ExportRenderConfig {
  /** The recording. */
  videoUrl: string;
  frameRate: number;
  loop: boolean;
}

// ---- What draws the frames -----------------------------------------------------------------------

/** The edit's look, with the sizes of the output and of the decoded recording. */
export interface ExportRendererConfig extends Size, Omit<ExportRenderConfig, 'onProgress'> {
  videoWidth: number;
  videoHeight: number;
  preferredRenderBackend?: RenderBackend;
}

/** The part of it that counts for every frame alike. */
export type SceneLook = Omit<
  ExportRendererConfig,
  'film' | 'zoomRegions' | 'annotationRegions' | 'autoCaptions' | 'cursorTelemetry'
>;

/** The part of that which has nothing to do with the recording. */
export type SurroundingsLook = Omit<SceneLook, 'videoWidth' | 'videoHeight'>;

export type RenderBackend = NonNullable<ExportProgress['renderBackend']>;

/** Draws the frames of an export, one after another. */
export interface FrameCompositor {
  initialize(): Promise<void>;
  /** The picture of the recording stays the caller's. */
  renderFrame(picture: VideoFrame, moment: FilmMoment): Promise<void>;
  /** What has been drawn; the caller closes it. */
  takeFrame(times: FrameTimes): VideoFrame;
  destroy(): void;
}

/** What the exporter of videos also asks of its compositor. */
export interface VideoFrameCompositor extends FrameCompositor {
  getRendererBackend(): RenderBackend;
}

// ---- What comes out ------------------------------------------------------------------------------

/** Where the time of one export went. Times are milliseconds. */
export interface ExportMetrics {
  totalElapsedMs?: number;
  metadataLoadMs?: number;
  rendererInitMs?: number;
  nativeSessionStartMs?: number;
  decodeLoopMs?: number;
  frameCallbackMs?: number;
  renderFrameMs?: number;
  encodeWaitMs?: number;
  encodeWaitEvents?: number;
  peakEncodeQueueSize?: number;
  peakNativeWriteInFlight?: number;
  finalizationMs?: number;
  frameCount?: number;
  /** Threads that have drawn at the same time. */
  laneCount?: number;
  renderBackend?: RenderBackend;
  encodeBackend?: ExportProgress['encodeBackend'];
  encoderName?: string;
  backpressureProfile?: string;
  nativeStaticLayoutSkipReason?: string;
  nativeStaticLayoutSkipReasons?: string[];
  effectiveDurationSec?: number;
  /** By stage; the breakdown of a mux is a record of its own. */
  finalizationStageMs?: Record<string, number | object>;
  averageFrameCallbackMs?: number;
  averageRenderFrameMs?: number;
  averageEncodeWaitMs?: number;
}

/** A file of the main process, or the bytes of one. */
export type FinishedFile =
  { tempFilePath: string; blob?: undefined } | { blob: Blob; tempFilePath?: undefined };

export type ExportResult = { metrics?: ExportMetrics } & (
  | ({ success: true } & FinishedFile)
  | {
      success: false;
      /** All that is known of the failure. */
      error: string;
      /** The failure's own words, where `error` holds more than them. */
      reason?: string;
      withoutSound?: VideoWithoutSound;
    }
);

/** A finished picture whose sound has failed. The receiver deletes its file. */
export interface VideoWithoutSound {
  tempFilePath?: string;
  /** Makes the sound once more, and nothing else. */
  addSound(): Promise<ExportResult>;
}

/** One instance serves one export; `export` never rejects. */
export interface Exporter {
  export(): Promise<ExportResult>;
  cancel(): void;
}
