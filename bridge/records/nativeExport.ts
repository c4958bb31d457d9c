import type { IpcResult } from './ipcResult';

/** By the extensions of their files. */
export const EXPORT_FORMATS = ['mp4', 'gif'] as const;
export type ExportFormat = (typeof EXPORT_FORMATS)[number];

export type EncodingMode = 'fast' | 'balanced' | 'quality';

export interface NativeVideoExportStartOptions {
  /** Even, as the height. */
  width: number;
  height: number;
  frameRate: number;
  /** Left out for a finished stream, which isn't encoded again. */
  bitrate?: number;
  encodingMode?: EncodingMode;
  /**
   * "h264-stream" is a finished stream, "stored-frames" are `StoredFrames`, and raw frames are sent
   * when this is left out.
   */
  inputMode?: 'h264-stream' | 'stored-frames' | 'rawvideo';
  /** Only for `StoredFrames`: how many parts of the video are encoded at the same time. */
  partsAtOnce?: number;
  /**
   * Only for `StoredFrames`: the first bytes of a trial file. The main process looks for it to find
   * out whether it can read such files.
   */
  trialFile?: string;
}

/**
 * Frames for x264 that a page has written into a file of its own, since sending them would take far
 * longer. Each is as long as the others: the brightness of all pixels, then the two colours at half the
 * size.
 */
export interface StoredFrames {
  /** From 0 on; the parts follow each other in the video and can be encoded at the same time. */
  part: number;
  isPartDone: boolean;
  /** What the file begins with. Its first frame lies `STORED_FRAMES_START` after that. */
  file: string;
  /** Where in the file the frames lie, counted in frames. */
  places: number[];
}

export const STORED_FRAMES_START = 4096;

/** So many frames of each thread that draws wait in its file. */
export const STORED_FRAMES_PLACES = 8;

export type NativeVideoExportStartResult = IpcResult<{ sessionId: string; encoderName: string }>;

/** What a page sends to write encoded video or raw frames; answered by a `NativeFrameWriteResult`. */
export interface NativeFrameWriteRequest {
  sessionId: string;
  requestId: number;
  frameData: Uint8Array;
}

export interface NativeFrameBatchWriteRequest {
  sessionId: string;
  requestId: number;
  frameDataList: Uint8Array[];
}

export interface NativeFrameWriteResult {
  sessionId: string;
  requestId: number;
  success: boolean;
  error?: string;
}

/** The answer as the page that wrote the data gets it. */
export interface FrameWriteOutcome {
  success: boolean;
  error?: string;
}

/** Source time. */
export interface AudioTrimSegment {
  startMs: number;
  endMs: number;
}

export interface EditedTrackSegment extends AudioTrimSegment {
  /** 0.5 to 2. */
  speed: number;
}

/** How the main process gives an exported video its sound. */
export interface AudioMuxOptions {
  /** "none" when left out. */
  audioMode?: 'none' | 'copy-source' | 'trim-source' | 'edited-track';
  audioSourcePath?: string | null;
  /** Lets "copy-source" take the sound over unchanged when MP4 can hold it. */
  audioSourceCodec?: string;
  /**
   * On the recording's clock, as the edited segments. Its sound may begin a little after its picture:
   * that silence has to be filled in before anything is cut.
   */
  trimSegments?: AudioTrimSegment[];
  /** Whether FFmpeg edits the source's sound or the editor has rendered it. */
  editedTrackStrategy?: 'filtergraph-fast-path' | 'offline-render-fallback';
  editedTrackSegments?: EditedTrackSegment[];
  /** Hz. */
  audioSourceSampleRate?: number;
  /** 2 when left out. */
  audioSourceChannels?: number;
  outputDurationSec?: number;
  /**
   * The sound that the editor has rendered: a WAV file that it wrote through an export stream, because
   * the bytes of a long video would fill the memory of both. The mux deletes it.
   */
  editedAudioPath?: string;
}

export interface AudioMuxMetrics {
  tempVideoWriteMs?: number;
  tempVideoBytes?: number;
  ffmpegExecMs?: number;
  muxedVideoBytes?: number;
}

export type MuxedExportResult = IpcResult<{ tempPath: string; metrics: AudioMuxMetrics }>;
export type NativeVideoExportResult = IpcResult<{
  tempPath: string;
  encoderName: string;
  metrics: AudioMuxMetrics;
}>;

export interface CaptionSidecarCue {
  startMs: number;
  endMs: number;
  text: string;
}

/** Caption files to write beside an exported video. */
export interface CaptionSidecarPayload {
  format: 'srt' | 'vtt' | 'both';
  cues: CaptionSidecarCue[];
}

export interface FinalizeExportPayload {
  tempPath: string;
  /** Proposed in the save dialog. */
  fileName: string;
  /** Chosen in advance; then no dialog is shown. */
  outputPath?: string | null;
  captionSidecar?: CaptionSidecarPayload | null;
  /** The files that the edit reads from: none of them is ever replaced. */
  sourcePaths?: readonly string[];
}

export type ExportSaveResult = IpcResult<{
  path: string;
  /** Set when the video was saved, but its caption files weren't. */
  lacksCaptions?: true;
}>;
