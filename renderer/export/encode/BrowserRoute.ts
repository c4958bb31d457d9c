/*
 * Encodes frames as H.264 in the browser and hands the chunks to a muxer that writes the file. A
 * route is opened with the first encoder setup that is supported, then started, fed with frames,
 * finished and closed; start has to come first because it creates the writer. Chunks from its own
 * encoder and from a shared one meet in write, which puts them in one chain. A failed write is
 * remembered there and thrown at the next check.
 */
import { describeExportFailure } from '../../../bridge/exportFailures';
import type { FinishingTools } from '../progress/FinishingTools';
import type { EncoderPath } from '../types';
import { ExportMuxer } from './ExportMuxer';
import { buildH264EncoderCandidates } from './encoderSupport';
import { getEncodingTuning } from './encodingTuning';
import { FrameEncoder } from './FrameEncoder';
import type {
  EncoderSettings,
  FinishedVideo,
  RouteRequest,
  SharedEncoder,
  VideoRoute,
} from './videoRoute';

interface ChosenEncoder extends EncoderPath {
  latencyMode: LatencyMode;
  config: VideoEncoderConfig;
}

/**
 * Tries all latency modes of one candidate before it goes on to the next, so the order of the
 * candidates counts for more than the latency. The first supported setup wins; if there is none,
 * the error lists what was tried.
 */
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
        // Without this hint the software encoder blurs texts while they move.
        ...(hardwareAcceleration === 'prefer-software' && { contentHint: 'detail' }),
      };
      if ((await Encoder.isConfigSupported(encoderConfig)).supported) {
        return { codec, hardwareAcceleration, latencyMode, config: encoderConfig };
      }
    }
  }
  const tried = candidates.map((path) => `${path.codec}/${path.hardwareAcceleration}`).join(', ');
  throw new Error(
    `${describeExportFailure('unsupported')} Tried encoder paths: ${tried} at ${width}x${height}. Your browser or hardware may not support H.264 encoding at this resolution. Try exporting at a lower quality setting.`,
  );
}

const EXPORT_FALLBACK_COLOR_SPACE: VideoColorSpaceInit = {
  primaries: 'bt709',
  transfer: 'bt709',
  matrix: 'bt709',
  fullRange: false,
};

/**
 * Most encoders report the colours that they write. For the others the usual ones are named here,
 * since players need to know.
 */
