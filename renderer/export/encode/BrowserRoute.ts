import type { FinishingTools } from '../sound/ExportSound';
import type { EncoderPath } from '../types';
import { ExportMuxer } from './ExportMuxer';
import { buildH264EncoderCandidates } from './encoderSupport';
import { getEncodingTuning } from './encodingTuning';
import { FrameEncoder } from './FrameEncoder';
import type { FinishedVideo, RouteRequest, VideoRoute, VideoWriter } from './videoRoute';

interface ChosenEncoder extends EncoderPath {
  latencyMode: LatencyMode;
  config: VideoEncoderConfig;
}

async function chooseEncoder({ config, Encoder }: RouteRequest): Promise<ChosenEncoder> {
  const { width, height, bitrate, frameRate, encodingMode } = config;
  const candidates = buildH264EncoderCandidates(config);
  for (const { codec, hardwareAcceleration } of candidates) {
    for (const latencyMode of getEncodingTuning(encodingMode).latencyModes) {
      const encoderConfig: VideoEncoderConfig = {
        codec,
        hardwareAcceleration,
        latencyMode,
        width,
        height,
        bitrate,
        framerate: frameRate,
        bitrateMode: 'variable',
        // Otherwise the software encoder lets texts fall apart while they move.
        ...(hardwareAcceleration === 'prefer-software' && { contentHint: 'detail' }),
      };
      if ((await Encoder.isConfigSupported(encoderConfig)).supported) {
        return { codec, hardwareAcceleration, latencyMode, config: encoderConfig };
      }
    }
  }
  const tried = candidates.map((path) => `${path.codec}/${path.hardwareAcceleration}`).join(', ');
  throw new Error(
    `Video encoding not supported on this system. Tried encoder paths: ${tried} at ${width}x${height}. Your browser or hardware may not support H.264 encoding at this resolution. Try exporting at a lower quality setting.`,
  );
}

const EXPORT_FALLBACK_COLOR_SPACE: VideoColorSpaceInit = {
  primaries: 'bt709',
  transfer: 'bt709',
  matrix: 'bt709',
  fullRange: false,
};

/** Most encoders say what they make of the colours; players need to be told. */
function withColorSpace(metadata?: EncodedVideoChunkMetadata): EncodedVideoChunkMetadata {
  const { decoderConfig } = metadata ?? {};
  if (!decoderConfig || decoderConfig.colorSpace) return metadata ?? {};
  return { decoderConfig: { ...decoderConfig, colorSpace: EXPORT_FALLBACK_COLOR_SPACE } };
}

/** Encoded frames that wait in memory, where writing them takes longer than drawing. */
const MAX_FRAMES_TO_WRITE = 30;

/** The browser encodes and the editor writes the file. */
export class BrowserRoute implements VideoRoute {
  readonly encodeBackend = 'webcodecs';
  readonly encoderName: string;
  /** Without a graphics card another route may be faster. */
  readonly isSoftware: boolean;
  private readonly encoder: FrameEncoder;
  private writer: VideoWriter | null = null;
  /** Settles when every encoded frame so far is written. */
  private writing: Promise<void> = Promise.resolve();
  private framesToWrite = 0;

  private constructor(
    private readonly frameRate: number,
    chosen: ChosenEncoder,
    { config, limits, Encoder }: RouteRequest,
  ) {
    const { codec, hardwareAcceleration, latencyMode } = chosen;
    this.encoderName = `${codec}/${hardwareAcceleration}/${latencyMode}`;
    this.isSoftware = hardwareAcceleration === 'prefer-software';
    const { keyFrameSeconds } = getEncodingTuning(config.encodingMode);
    this.encoder = new FrameEncoder(Encoder, chosen.config, {
      maxQueue: limits.maxEncodeQueue,
      keyFrameInterval: Math.max(1, Math.round(frameRate * keyFrameSeconds)),
      output: (chunk, metadata) => this.write(chunk, metadata),
    });
  }

  static async open(request: RouteRequest): Promise<BrowserRoute> {
    return new BrowserRoute(request.config.frameRate, await chooseEncoder(request), request);
  }

  get waits() {
    return this.encoder.waits;
  }

  async start(frameCount: number): Promise<void> {
    this.writer = new ExportMuxer({ frameRate: this.frameRate, frameCount });
    await this.writer.initialize();
  }

  async encode(frame: VideoFrame, index: number): Promise<void> {
    await this.encoder.encode(frame, index);
    if (this.framesToWrite > MAX_FRAMES_TO_WRITE) await this.writing;
  }

  async finish({ meter, progress }: FinishingTools): Promise<FinishedVideo> {
    const writer = this.writer!;
    progress.reportFinalizing(97);
    await meter.finishStage({ key: 'encoderFlushMs', name: 'encoder flush' }, () =>
      this.encoder.flush(),
    );
    progress.reportFinalizing(98);
    await meter.finishStage(
      { key: 'queuedMuxingMs', name: 'muxing queued video chunks' },
      () => this.writing,
    );
    this.encoder.check();

    progress.reportFinalizing(99);
    return meter.finishStage({ key: 'muxerFinalizeMs', name: 'muxer finalization' }, () =>
      writer.finalize(),
    );
  }

  close(): void {
    this.encoder.close();
    void this.writer?.destroy();
  }

  private write(chunk: EncodedVideoChunk, metadata?: EncodedVideoChunkMetadata): void {
    this.framesToWrite++;
    this.writing = this.writing
      .then(() => this.writer!.addVideoChunk(chunk, withColorSpace(metadata)))
      .catch((error) => this.encoder.fail(error))
      .finally(() => {
        this.framesToWrite--;
      });
  }
}
