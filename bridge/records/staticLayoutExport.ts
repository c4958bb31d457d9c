import type { CursorAtlasEntry } from './cursorAssets';
import type { IpcResult } from './ipcResult';
import type { AudioMuxMetrics, AudioMuxOptions, EncodingMode } from './nativeExport';
import type { CursorType } from './recording';

/** One cursor position per output frame. */
export interface StaticLayoutCursorSample {
  /** Output time. */
  timeMs: number;
  /** Fractions of the cropped video; outside 0 to 1 when the cursor left it. */
  cx: number;
  cy: number;
  cursorType: CursorType;
  /** Cell of the cursor atlas. */
  cursorTypeIndex: number;
  bounceScale: number;
  visible?: boolean;
}

/** One camera position per output frame. */
export interface ZoomTelemetrySample {
  /** Output time. */
  timeMs: number;
  scale: number;
  /** Canvas pixels. */
  x: number;
  y: number;
}

/** A kept piece of the source and where it lies in the output. */
export interface TimelineMapSegment {
  sourceStartMs: number;
  sourceEndMs: number;
  outputStartMs: number;
  outputEndMs: number;
  speed: number;
}

/**
 * A whole edit that the main process can render by itself: one source in a fixed rectangle over a
 * still background. Lengths are pixels of the output unless a name says otherwise.
 */
export interface NativeStaticLayoutRequest {
  sessionId?: string;
  inputPath: string;
  width: number;
  height: number;
  frameRate: number;
  bitrate: number;
  encodingMode: EncodingMode;
  durationSec: number;
  contentWidth: number;
  contentHeight: number;
  offsetX: number;
  offsetY: number;
  /** Source pixels; the crop counts only when all four are given. */
  sourceCropX?: number;
  sourceCropY?: number;
  sourceCropWidth?: number;
  sourceCropHeight?: number;
  backgroundColor: string;
  backgroundImagePath?: string | null;
  backgroundBlurPx: number;
  borderRadius: number;
  /** 0 to 1. */
  shadowIntensity: number;
  webcamInputPath?: string | null;
  webcamLeft?: number;
  webcamTop?: number;
  webcamSize?: number;
  webcamRadius?: number;
  webcamShadowIntensity?: number;
  /** Mirrored unless false. */
  webcamMirror?: boolean;
  webcamTimeOffsetMs?: number;
  cursorTelemetry?: StaticLayoutCursorSample[];
  cursorSize?: number;
  cursorAtlasPngDataUrl?: string | null;
  cursorAtlasEntries?: CursorAtlasEntry[];
  zoomTelemetry?: ZoomTelemetrySample[];
  timelineSegments?: TimelineMapSegment[];
  chunkDurationSec?: number;
  experimentalWindowsGpuCompositor?: boolean;
  experimentalNvidiaCudaExport?: boolean;
  audioOptions?: AudioMuxOptions;
  /** Ready-made input files instead of the lists above. */
  cursorTelemetryPath?: string;
  cursorAtlasPath?: string;
  cursorAtlasMetadataPath?: string;
  zoomTelemetryPath?: string;
  timelineMapPath?: string;
}

/** One progress report of a GPU helper program. */
export interface GpuHelperProgress {
  currentFrame: number;
  totalFrames: number;
  /** 0 to 100. */
  percentage: number;
  stage?: 'preparing' | 'finalizing';
  averageFps?: number;
  instantFps?: number;
  intervalMs?: number;
  intervalFrames?: number;
  intervalDecodeWallMs?: number;
  intervalEncodeMs?: number;
  intervalPipelineWaitMs?: number;
  intervalCompositeMs?: number;
  intervalNvencMs?: number;
  intervalPacketWriteMs?: number;
  intervalWebcamDecodeMs?: number;
  intervalWebcamCopyMs?: number;
  intervalRoiCompositeFrames?: number;
  intervalMonolithicCompositeFrames?: number;
  intervalCopyCompositeFrames?: number;
}

export type StaticLayoutBackend =
  | 'nvidia-cuda-compositor'
  | 'windows-d3d11-compositor'
  | 'cuda-static-composite'
  | 'cuda-overlay'
  | 'cuda-scale-cpu-pad';

export interface NativeStaticLayoutProgress extends GpuHelperProgress {
  sessionId?: string;
  backend?: StaticLayoutBackend;
  elapsedMs?: number;
}

export interface StaticLayoutChunk {
  index: number;
  startSec: number;
  durationSec: number;
  backend: StaticLayoutBackend;
  elapsedMs: number;
  outputBytes: number;
  fallbackReason?: 'cuda-oom' | 'cuda-overlay-failed';
  nvidiaCudaSummary?: Record<string, unknown>;
  windowsGpuSummary?: Record<string, unknown>;
}

export interface StaticLayoutMetrics extends Pick<AudioMuxMetrics, 'ffmpegExecMs'> {
  chunkCount: number;
  chunkDurationSec: number;
  chunkExecMs: number;
  fallbackChunkCount: number;
  chunks: StaticLayoutChunk[];
  staticAssetExecMs?: number;
  concatExecMs?: number;
  /** Size before the sound was added. */
  videoOnlyBytes: number;
}

export type NativeStaticLayoutResult = IpcResult<{
  tempPath: string;
  encoderName: string;
  metrics: StaticLayoutMetrics;
}>;
