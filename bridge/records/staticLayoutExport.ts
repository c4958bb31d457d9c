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
  /** How the colours of the source are coded when its file doesn't tell. */
  assumedColorSpace: 'bt709' | 'smpte170m';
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
  /** Source pixels; the whole picture without it. */
  sourceCrop?: { x: number; y: number; width: number; height: number };
  /**
   * A picture that the editor wrote through an export stream, as large as the output: the background
   * with the video's shadow, open where the video is seen. Without it the video fills the output.
   */
  surroundingsPath?: string;
  /** In the order of the recording and of the output, without gaps in the output. */
  timelineSegments: TimelineMapSegment[];
  /** Only where such a program may be installed. */
  graphicsCard?: GraphicsCardLayout;
}

export interface NativeStaticLayoutProgress {
  sessionId: string;
  currentFrame: number;
  totalFrames: number;
}

/** The video has no sound yet. */
export type NativeStaticLayoutResult = IpcResult<{
  tempPath: string;
  encoderName: string;
  renderMs: number;
}>;
