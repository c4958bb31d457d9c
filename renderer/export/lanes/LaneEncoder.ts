/*
 * Gives a lane one way to hand over painted frames, whatever encodes them. The setup decides once:
 * with a `port` the packed pixels leave through a `FrameSender`, otherwise a `VideoEncoder` in
 * this thread makes packets for `onPacket`. A stretch's frames are encoded in order, `endStretch`
 * follows them, and `finish` comes after the last stretch.
 */
import { FrameEncoder } from '../encode/FrameEncoder';
import { FrameSender } from '../encode/FrameSender';
import type { EncoderSettings } from '../encode/videoRoute';
import type { FrameTimes } from '../picture/frameContent';
import type { PixelPainter } from '../pixels/PixelPainter';
import type { LaneEncoderSetup } from './laneMessages';

/** Where a painted frame lies in the video. */
interface FramePlace extends FrameTimes {
  stretch: number;
  /** In the stretch. */
  index: number;
}

/** Takes what a lane has painted. */
export interface LaneEncoder {
  /** Settles when there is room for another frame. */
  encode(painter: PixelPainter, place: FramePlace): Promise<void>;
  endStretch(stretch: number): void;
  /** Settles when everything is encoded. */
  finish(): Promise<void>;
}

export async function openLaneEncoder(
  setup: LaneEncoderSetup,
  onPacket: EncodedVideoChunkOutputCallback,
): Promise<LaneEncoder> {
  return 'port' in setup
    ? new X264LaneEncoder(await FrameSender.open(setup.port))
    : new BrowserLaneEncoder(setup, onPacket);
}

class X264LaneEncoder implements LaneEncoder {
  constructor(private readonly sender: FrameSender) {}

  encode(painter: PixelPainter, { stretch }: FramePlace): Promise<void> {
    return this.sender.send(painter.packFrame(), stretch);
  }

  endStretch(stretch: number): void {
    this.sender.endPart(stretch);
  }

  finish(): Promise<void> {
    return this.sender.finish();
  }
}

class BrowserLaneEncoder implements LaneEncoder {
  private readonly encoder: FrameEncoder;

  constructor(
    private readonly settings: EncoderSettings,
    output: EncodedVideoChunkOutputCallback,
  ) {
    const { config, maxQueue } = settings;
    this.encoder = new FrameEncoder(VideoEncoder, config, { maxQueue, output });
  }

  encode(painter: PixelPainter, { index, timestamp, duration }: FramePlace): Promise<void> {
    // Counted from the start of the stretch, so a stretch begins with a key frame and needs
    // nothing from the one before, which another lane may have encoded. With an interval of 60,
    // frames 0, 60 and 120 are key frames.
    const keyFrame = index % this.settings.keyFrameInterval === 0;
    return this.encoder.encode(painter.takeFrame({ timestamp, duration }), { keyFrame });
  }

  /**
   * Nothing to mark: packets carry timestamps, and the page puts them in order by these.
   */
  endStretch(): void {}

  finish(): Promise<void> {
    return this.encoder.flush();
  }
}