function withColorSpace(metadata?: EncodedVideoChunkMetadata): EncodedVideoChunkMetadata {
  // Metadata without a decoder config, or with colours already named, passes unchanged, and
  // missing metadata becomes an empty object. Otherwise the config is copied, not altered.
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
  /** A browser that encodes with the processor is slow, so another route may be faster. */
  readonly isSoftware: boolean;
  /**
   * Set only for a software encoder. It gives others the same settings and a way to deliver their
   * chunks to this route's writer.
   */
  readonly sharedEncoding?: SharedEncoder;
  private readonly settings: EncoderSettings;
  /** Created with the first frame, because other threads may do the encoding instead. */
  private encoder: FrameEncoder | null = null;
  /**
   * The first error of the writer; later ones don't replace it.
   */
  private failure: Error | null = null;
  private writer: ExportMuxer | null = null;
  /** Settles when every encoded frame so far is written. */
  private writing: Promise<void> = Promise.resolve();
  private framesToWrite = 0;

  /**
   * Private because the encoder has to be chosen asynchronously first, which open does.
   */
  private constructor(
    private readonly request: RouteRequest,
    { codec, hardwareAcceleration, latencyMode, config: encoderConfig }: ChosenEncoder,
  ) {
    const { config, limits } = request;
    this.encoderName = `${codec}/${hardwareAcceleration}/${latencyMode}`;
    this.isSoftware = hardwareAcceleration === 'prefer-software';
    const { keyFrameSeconds } = getEncodingTuning(config.encodingMode);
    // At 30 frames per second and 2 seconds between key frames the interval is 60. It is at least
    // 1, since a remainder by 0 is NaN and no frame would ever become a key frame.
    this.settings = {
      config: encoderConfig,
      maxQueue: limits.maxEncodeQueue,
      keyFrameInterval: Math.max(1, Math.round(config.frameRate * keyFrameSeconds)),
    };
    if (this.isSoftware) {
      const write: SharedEncoder['write'] = (...packet) => this.write(...packet);
      this.sharedEncoding = { settings: this.settings, write };
    }
  }

  static async open(request: RouteRequest): Promise<BrowserRoute> {
    return new BrowserRoute(request, await chooseEncoder(request));
  }

  /**
   * Undefined until a frame is encoded here, and so for good if others do all the encoding.
   */
  get waits() {
    return this.encoder?.waits;
  }

  async start(frameCount: number): Promise<void> {
    const { frameRate } = this.request.config;
    this.writer = new ExportMuxer({ frameRate, frameCount });
    await this.writer.initialize();
  }

  async encode(frame: VideoFrame, index: number): Promise<void> {
    this.encoder ??= this.createEncoder();
    // Index 0 leaves no remainder, so the first frame is a key frame whatever the interval.
    const keyFrame = index % this.settings.keyFrameInterval === 0;
    await this.encoder.encode(frame, { keyFrame });
    // Holds back whoever draws the frames while too many chunks wait for the writer.
    await this.waitForWriter();
  }

  private async write(
    chunk: EncodedVideoChunk,
    metadata?: EncodedVideoChunkMetadata,
  ): Promise<void> {
    // Counted before it joins the chain, so chunks that still wait are included. Each chunk is
    // added after the one before it, in the order of the calls. Since an error is caught inside
    // the chain, the chain itself never rejects and the count goes down in either case.
    this.framesToWrite++;
    this.writing = this.writing
      .then(() => this.writer!.addVideoChunk(chunk, withColorSpace(metadata)))
      .catch((error) => {
        this.failure ??= error;
      })
      .finally(() => {
        this.framesToWrite--;
      });
    await this.waitForWriter();
  }

  async finish({ meter, progress }: FinishingTools): Promise<FinishedVideo> {
    const writer = this.writer!;
    progress.reportFinalizing(97);
    // Has to come before the wait for the writer, because flushing can still bring out chunks that
    // lengthen the chain. The encoder is missing if no frame was encoded here.
    await meter.finishStage({ key: 'encoderFlushMs', name: 'encoder flush' }, async () =>
      this.encoder?.flush(),
    );
    progress.reportFinalizing(98);
    await meter.finishStage(
      { key: 'queuedMuxingMs', name: 'muxing queued video chunks' },
      () => this.writing,
    );
    // Awaiting the chain reveals no error, so without this check a file with missing chunks would
    // be finalized.
    this.check();

    progress.reportFinalizing(99);
    return meter.finishStage({ key: 'muxerFinalizeMs', name: 'muxer finalization' }, () =>
      writer.finalize(),
    );
  }

  /**
   * May be called at any stage, as the encoder and the writer may not exist yet. It doesn't wait
   * until the writer is gone.
   */
  close(): void {
    this.encoder?.close();
    void this.writer?.destroy();
  }

  private createEncoder(): FrameEncoder {
    const { config, maxQueue } = this.settings;
    return new FrameEncoder(this.request.Encoder, config, {
      maxQueue,
      // Nobody awaits this call, so its rejection is dropped here. Nothing is lost: the error is
      // kept, and the next encode or finish throws it.
      output: (chunk, metadata) => void this.write(chunk, metadata).catch(() => {}),
    });
  }

  private async waitForWriter(): Promise<void> {
    // With 30 chunks waiting the caller goes on; with 31 it waits until all that are in the chain
    // by now are written.
    if (this.framesToWrite > MAX_FRAMES_TO_WRITE) await this.writing;
    this.check();
  }

  private check(): void {
    // An error of the writer goes before one of the encoder.
    if (this.failure) throw this.failure;
    this.encoder?.check();
  }
}
