import { findBridge } from '../../../bridge/page';
import type { AudioMuxOptions } from '../../../bridge/records/nativeExport';
import type { ExportProgress } from '../progress/ExportProgress';
import type { FinishingTools } from '../progress/FinishingTools';
import type { FinishedFile, QueueLimits, VideoExportConfig } from '../types';
import type { EncoderWaits, VideoEncoderClass } from './FrameEncoder';

export type FinishedVideo = FinishedFile & { hasSound?: boolean };

/** Also ends whatever works on its file in the main process. */
export function discardVideo({ tempFilePath }: FinishedVideo): void {
  if (tempFilePath === undefined) return;
  findBridge()
    .discardExportedTemp?.(tempFilePath)
    .catch(() => {});
}

/** Settings from which any thread can create an encoder. */
export interface EncoderSettings {
  config: VideoEncoderConfig;
  /** Drawn frames that wait for it at most. */
  maxQueue: number;
  keyFrameInterval: number;
}

/** Other threads encode, and the route writes what they have encoded. */
export interface SharedEncoder {
  settings: EncoderSettings;
  /** In the order of their times. Settles when there is room for more. */
  write(chunk: EncodedVideoChunk, metadata?: EncodedVideoChunkMetadata): Promise<void>;
}

/** Other threads send what they draw; see `FrameSender`. */
export interface SharedFrames {
  connect(onFrames: (count: number) => void): MessagePort;
}

/** A way for drawn frames to become a video file. */
export interface VideoRoute {
  readonly encodeBackend: NonNullable<ExportProgress['encodeBackend']>;
  readonly encoderName: string;
  readonly waits?: EncoderWaits;
  readonly peakWritesInFlight?: number;
  /** Lets other threads encode instead of `encode`; missing when only this route itself can. */
  readonly sharedEncoding?: SharedEncoder | SharedFrames;
  /** Called once, before the first frame. Some routes can put a sound into the video by themselves. */
  start(frameCount: number, sound: AudioMuxOptions | null): Promise<void>;
  /** Closes the frame, and settles when there is room for the next one. */
  encode(frame: VideoFrame, index: number): Promise<void>;
  /** The whole video; it says whether it has its sound. */
  finish(tools: FinishingTools): Promise<FinishedVideo>;
  /** Ends whatever runs, and deletes what isn't finished. Can be called at any time. */
  close(): void;
}

/** What a route needs to start. */
export interface RouteRequest {
  config: VideoExportConfig;
  limits: Required<QueueLimits>;
  Encoder: VideoEncoderClass;
  /** How many threads will encode at the same time. */
  partsAtOnce: number;
}
