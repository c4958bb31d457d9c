import { findBridge } from '../../../bridge/page';
import type { FinishingTools } from '../sound/ExportSound';
import { FrameEncoder } from './FrameEncoder';
import type { FinishedVideo, RouteRequest, VideoRoute } from './videoRoute';

/** A message to the main process holds this much at most, and a bit more when the last frame is big. */
const MAX_BATCH_CHUNKS = 12;
const MAX_BATCH_BYTES = 2 * 1024 * 1024;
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

/** Fails with the reason why this machine can't. */
async function startSession(request: RouteRequest, encoder: VideoEncoderConfig): Promise<string> {
  const { width, height, frameRate, bitrate, encodingMode = 'balanced' } = request.config;
  const { nativeVideoExportStart } = findBridge();
  if (!nativeVideoExportStart) throw new Error('Vazeza export is not available in this build.');
  if (width % 2 || height % 2) {
    throw new Error(`Vazeza export requires even output dimensions (${width}x${height}).`);
  }
  if (!(await request.Encoder.isConfigSupported(encoder)).supported) {
    throw new Error(`H.264 Annex B encoding is not supported at ${width}x${height}.`);
  }
  const reply = await nativeVideoExportStart({
    width,
    height,
    frameRate,
    bitrate,
    encodingMode,
    inputMode: 'h264-stream',
  });
  if (reply.success && reply.sessionId) return reply.sessionId;
  throw new Error(reply.error || 'Vazeza export could not be started on this system.');
}

/** The browser encodes, and FFmpeg in the main process writes the file while that goes on. */
export class NativeSessionRoute implements VideoRoute {
  readonly encodeBackend = 'ffmpeg';
  encoderName = 'h264-stream-copy';
  peakWritesInFlight = 0;
  private readonly encoder: FrameEncoder;
  private readonly maxWritesInFlight: number;
  private batch: Uint8Array[] = [];
  private batchBytes = 0;
  /** In the order in which they were sent. */
  private readonly writes = new Set<Promise<void>>();
  private isOpen = true;

  private constructor(
    private readonly sessionId: string,
    encoderConfig: VideoEncoderConfig,
    { limits, Encoder }: RouteRequest,
  ) {
    this.maxWritesInFlight = limits.maxInFlightNativeWrites;
    this.encoder = new FrameEncoder(Encoder, encoderConfig, {
      maxQueue: limits.maxEncodeQueue,
      output: (chunk) => this.gather(chunk),
    });
  }

  static async open(request: RouteRequest): Promise<NativeSessionRoute> {
    const encoderConfig = createEncoderConfig(request);
    const sessionId = await startSession(request, encoderConfig);
    try {
      return new NativeSessionRoute(sessionId, encoderConfig, request);
    } catch (error) {
      await cancelSession(sessionId);
      throw error;
    }
  }

  get waits() {
    return this.encoder.waits;
  }

  async start(): Promise<void> {}

  async encode(frame: VideoFrame, index: number): Promise<void> {
    await this.encoder.encode(frame, { keyFrame: index % KEY_FRAME_INTERVAL === 0 });
    while (this.writes.size >= this.maxWritesInFlight) await this.awaitOldestWrite();
  }

  async finish({ meter, progress }: FinishingTools): Promise<FinishedVideo> {
    progress.reportFinalizing(99);
    await meter.finishStage({ key: 'nativeEncoderFlushMs', name: 'encoder flush' }, () =>
      this.encoder.flush(),
    );
    this.sendBatch();
    while (this.writes.size > 0) await this.awaitOldestWrite();
    this.encoder.check();
    const reply = await meter.finishStage(
      { key: 'nativeExportFinalizeMs', name: 'Vazeza export finalization' },
      async () => findBridge().nativeVideoExportFinish?.(this.sessionId),
    );
    if (!reply?.success) throw new Error(reply?.error || 'Failed to finalize Vazeza export');
    this.isOpen = false;
    this.encoderName = reply.encoderName || this.encoderName;
    return { tempFilePath: reply.tempPath };
  }

  close(): void {
    this.encoder.close();
    if (!this.isOpen) return;
    this.isOpen = false;
    void cancelSession(this.sessionId);
  }

  private gather(chunk: EncodedVideoChunk): void {
    const data = new Uint8Array(chunk.byteLength);
    chunk.copyTo(data);
    this.batch.push(data);
    this.batchBytes += data.length;
    if (this.batch.length >= MAX_BATCH_CHUNKS || this.batchBytes >= MAX_BATCH_BYTES) {
      this.sendBatch();
    }
  }

  private sendBatch(): void {
    const { batch } = this;
    if (batch.length === 0 || !this.isOpen) return;
    this.batch = [];
    this.batchBytes = 0;
    const write = this.write(batch).finally(() => this.writes.delete(write));
    this.writes.add(write);
    this.peakWritesInFlight = Math.max(this.peakWritesInFlight, this.writes.size);
  }

  /** Never fails by itself: what goes wrong fails the next frame. */
  private async write(batch: Uint8Array[]): Promise<void> {
    const outcome = await findBridge().nativeVideoExportWriteFrames?.(this.sessionId, batch);
    if (outcome?.success) return;
    const reason = outcome?.error || 'Failed to write H.264 chunks to native encoder';
    this.encoder.fail(new Error(reason));
  }

  private async awaitOldestWrite(): Promise<void> {
    const [oldest] = this.writes;
    await oldest;
    this.encoder.check();
  }
}

async function cancelSession(sessionId: string): Promise<void> {
  await findBridge()
    .nativeVideoExportCancel?.(sessionId)
    .catch(() => {});
}
