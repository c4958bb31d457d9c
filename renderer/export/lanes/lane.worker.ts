/*
 * Runs one lane inside a worker: it answers `open`, `draw` and `finish`, called in this order, and
 * may post encoded packets in between. A stretch is split into readings, whose pictures are
 * decoded, composed, painted and encoded one after another. A long stretch is answered before its
 * last frames are drawn, so the next can start decoding meanwhile; `drawing` links them, so that
 * their frames are still painted in order.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import { FramePicker } from '../../scene/media/FramePicker';
import { type DecodingLimits, FrameReader } from '../../scene/media/FrameReader';
import { MediaDemuxer } from '../../scene/media/MediaDemuxer';
import { ExportScene } from '../picture/ExportScene';
import { SceneLayers } from '../picture/SceneLayers';
import { PixelPainter } from '../pixels/PixelPainter';
import { type LaneEncoder, openLaneEncoder } from './LaneEncoder';
import type { LaneAnswer, LaneCall, LaneCalls, LaneSetup, Stretch } from './laneMessages';
import { planReadings } from './planReadings';

/** The other lanes keep the processor busy while this one waits, and frames need much memory. */
const LIMITS: DecodingLimits = { maxDecodeQueue: 1, maxPendingFrames: 1, usesOneThread: true };

/** While the last frames of a stretch are drawn, the page sends the next stretch. */
const LAST_FRAMES = 8;

/** One of several threads that decode, draw and encode different parts of the same video. */
class Lane {
  /** Settles after the last frame so far. */
  private drawing: Promise<void> = Promise.resolve();

  private constructor(
    private readonly recording: MediaDemuxer,
    private readonly scene: ExportScene,
    private readonly painter: PixelPainter,
    private readonly encoder: LaneEncoder,
  ) {}

  static async open(setup: LaneSetup): Promise<Lane> {
    const { look, cursorImages } = setup;
    // The page has already chosen the style when it copied the images, so only the type counts
    // here. It must have sent each type that is drawn.
    const findCursorImage = (_: string, type: Parameters<typeof cursorImages.get>[0]) =>
      cursorImages.get(type)!;
    const [layers, painter, encoder] = await Promise.all([
      SceneLayers.join(look, setup.layers),
      PixelPainter.open({ ...look, isVideo: true, findCursorImage }),
      openLaneEncoder(setup.encoder, sendPacket),
    ]);
    const scene = new ExportScene(look, layers);
    return new Lane(MediaDemuxer.join(setup.recording), scene, painter, encoder);
  }

  /** Settles shortly before the last frame, so that the next ones are there in time. */
  draw(stretch: Stretch): Promise<void> {
    // Read before `drawing` is replaced, so that the new stretch waits for the previous one and
    // not for itself.
    const before = this.drawing;
    return new Promise((resolve, reject) => {
      this.drawing = this.drawStretch(stretch, before, resolve);
      // After the early answer, rejecting has no effect. A later error comes out in the next
      // stretch, which awaits this one, or in `finish`.
      this.drawing.catch(reject);
    });
  }

  async finish(): Promise<void> {
    // The last stretch may have been answered with eight frames still to draw; they must reach the
    // encoder before it is finished.
    await this.drawing;
    await this.encoder.finish();
  }

  private async drawStretch(
    { index: stretch, frames }: Stretch,
    before: Promise<void>,
    onAlmostDone: () => void,
  ): Promise<void> {
    const { scene } = this;
    let count = 0;
    for (const { spans, shown } of planReadings(frames)) {
      const reader = new FrameReader(this.recording, LIMITS, spans);
      const picker = new FramePicker(reader);
      try {
        // Decoding starts at a key frame, and is on its way while the frames before are drawn.
        let coming = picker.pick(shown[0]!.pictureMs);
        // Stretches share the painter and the encoder, so nothing is painted until the stretch
        // before is through. Awaiting both together also reports a decoding error without waiting
        // for that.
        await Promise.all([before, coming]);
        for (const [index, frame] of shown.entries()) {
          const picture = await coming;
          if (!picture) throw new Error('Video decode ended early: the recording has no frames.');
          const { script, timestamp, duration } = frame;
          await this.painter.paint(await scene.compose(picture, script), scene.cursorConfig);
          const place = { stretch, index: count, timestamp, duration };
          await this.encoder.encode(this.painter, place);
          count++;
          // Of 30 frames, the answer goes out after 22. With eight or fewer this never matches,
          // and the call after the loop answers instead; for longer stretches that second call
          // does nothing.
          if (count === frames.length - LAST_FRAMES) onAlmostDone();
          const next = shown[index + 1];
          if (next) coming = picker.pick(next.pictureMs);
        }
      } finally {
        reader.close();
        picker.close();
      }
    }
    this.encoder.endStretch(stretch);
    onAlmostDone();
  }
}

function answer(message: LaneAnswer, transfer: Transferable[] = []): void {
  self.postMessage(message, { transfer });
}

function sendPacket(chunk: EncodedVideoChunk, metadata?: EncodedVideoChunkMetadata): void {
  // The bytes of a chunk can only be copied out, and a buffer of their own can then be transferred
  // to the page.
  const data = new ArrayBuffer(chunk.byteLength);
  chunk.copyTo(data);
  const { type, timestamp, duration } = chunk;
  // A chunk without a duration says null, but the page builds a new chunk from this packet, where
  // it has to be left undefined.
  const packet = { type, timestamp, duration: duration ?? undefined, data, metadata };
  answer({ status: 'encoded', packet }, [data]);
}

let lane: Lane | null = null;

const calls: {
  [Name in keyof LaneCalls]: (...args: Parameters<LaneCalls[Name]>) => Promise<void>;
} = {
  async open(setup) {
    lane = await Lane.open(setup);
  },
  // `lane` is null until `open` is answered, so the page has to wait for that before it draws.
  draw: (stretch) => lane!.draw(stretch),
  finish: () => lane!.finish(),
};

self.onmessage = async ({ data: { name, argument } }: MessageEvent<LaneCall>) => {
  try {
    await (calls[name] as (argument: unknown) => Promise<void>)(argument);
    answer({ status: 'done' });
  } catch (error) {
    answer({ status: 'failed', message: errorMessage(error) });
  }
};
