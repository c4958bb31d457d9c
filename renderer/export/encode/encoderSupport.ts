import { describeExportFailure } from '../../../bridge/exportFailures';
import { sourceQualityBaseBitrate } from '../exportBitrate';
import { floorToEven } from '../exportSize';
import type { EncoderPath, Size } from '../types';

/** H.264, High profile, level 5.1. */
export const DEFAULT_EXPORT_CODEC = 'avc1.640033';

const H264_CODEC_CANDIDATES: readonly string[] = [
  DEFAULT_EXPORT_CODEC,
  // Main and Baseline of the same level, then both of level 3.1.
  'avc1.4d4033',
  'avc1.420033',
  'avc1.4d401f',
  'avc1.42001f',
];

const ACCELERATIONS = ['prefer-hardware', 'prefer-software'] as const;

/** Every encoder that an export may try: hardware first, and the wanted codec first in each group. */
export function buildH264EncoderCandidates({
  codec,
  preferredEncoderPath,
}: {
  codec?: string;
  preferredEncoderPath?: EncoderPath | null;
}): EncoderPath[] {
  const codecs = new Set(
    [preferredEncoderPath?.codec, codec, ...H264_CODEC_CANDIDATES].filter((name) => !!name),
  ) as Set<string>;
  return ACCELERATIONS.flatMap((hardwareAcceleration) =>
    [...codecs].map((name) => ({ codec: name, hardwareAcceleration })),
  );
}

/** The largest size at or below the wanted one that the encoder takes. */
export interface SupportedSourceDimensions extends Size {
  /** Smaller than wanted. */
  capped: boolean;
  /** Null when nothing was found, or not looked for yet. */
  encoderPath: EncoderPath | null;
}

export interface EncoderSupport {
  /** The encoder that takes this size, null when none does. */
  probeH264EncoderSupport(request: EncoderRequest): Promise<EncoderPath | null>;
  /** Fails when there is no H.264 encoder for any size. */
  findSupportedDimensions(wanted: Size, frameRate: number): Promise<SupportedSourceDimensions>;
}

interface EncoderRequest extends Size {
  codec?: string;
  frameRate: number;
  bitrate: number;
}

/**
 * Asking an encoder is slow, so every answer is kept, a refusal too. `isSupported` is the browser's
 * own test.
 */
export function createEncoderSupport(
  isSupported: (config: VideoEncoderConfig) => Promise<boolean>,
): EncoderSupport {
  const paths = new Map<string, EncoderPath | null>();
  const dimensions = new Map<string, SupportedSourceDimensions>();

  async function probeH264EncoderSupport({
    codec = DEFAULT_EXPORT_CODEC,
    frameRate,
    bitrate,
    ...size
  }: EncoderRequest): Promise<EncoderPath | null> {
    const [width, height] = [floorToEven(size.width), floorToEven(size.height)];
    const key = [codec, width, height, frameRate, bitrate].join(':');
    const known = paths.get(key);
    if (known !== undefined) return known;
    let found: EncoderPath | null = null;
    for (const hardwareAcceleration of ACCELERATIONS) {
      const config: VideoEncoderConfig = {
        codec,
        width,
        height,
        bitrate,
        framerate: frameRate,
        hardwareAcceleration,
        latencyMode: 'quality',
        bitrateMode: 'variable',
      };
      if (!(await isSupported(config))) continue;
      found = { codec, hardwareAcceleration };
      break;
    }
    paths.set(key, found);
    return found;
  }

  async function searchDimensions(
    { width, height }: Size,
    frameRate: number,
  ): Promise<SupportedSourceDimensions> {
    const probe = (size: Size) =>
      probeH264EncoderSupport({
        ...size,
        frameRate,
        bitrate: sourceQualityBaseBitrate(size.width, size.height),
      });
    const wantedPath = await probe({ width, height });
    if (wantedPath) return { width, height, capped: false, encoderPath: wantedPath };

    let best: SupportedSourceDimensions = { width, height, capped: false, encoderPath: null };
    // In thousandths of the wanted size.
    let [low, high] = [1, 1000];
    while (low <= high) {
      const scale = Math.floor((low + high) / 2);
      const size = {
        width: floorToEven((width * scale) / 1000),
        height: floorToEven((height * scale) / 1000),
      };
      const encoderPath = await probe(size);
      if (encoderPath) {
        best = { ...size, capped: size.width !== width || size.height !== height, encoderPath };
        low = scale + 1;
      } else high = scale - 1;
    }
    return best;
  }

  return {
    probeH264EncoderSupport,
    async findSupportedDimensions(wanted, frameRate) {
      const size = { width: floorToEven(wanted.width), height: floorToEven(wanted.height) };
      const key = [size.width, size.height, frameRate].join(':');
      const result = dimensions.get(key) ?? (await searchDimensions(size, frameRate));
      dimensions.set(key, result);
      if (result.encoderPath) return result;
      throw new Error(
        `${describeExportFailure('unsupported')} Tried codec ${DEFAULT_EXPORT_CODEC} at ${frameRate} FPS up to ${wanted.width}x${wanted.height}.`,
      );
    },
  };
}
