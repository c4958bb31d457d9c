/*
 * Turns a failure of a video decoder into an Error whose message holds a code, the reason and the
 * circumstances. The code follows from the name of the DOMException, and the circumstances are
 * written as name=value pairs from whatever the caller knows. The original failure stays attached
 * as the cause.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import type { MediaPacket } from './demuxerMessages';

const codes: Record<string, string> = {
  EncodingError: 'VIDEO_DECODE_ENCODING_ERROR',
  NotSupportedError: 'VIDEO_CODEC_UNSUPPORTED',
  QuotaExceededError: 'VIDEO_DECODER_RESOURCE_EXHAUSTED',
  InvalidStateError: 'VIDEO_DECODER_INVALID_STATE',
};

/** What was going on when a decoder failed. */
export interface VideoDecodeContext {
  config?: VideoDecoderConfig;
  sourceFps?: number;
  sourceDurationSec?: number;
  chunkIndex?: number;
  chunk?: MediaPacket;
  decoderState?: CodecState;
  decodeQueueSize?: number;
}

function describeContext(context: VideoDecodeContext): string {
  const { config, chunk } = context;
  const hasSize = config?.codedWidth && config.codedHeight;
  const details = {
    codec: config?.codec,
    codedSize: hasSize ? `${config.codedWidth}x${config.codedHeight}` : undefined,
    hardwareAcceleration: config?.hardwareAcceleration,
    sourceFps: context.sourceFps,
    sourceDurationSec: context.sourceDurationSec,
    chunkIndex: context.chunkIndex,
    chunkType: chunk?.type,
    chunkTimestampUs: chunk?.timestamp,
    sourceTimeSec: chunk && (chunk.timestamp / 1e6).toFixed(3),
    chunkDurationUs: chunk?.duration,
    chunkBytes: chunk?.data.byteLength,
    decoderState: context.decoderState,
    decodeQueueSize: context.decodeQueueSize,
  };
  // Only undefined is left out, so a zero still shows, as in chunkIndex=0.
  return Object.entries(details)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}=${value}`)
    .join(', ');
}

/** The code at the start of the message decides what the export advises the user to do. */
export function createVideoDecodeError(cause: unknown, context: VideoDecodeContext): Error {
  // The name counts only on a DOMException; an ordinary Error gets VIDEO_DECODE_FAILED whatever it
  // is called, as does a DOMException that the table lacks.
  const isPlatformError = cause instanceof DOMException;
  const code = (isPlatformError && codes[cause.name]) || 'VIDEO_DECODE_FAILED';
  const reason = errorMessage(cause);
  const text = isPlatformError ? `${cause.name}: ${reason}` : reason;
  return new Error(`[${code}] VideoDecoder failure: ${text} (${describeContext(context)})`, {
    cause,
  });
}
