import type { CursorAtlasEntry } from './cursorAssets';
import type { IpcResult } from './ipcResult';
import type { EncodingMode } from './nativeExport';

/** A kept piece of the source and where it lies in the output. */
export interface TimelineMapSegment {
  sourceStartMs: number;
  sourceEndMs: number;
  outputStartMs: number;
  outputEndMs: number;
  speed: number;
}

/**
 * Pictures of the source that follow each other in the output as regularly as the output's frames do. A
 * picture at `timeMs` is seen from output frame `ceil((timeMs - originMs) / stepMs)` on, but not before
 * `firstFrame`, and until another one takes its place.
 */
export interface PictureRun {
  /** The time of the last picture; all are on the clock of the source's file. */
  lastMs: number;
  originMs: number;
  stepMs: number;
  firstFrame: number;
}

/** The cursor in one output frame. */
export interface StaticLayoutCursorSample {
  /** Output time. */
  timeMs: number;
  /** Fractions of the visible video. */
  cx: number;
  cy: number;
  /** Cell of the cursor atlas. */
  cursorTypeIndex: number;
  bounceScale: number;
  visible: boolean;
}

/** The camera in one output frame. */
export interface ZoomTelemetrySample {
  /** Output time. */
  timeMs: number;
  scale: number;
  /** Canvas pixels. */
  x: number;
  y: number;
}

/** What only the programs for graphics cards can draw, and FFmpeg can't. */
export interface GraphicsCardLayout {
  /** The user wants NVIDIA's way to be tried first. */
  usesNvidiaCuda: boolean;
  /** A picture that the editor wrote through an export stream, as large as the output. */
  backgroundPath: string;
  borderRadius: number;
  /** 0 to 1. */
  shadowIntensity: number;
  cursor?: {
    samples: StaticLayoutCursorSample[];
    height: number;
    atlasPngDataUrl: string;
    atlasEntries: CursorAtlasEntry[];
  };
  zoom?: ZoomTelemetrySample[];
}

/**
 * A whole edit that the main process can render by itself, but for its sound: one source in a fixed rectangle over a
 * still background. Lengths are pixels of the output unless a name says otherwise.
 */
export interface NativeStaticLayoutRequest {
  /** Names the export in progress reports and for a cancel. */
  sessionId: string;
  inputPath: string;
  width: number;
  height: number;
  frameRate: number;
  bitrate: number;
  encodingMode: EncodingMode;
  durationSec: number;
  /** The place of the video; all four are even. */
  contentWidth: number;
  contentHeight: number;
  offsetX: number;
  offsetY: number;
  /** The upright picture with square pixels, as it is seen. */
  sourceWidth: number;
  sourceHeight: number;
  /** Source pixels; the whole picture without it. */
  sourceCrop?: { x: number; y: number; width: number; height: number };
  /**
   * A picture that the editor wrote through an export stream, as large as the output: the background
   * with the video's shadow, open where the video is seen. Without it the video fills the output.
   */
  surroundingsPath?: string;
  /** In the order of the recording and of the output, without gaps in the output. */
  timelineSegments: TimelineMapSegment[];
  /** Which picture each frame shows, in the same order: FFmpeg would choose others. */
  pictureRuns: PictureRun[];
  /**
   * Also where no graphics card takes part. The page is faster then, by a quarter on eight processors,
   * so that it is only done when somebody asks for it.
   */
  allowsSoftware: boolean;
  /** Only where such a program may be installed. */
  graphicsCard?: GraphicsCardLayout;
}

/** What a program for graphics cards tells of its speed, and of its work since the last report. */
export type HelperCounter =
  | 'averageFps'
  | 'instantFps'
  | `interval${
      | 'Ms'
      | 'Frames'
      | 'DecodeWallMs'
      | 'EncodeMs'
      | 'PipelineWaitMs'
      | 'CompositeMs'
      | 'NvencMs'
      | 'PacketWriteMs'
      | 'WebcamDecodeMs'
      | 'WebcamCopyMs'
      | 'RoiCompositeFrames'
      | 'MonolithicCompositeFrames'
      | 'CopyCompositeFrames'}`;

export interface NativeStaticLayoutProgress extends Partial<Record<HelperCounter, number>> {
  sessionId: string;
  currentFrame: number;
  totalFrames: number;
  /** 0 to 100. */
  percentage: number;
  stage?: 'preparing' | 'finalizing';
  /** The program for graphics cards that is at work. */
  backend?: CardBackend;
  /** Since that program has started. */
  elapsedMs?: number;
}

export type CardBackend = 'nvidia-cuda-compositor' | 'windows-d3d11-compositor';

/** A piece of the video that was rendered at once; mostly that is all of it. */
export interface StaticLayoutChunk {
  index: number;
  startSec: number;
  durationSec: number;
  /** Where no graphics card takes part, the name of FFmpeg's encoder. */
  backend:
    | CardBackend
    | 'cuda-static-composite'
    | 'cuda-overlay'
    | 'cuda-scale-cpu-pad'
    | (string & {});
  elapsedMs: number;
  outputBytes: number;
  fallbackReason?: 'cuda-oom' | 'cuda-overlay-failed';
  nvidiaCudaSummary?: Record<string, unknown>;
  windowsGpuSummary?: Record<string, unknown>;
}

export interface StaticLayoutMetrics {
  chunkCount: number;
  chunkDurationSec: number;
  /** Of the programs that made the video. */
  chunkExecMs: number;
  /** How often another way had to be taken. */
  fallbackChunkCount: number;
  chunks: StaticLayoutChunk[];
  /** What had to be made before, such as a copy of the recording that a graphics card can read. */
  staticAssetExecMs?: number;
  concatExecMs?: number;
  videoOnlyBytes?: number;
}

/** The video has no sound yet. */
export type NativeStaticLayoutResult = IpcResult<{
  tempPath: string;
  encoderName: string;
  metrics: StaticLayoutMetrics;
}>;
