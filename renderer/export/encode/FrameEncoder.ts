/** The browser's encoder, or one that a test puts in its place. */
export type VideoEncoderClass = Pick<typeof VideoEncoder, 'isConfigSupported'> &
  (new (
    init: VideoEncoderInit,
  ) => VideoEncoder);

export interface EncoderWaits {
  waitMs: number;
  waitCount: number;
  peakQueue: number;
}

/**
 * Encodes drawn frames one after another, and makes the caller wait when it draws faster than that.
 */
export class FrameEncoder {
  readonly waits: EncoderWaits = { waitMs: 0, waitCount: 0, peakQueue: 0 };
  private readonly encoder: VideoEncoder;
  private failure: Error | null = null;
  private wake = () => {};

  constructor(
    Encoder: VideoEncoderClass,
    config: VideoEncoderConfig,
    private readonly options: {
      maxQueue: number;
      output: EncodedVideoChunkOutputCallback;
    },
  ) {
    this.encoder = new Encoder({
      output: options.output,
      error: (error) => this.fail(error),
    });
    this.encoder.ondequeue = () => this.wake();
    try {
      this.encoder.configure(config);
    } catch (error) {
      this.close();
      throw error;
    }
  }

  /** Makes every later call fail with the first error. */
  fail(error: Error): void {
    this.failure ??= error;
    this.wake();
  }

  /** Closes the frame, and settles when there is room for another one. */
  async encode(frame: VideoFrame, options: VideoEncoderEncodeOptions): Promise<void> {
    try {
      await this.waitForRoom();
      this.encoder.encode(frame, options);
      this.waits.peakQueue = Math.max(this.waits.peakQueue, this.encoder.encodeQueueSize);
    } finally {
      frame.close();
    }
  }

  async flush(): Promise<void> {
    this.check();
    // When the encoder fails, its flush only reports that it was ended; the real error is kept by
    // `fail`.
    await this.encoder.flush().catch((error) => this.fail(error));
    this.check();
  }

  /** Can be called at any time; frames that wait fail. */
  close(): void {
    if (this.encoder.state !== 'closed') this.encoder.close();
    this.fail(new Error('The video encoder is closed'));
  }

  check(): void {
    if (this.failure) throw this.failure;
  }

  private async waitForRoom(): Promise<void> {
    this.check();
    if (this.encoder.encodeQueueSize < this.options.maxQueue) return;
    const startedAt = performance.now();
    while (this.encoder.encodeQueueSize >= this.options.maxQueue) {
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
      this.check();
    }
    this.waits.waitMs += performance.now() - startedAt;
    this.waits.waitCount += 1;
  }
}
