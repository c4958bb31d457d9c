import { getEncodingTuning } from './encodingTuning';
import { SessionWriter } from './SessionWriter';
import type { RouteRequest } from './videoRoute';

/** Nothing of the browser's own losses can be seen then. */
const BITS_PER_PIXEL = 1;
/** What the level of the codec allows. */
const HIGHEST_BITRATE = 240_000_000;

/** So much is on its way to x264 that it never has to wait. */
const MAX_WRITES_IN_FLIGHT = 4;

/** The browser encodes nearly without losses, and x264 makes the video of that. */
export interface Master {
  config: VideoEncoderConfig;
  writer: SessionWriter;
}

/** Null where the browser's encoder is better or has to do. */
export async function openMaster(
  { config }: RouteRequest,
  { contentHint: _, ...encoder }: VideoEncoderConfig,
): Promise<Master | null> {
  const { width, height, frameRate, bitrate, encodingMode } = config;
  const isWanted =
    getEncodingTuning(encodingMode).usesX264 && encoder.hardwareAcceleration === 'prefer-software';
  if (!isWanted) return null;
  const session = { width, height, frameRate, bitrate, inputMode: 'h264-master' } as const;
  try {
    return {
      writer: await SessionWriter.open(session, MAX_WRITES_IN_FLIGHT),
      config: {
        ...encoder,
        latencyMode: 'realtime',
        bitrate: Math.min(HIGHEST_BITRATE, BITS_PER_PIXEL * width * height * frameRate),
        avc: { format: 'annexb' },
      },
    };
  } catch (error) {
    console.warn('The browser’s own encoder makes the video:', error);
    return null;
  }
}
