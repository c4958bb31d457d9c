/*
 * Encodes frames with the browser's H.264 encoder and hands the chunks to a session in the main
 * process. A frame passes through the encoder's queue, comes back as a chunk in the output
 * callback and joins the writer's batch; both the queue and the writes can make `encode` wait. The
 * session is opened before the encoder is created, and finishing flushes the encoder before it
 * finalizes the session.
 */
import { describeExportFailure } from '../../../bridge/exportFailures';
import type { FinishingTools } from '../progress/FinishingTools';
import { FrameEncoder } from './FrameEncoder';
import { SessionWriter } from './SessionWriter';
import type { FinishedVideo, RouteRequest, VideoRoute } from './videoRoute';

/**
 * Frames 0, 300, 600 and so on become key frames, at 60 frames per second one every 5 seconds.
 */
const KEY_FRAME_INTERVAL = 300;

function createEncoderConfig({ config }: RouteRequest): VideoEncoderConfig {
  const { width, height, bitrate, frameRate } = config;
  return {
    // High profile, level 5.2.
    codec: 'avc1.640034',
    width,
    height,
    bitrate,
    framerate: frameRate,
    hardwareAcceleration: 'prefer-hardware',
    avc: { format: 'annexb' },
  };
}

/** The browser encodes, and FFmpeg in the main process writes the file while that goes on. */
export class NativeSessionRoute implements VideoRoute {
  readonly encodeBackend = 'ffmpeg';
  private readonly encoder: FrameEncoder;
  /** Settles when there is room for another frame. */
  private writing: Promise<void> = Promise.resolve();

  private constructor(
    private readonly writer: SessionWriter,
    encoderConfig: VideoEncoderConfig,
    { limits, Encoder }: RouteRequest,
  ) {
    this.encoder = new FrameEncoder(Encoder, encoderConfig, {
      maxQueue: limits.maxEncodeQueue,
      output: (chunk) => {
        this.writing = writer.addVideoChunk(chunk);
        // A failed write is passed to the encoder, so that frames waiting for room there fail too,
        // not only the call that awaits `writing`.
        this.writing.catch((error) => this.encoder.fail(error));
      },
    });
  }

  /** Fails with the reason why this machine can't. */
  static async open(request: RouteRequest): Promise<NativeSessionRoute> {
    const { width, height, frameRate } = request.config;
    if (width % 2 || height % 2) {
      throw new Error(`Vazeza ${describeExportFailure('oddSize')} (${width}x${height}).`);
    }
    const encoderConfig = createEncoderConfig(request);
    if (!(await request.Encoder.isConfigSupported(encoderConfig)).supported) {
      throw new Error(`H.264 Annex B encoding is not supported at ${width}x${height}.`);
    }
    const session = { width, height, frameRate, inputMode: 'h264-stream' } as const;
    const writer = await SessionWriter.open(session, request.limits.maxInFlightNativeWrites);
    try {
      return new NativeSessionRoute(writer, encoderConfig, request);
    } catch (error) {
      // The session already runs in the main process here, so it has to be cancelled when the
      // encoder can't be configured.
      await writer.destroy();
      throw error;
    }
  }

  get encoderName() {
    return this.writer.encoderName;
  }

  get waits() {
    return this.encoder.waits;
  }

  get peakWritesInFlight() {
    return this.writer.peakWritesInFlight;
  }

  async start(): Promise<void> {}

  async encode(frame: VideoFrame, index: number): Promise<void> {
    await this.encoder.encode(frame, { keyFrame: index % KEY_FRAME_INTERVAL === 0 });
    // Read after the encoder has accepted the frame, so this is the write of the newest chunk so
    // far, which can belong to an earlier frame.
    await this.writing;
  }

  async finish({ meter, progress }: FinishingTools): Promise<FinishedVideo> {
    progress.reportFinalizing(99);
    // The flush brings out the last chunks, which must be in the writer's batch before `finalize`
    // sends what is left.
    await meter.finishStage({ key: 'nativeEncoderFlushMs', name: 'encoder flush' }, () =>
      this.encoder.flush(),
    );
    return meter.finishStage(
      { key: 'nativeExportFinalizeMs', name: 'Vazeza export finalization' },
      () => this.writer.finalize(),
    );
  }

  close(): void {
    this.encoder.close();
    void this.writer.destroy();
  }
}
