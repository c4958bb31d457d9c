import type { Span } from '../../project/types';

/** What the page asks of the worker that takes media files apart, and what it answers. */
export interface DemuxerCalls {
  open(source: string | Blob): MediaInfo;
  findPictureEnd(_: null): number;
  /** Starts to read a track; the answer names the reading. */
  startReading(request: ReadingRequest | SoundRequest): number;
  /** Nothing at the end of the track. */
  readOn(reading: number): (MediaPacket | SoundBlock)[];
  stopReading(reading: number): void;
}

export type DemuxerCall = {
  [Name in keyof DemuxerCalls]: {
    id: number;
    name: Name;
    argument: Parameters<DemuxerCalls[Name]>[0];
  };
}[keyof DemuxerCalls];

export type DemuxerAnswer = { id: number } & (
  | { status: 'done'; result: unknown }
  | { status: 'failed'; message: string }
);

export interface ReadingRequest {
  track: 'video';
  /**
   * Milliseconds of the file's own clock. Only what is needed to decode these stretches is read, in
   * this order.
   */
  spans: readonly Span[];
  /** The packets come without their data, which is much faster. */
  isTimesOnly?: boolean;
  /**
   * Begins only at pictures behind which nothing points to earlier ones. They may lie minutes apart where
   * an encoder lists others as key pictures, too.
   */
  needsCleanStart?: boolean;
}

/** Can be given to the constructors of encoded chunks. */
export interface MediaPacket {
  type: 'key' | 'delta';
  /** Those right before it were left out. */
  isAfterGap: boolean;
  /** Microseconds, as the duration. */
  timestamp: number;
  duration: number;
  data: Uint8Array<ArrayBuffer>;
}

export interface SoundRequest {
  track: 'sound';
  /** Seconds; the first block may begin earlier. */
  startTime: number;
}

/** Decoded sound, brought to two channels. */
export interface SoundBlock {
  /** Seconds. */
  timestamp: number;
  sampleRate: number;
  left: Float32Array<ArrayBuffer>;
  /** The same array for a sound of one channel. */
  right: Float32Array<ArrayBuffer>;
}

interface TrackInfo<DecoderConfig> {
  /** Null when no decoder is known for it. */
  decoderConfig: DecoderConfig | null;
  /** Seconds, as the duration. */
  startTime: number;
  duration: number;
}

export interface VideoTrackInfo extends TrackInfo<VideoDecoderConfig> {
  /** As it is shown. */
  width: number;
  height: number;
  /** Degrees, clockwise, by which the decoded picture has to be turned. */
  rotation: number;
  averageFrameRate: number;
}

export interface AudioTrackInfo extends TrackInfo<AudioDecoderConfig> {
  canDecode: boolean;
  /** Hz. */
  sampleRate: number;
  channels: number;
}

export interface MediaInfo {
  /** Seconds: when the first track starts and the last one ends. */
  startTime: number;
  duration: number;
  video: VideoTrackInfo | null;
  audio: AudioTrackInfo | null;
}
