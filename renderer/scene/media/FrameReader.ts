import type { Span } from '../../project/types';
import type { VideoTrackInfo } from './demuxerMessages';
import type { FrameQueue } from './FramePicker';
import type { MediaDemuxer } from './MediaDemuxer';
import { createVideoDecodeError, type VideoDecodeContext } from './videoDecodeError';

/** How far decoding may run ahead of the code that takes the frames. */
export interface DecodingLimits {
  /** Packets inside the decoder. */
  maxDecodeQueue: number;
  /** Decoded frames that wait. */
  maxPendingFrames: number;
  /** Several threads are faster, but each has pictures of its own in memory. */
  usesOneThread?: boolean;
}

/** Media elements read an untagged video of at least this height as BT.709. */
const HD_HEIGHT = 720;
const HD_COLORS: VideoColorSpaceInit = {
  primaries: 'bt709',
  transfer: 'bt709',
  matrix: 'bt709',
  fullRange: false,
};

/**
 * Names the colours that the preview's media element assumes, unless the video itself names them.
 */
function completeColors(config: VideoDecoderConfig, height: number): VideoDecoderConfig {
  if (config.colorSpace?.matrix || height < HD_HEIGHT) return config;
  const { fullRange } = config.colorSpace ?? {};
  return { ...config, colorSpace: { ...HD_COLORS, ...(fullRange && { fullRange }) } };
}

/** Fails when the browser can't decode the video. */
export async function chooseDecoderConfig(
  video: Pick<VideoTrackInfo, 'decoderConfig' | 'height'> | null,
): Promise<VideoDecoderConfig> {
  if (!video?.decoderConfig) {
    const reason = video ? 'The video format is unknown' : 'The file has no video';
    throw new DOMException(reason, 'NotSupportedError');
  }
  const decoderConfig = completeColors(video.decoderConfig, video.height);
  const inSoftware: VideoDecoderConfig = {
    ...decoderConfig,
    hardwareAcceleration: 'prefer-software',
  };
  const candidates = /^av01/i.test(decoderConfig.codec)
    ? [inSoftware, decoderConfig]
    : [decoderConfig];
  for (const candidate of candidates) {
    if ((await VideoDecoder.isConfigSupported(candidate)).supported) return candidate;
  }
  throw new DOMException(`No decoder for ${decoderConfig.codec}`, 'NotSupportedError');
}

/**
 * Phones film lying down and note how to turn the picture. Not every way of drawing a frame heeds
 * that, so it is turned here.
 */
function turnUpright(frame: VideoFrame, { rotation, width, height }: VideoTrackInfo): VideoFrame {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.translate(width / 2, height / 2);
  context.rotate((rotation * Math.PI) / 180);
  const [drawnWidth, drawnHeight] = rotation % 180 === 0 ? [width, height] : [height, width];
  context.drawImage(frame, -drawnWidth / 2, -drawnHeight / 2, drawnWidth, drawnHeight);
  const { timestamp } = frame;
  frame.close();
  return new VideoFrame(canvas, { timestamp });
}

/** Decodes a video from its start to its end and hands the frames out one by one, in their order. */
export class FrameReader implements FrameQueue<VideoFrame> {
  private readonly decoder: VideoDecoder;
  private readonly frames: VideoFrame[] = [];
  private readonly context: VideoDecodeContext;
  private state: 'decoding' | 'at its end' | 'closed' = 'decoding';
  private failure: Error | null = null;
  private waiting: (() => void)[] = [];

  /** Frames that can't be seen in these spans may be left out; see `ReadingRequest`. */
  constructor(
    private readonly demuxer: MediaDemuxer,
    private readonly limits: DecodingLimits,
    spans: readonly Span[],
  ) {
    const { video, duration } = demuxer.info;
    this.context = { sourceFps: video?.averageFrameRate, sourceDurationSec: duration };
    this.decoder = new VideoDecoder({
      output: (frame) => {
        if (this.state === 'closed') frame.close();
        else this.frames.push(video?.rotation ? turnUpright(frame, video) : frame);
        this.wake();
      },
      error: (error) => this.fail(error),
    });
    this.decoder.ondequeue = () => this.wake();
    void this.decode(spans);
  }

  get isOver(): boolean {
    return this.state !== 'decoding' && this.frames.length === 0;
  }

  async next(): Promise<VideoFrame | null> {
    for (;;) {
      if (this.failure) throw this.failure;
      const frame = this.frames.shift();
      if (frame) {
        this.wake();
        return frame;
      }
      if (this.state !== 'decoding') return null;
      await this.change();
    }
  }

  close(): void {
    this.state = 'closed';
    for (const frame of this.frames.splice(0)) frame.close();
    if (this.decoder.state !== 'closed') this.decoder.close();
    this.wake();
  }

  private async decode(spans: readonly Span[]): Promise<void> {
    const { decoder, context } = this;
    try {
      const config = await chooseDecoderConfig(this.demuxer.info.video);
      if (this.isClosed()) return;
      context.config = config;
      decoder.configure({ ...config, optimizeForLatency: this.limits.usesOneThread });
      for await (const packet of this.demuxer.readPackets({ track: 'video', spans })) {
        while (this.isFull()) await this.change();
        // A decoder that takes it for the next one looks for what was left out, and gives up.
        if (packet.isAfterGap) await decoder.flush();
        if (this.isClosed()) return;
        context.chunk = packet;
        context.chunkIndex = (context.chunkIndex ?? -1) + 1;
        decoder.decode(new EncodedVideoChunk(packet));
      }
      await decoder.flush();
      if (!this.isClosed()) this.state = 'at its end';
      this.wake();
    } catch (error) {
      this.fail(error);
    }
  }

  private isClosed(): boolean {
    return this.state === 'closed';
  }

  private isFull(): boolean {
    const { maxDecodeQueue, maxPendingFrames } = this.limits;
    return (
      this.state === 'decoding' &&
      !this.failure &&
      (this.decoder.decodeQueueSize > maxDecodeQueue || this.frames.length > maxPendingFrames)
    );
  }

  /** Only the first failure is kept: later ones follow from it, or from closing. */
  private fail(error: unknown): void {
    if (this.state !== 'closed') {
      this.failure ??= createVideoDecodeError(error, {
        ...this.context,
        decoderState: this.decoder.state,
        decodeQueueSize: this.decoder.decodeQueueSize,
      });
    }
    this.wake();
  }

  private change(): Promise<void> {
    return new Promise((resolve) => this.waiting.push(resolve));
  }

  private wake(): void {
    for (const resolve of this.waiting.splice(0)) resolve();
  }
}
