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
  private decoder: VideoDecoder;
  private readonly frames: VideoFrame[] = [];
  private readonly context: VideoDecodeContext;
  private state: 'decoding' | 'at its end' | 'closed' = 'decoding';
  private failure: Error | null = null;
  private waiting: (() => void)[] = [];
  private needsCleanStart = false;
  /** Microseconds. What comes up to there has been given out before. */
  private knownUntil = Number.NEGATIVE_INFINITY;
  private latest = Number.NEGATIVE_INFINITY;

  /** Frames that can't be seen in these spans may be left out; see `ReadingRequest`. */
  constructor(
    private readonly demuxer: MediaDemuxer,
    private readonly limits: DecodingLimits,
    private readonly spans: readonly Span[],
  ) {
    const { video, duration } = demuxer.info;
    this.context = { sourceFps: video?.averageFrameRate, sourceDurationSec: duration };
    this.decoder = this.start();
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

  private start(): VideoDecoder {
    const { video } = this.demuxer.info;
    const decoder = new VideoDecoder({
      output: (frame) => {
        if (this.state === 'closed' || frame.timestamp <= this.knownUntil) frame.close();
        else {
          this.latest = frame.timestamp;
          this.frames.push(video?.rotation ? turnUpright(frame, video) : frame);
        }
        this.wake();
      },
      error: (error) => this.fail(error, decoder),
    });
    decoder.ondequeue = () => this.wake();
    void this.decode(decoder);
    return decoder;
  }

  private async decode(decoder: VideoDecoder): Promise<void> {
    const { context, spans, needsCleanStart } = this;
    const isOver = () => this.state === 'closed' || decoder.state === 'closed';
    try {
      const config = await chooseDecoderConfig(this.demuxer.info.video);
      if (isOver()) return;
      context.config = config;
      decoder.configure({ ...config, optimizeForLatency: this.limits.usesOneThread });
      const request = { track: 'video', spans, needsCleanStart } as const;
      for await (const packet of this.demuxer.readPackets(request)) {
        while (this.isFull()) await this.change();
        // A decoder that takes it for the next one looks for what was left out, and gives up.
        if (packet.isAfterGap) await decoder.flush();
        if (isOver()) return;
        context.chunk = packet;
        context.chunkIndex = (context.chunkIndex ?? -1) + 1;
        decoder.decode(new EncodedVideoChunk(packet));
      }
      await decoder.flush();
      if (!isOver()) this.state = 'at its end';
      this.wake();
    } catch (error) {
      this.fail(error, decoder);
    }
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
  private fail(error: unknown, decoder: VideoDecoder): void {
    // Another one has taken its place.
    if (decoder !== this.decoder) return;
    const isAboutPictures = error instanceof DOMException;
    if (this.state === 'decoding' && isAboutPictures && !this.needsCleanStart) {
      // Behind some key pictures, others still name earlier ones, and the decoder gives up. It doesn't even
      // begin at those that only the file calls so.
      this.needsCleanStart = true;
      this.knownUntil = this.latest;
      if (decoder.state !== 'closed') decoder.close();
      this.decoder = this.start();
    } else if (this.state !== 'closed') {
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
