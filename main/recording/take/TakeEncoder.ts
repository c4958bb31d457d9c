import type { FileHandle } from 'node:fs/promises';
import { awaitedLater } from '../../../bridge/awaitedLater';
import type { RecordedFrame, TakeEncoderOptions } from '../../../bridge/records/takeEncoder';
import { readStoredFrame } from '../../ffmpeg/readStoredFrame';
import { type Encoder, startEncoder } from '../../ffmpeg/startEncoder';
import { type EncodedPicture, FlvReader } from './FlvReader';

/** What x264 is told; the true rate changes all the time. */
const NOMINAL_FRAME_RATE = 60;
const KEY_FRAME_EVERY = 100;
/**
 * x264 gets fresh memory for each of its first pictures, and meanwhile a recording would lose frames. So
 * it first encodes some that nobody sees.
 */
const WARM_UP_FRAMES = 6;

/**
 * How coarse pictures may be: nobody sees the finest. To keep to a bit rate by itself, x264 would need
 * half as much time again.
 */
const COARSENESS = { finest: 20, step: 4, coarsest: 36 };
/** So long is a take watched before a finer picture is tried. */
const WATCHED_SECONDS = 10;
/** So much more than its bit rate allows a take may need meanwhile. */
const SPARE_SECONDS = 3;

type Size = Pick<TakeEncoderOptions, 'width' | 'height'>;

/** The colours that the browser gives the pictures of screens. */
const colourArgs = [
  ...['-colorspace', 'smpte170m', '-color_primaries', 'bt709'],
  ...['-color_trc', 'iec61966-2-1', '-color_range', 'tv'],
];

function buildArgs({ width, height }: Size, coarseness: number) {
  const megapixels = (width * height) / 1e6;
  return [
    ...['-hide_banner', '-loglevel', 'error', '-f', 'rawvideo', '-pix_fmt', 'yuv420p'],
    ...['-s:v', `${width}x${height}`, '-framerate', `${NOMINAL_FRAME_RATE}`, ...colourArgs],
    ...['-i', 'pipe:0', '-c:v', 'libx264', '-preset', 'ultrafast', '-tune', 'zerolatency'],
    ...['-qp', `${coarseness}`, '-g', `${KEY_FRAME_EVERY}`],
    // The take's first picture mustn't refer to those before it.
    ...['-force_key_frames', `expr:eq(n,${WARM_UP_FRAMES})`],
    ...['-threads', `${Math.ceil(megapixels / 1.5)}`],
    // One take can be made by several encoders, and has room for only one description.
    ...['-x264-params', `stitchable=1:level=${megapixels > 2.3 ? 5.2 : 4.2}`, ...colourArgs],
    ...['-f', 'flv', '-flush_packets', '1', 'pipe:1'],
  ];
}

const frameBytes = ({ width, height }: Size) => 1.5 * width * height;

/**
 * Settles when x264 keeps up with a recording. Fails where FFmpeg was built without it, or can't encode for
 * another reason.
 */
async function startX264(ffmpegPath: string, size: Size, coarseness: number): Promise<Encoder> {
  const args = buildArgs(size, coarseness);
  const encoder = await startEncoder(ffmpegPath, args, { hasOutput: true, isLive: true });
  const blank = Buffer.alloc(frameBytes(size));
  try {
    for (let count = 0; count < WARM_UP_FRAMES; count += 1) await encoder.write(blank);
    return encoder;
  } catch (error) {
    await encoder.kill();
    throw error;
  }
}

/** One x264 of a take. */
interface Work {
  encoder: Encoder;
  /** Of the frames that it hasn't answered yet; null for those that nobody sees. */
  timesMs: (number | null)[];
}

/** x264 at work on a take while it is recorded. */
export class TakeEncoder {
  private readonly frame: Buffer;
  /** Settles when the latest frame has been taken, or has failed. */
  private taking: Promise<unknown> = Promise.resolve();
  /** Settles when all encoders so far have ended. */
  private reading: Promise<void> = Promise.resolve();
  private work: Work;
  private coarseness = COARSENESS.finest;
  /** Settles when another x264 has taken over. */
  private changing: Promise<void> | null = null;
  private isEnding = false;
  /** What has come since then. */
  private watched = { since: performance.now(), bytes: 0 };

