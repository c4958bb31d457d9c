import type { ExportEncodingMode } from '../../project/exportOptions';
import type { Size } from '../types';

interface EncodingTuning {
  /** In the order in which they are tried. */
  latencyModes: readonly LatencyMode[];
  keyFrameSeconds: number;
}

const ENCODING_MODE_TUNING: Readonly<Record<ExportEncodingMode, EncodingTuning>> = {
  fast: { latencyModes: ['realtime', 'quality'], keyFrameSeconds: 4 },
  balanced: { latencyModes: ['realtime', 'quality'], keyFrameSeconds: 3 },
  quality: { latencyModes: ['quality', 'realtime'], keyFrameSeconds: 2.5 },
};

export function getEncodingTuning(encodingMode: ExportEncodingMode = 'balanced'): EncodingTuning {
  return ENCODING_MODE_TUNING[encodingMode];
}

/** How far each stage of an export may run ahead of the next. */
export interface BackpressureProfile {
  name: string;
  /** Drawn frames that wait for the encoder. */
  maxEncodeQueue: number;
  /** Packets inside the decoder. */
  maxDecodeQueue: number;
  /** Decoded frames that wait to be drawn. */
  maxPendingFrames: number;
  /** Batches of encoded video that the main process hasn't taken yet. */
  maxInFlightNativeWrites: number;
}

/**
 * Frames are uncompressed, at 1920 × 1080 3 MB each when decoded and 8 MB when drawn. More than these
 * make nothing faster.
 */
const MAX_PENDING_FRAMES = 8;
const MAX_ENCODE_QUEUE = 4;

const PIXELS_PER_SECOND_OF_HD_AT_60 = 1280 * 720 * 60;

export function computeBackpressureProfile({
  encodeBackend,
  width,
  height,
  frameRate,
  hardwareConcurrency = 8,
}: Size & {
  encodeBackend: 'ffmpeg' | 'webcodecs';
  frameRate: number;
  /** The machine's logical processors. */
  hardwareConcurrency?: number;
}): BackpressureProfile {
  const load = (width * height * frameRate) / PIXELS_PER_SECOND_OF_HD_AT_60;
  const level =
    hardwareConcurrency <= 4 || load >= 3
      ? 'conservative'
      : hardwareConcurrency >= 8 && load < 1.5
        ? 'balanced-plus'
        : 'balanced';
  const limits = {
    ffmpeg: {
      conservative: [8, 2],
      'balanced-plus': [14, 8],
      balanced: [12, 4],
    },
    webcodecs: {
      conservative: [8, 1],
      'balanced-plus': [12, 1],
      balanced: [10, 1],
    },
  } as const;
  const [maxDecodeQueue, maxInFlightNativeWrites] = limits[encodeBackend][level];
  return {
    name: `${encodeBackend === 'ffmpeg' ? 'vazeza' : 'webcodecs'}-${level}`,
    maxEncodeQueue: MAX_ENCODE_QUEUE,
    maxDecodeQueue,
    maxPendingFrames: MAX_PENDING_FRAMES,
    maxInFlightNativeWrites,
  };
}