  private constructor(
    private readonly ffmpegPath: string,
    private readonly file: FileHandle,
    private readonly options: TakeEncoderOptions,
    private readonly onPicture: (timeMs: number, picture: EncodedPicture) => void,
    encoder: Encoder,
  ) {
    this.frame = Buffer.allocUnsafeSlow(frameBytes(options));
    this.work = this.follow(encoder);
  }

  /** The file is closed with the encoder. */
  static async open(
    ffmpegPath: string,
    file: FileHandle,
    options: TakeEncoderOptions,
    onPicture: (timeMs: number, picture: EncodedPicture) => void,
  ): Promise<TakeEncoder> {
    const encoder = await startX264(ffmpegPath, options, COARSENESS.finest);
    return new TakeEncoder(ffmpegPath, file, options, onPicture, encoder);
  }

  /** Settles when the frames have been taken. */
  encode(frames: readonly RecordedFrame[]): Promise<void> {
    const taken = this.taking.then(() => this.take(frames));
    this.taking = taken.catch(() => {});
    return taken;
  }

  /** Settles when the last picture has come. */
  async finish(): Promise<void> {
    await this.taking;
    this.isEnding = true;
    try {
      await this.work.encoder.finish();
    } finally {
      await this.reading;
    }
  }

  async close(): Promise<void> {
    this.isEnding = true;
    await this.work.encoder.kill();
    await this.taking;
    await this.changing;
    // Meanwhile the next one may have taken its place.
    await this.work.encoder.kill();
    await this.file.close();
  }

  private async take(frames: readonly RecordedFrame[]): Promise<void> {
    this.adaptCoarseness();
    for (const { place, timeMs } of frames) {
      await readStoredFrame(this.file, place, this.frame);
      await this.write(timeMs).catch(async (error) => {
        if (this.isEnding) throw error;
        // One that was ended from outside costs the take only what it was working on.
        console.error('x264 is started anew:', error);
        // What the next one encodes waits for the end of this one, which may only have stopped to answer.
        await this.work.encoder.kill();
        await this.changeTo(this.coarseness);
        await this.write(timeMs);
      });
    }
  }

  private write(timeMs: number): Promise<void> {
    this.work.timesMs.push(timeMs);
    return this.work.encoder.write(this.frame);
  }

  /** The x264 at work goes on until the next one keeps up. */
  private adaptCoarseness(): void {
    if (this.changing) return;
    const coarseness = this.chooseCoarseness();
    if (coarseness === this.coarseness) return;
    this.changing = this.changeTo(coarseness)
      .catch((error) => console.error('A take keeps its coarseness:', error))
      .finally(() => {
        this.changing = null;
      });
  }

  private chooseCoarseness(): number {
    const { bitrate } = this.options;
    const { finest, step, coarsest } = COARSENESS;
    const bits = 8 * this.watched.bytes;
    const seconds = (performance.now() - this.watched.since) / 1000;
    if (bits > bitrate * (seconds + SPARE_SECONDS)) {
      this.watchAnew();
      return Math.min(coarsest, this.coarseness + step);
    }
    if (seconds < WATCHED_SECONDS) return this.coarseness;
    this.watchAnew();
    return bits < (bitrate * seconds) / 4 ? finest : this.coarseness;
  }

  private watchAnew(): void {
    this.watched = { since: performance.now(), bytes: 0 };
  }

  private async changeTo(coarseness: number): Promise<void> {
    const next = await startX264(this.ffmpegPath, this.options, coarseness);
    if (this.isEnding) return next.kill();
    awaitedLater(this.work.encoder.finish());
    this.coarseness = coarseness;
    this.work = this.follow(next);
  }

  private follow(encoder: Encoder): Work {
    const work: Work = { encoder, timesMs: Array(WARM_UP_FRAMES).fill(null) };
    this.reading = this.reading.then(async () => {
      const reader = new FlvReader();
      for await (const bytes of encoder.output!) {
        this.watched.bytes += bytes.length;
        for (const picture of reader.add(bytes)) {
          const timeMs = work.timesMs.shift()!;
          if (timeMs !== null) this.onPicture(timeMs, picture);
        }
      }
    });
    return work;
  }
}
