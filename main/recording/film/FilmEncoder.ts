import type { FileHandle } from 'node:fs/promises';
import { awaitedLater } from '../../../bridge/awaitedLater';
import type { EncodedPicture, FilmEncoderOptions } from '../../../bridge/records/filmEncoder';
import { readStoredFrame } from '../../ffmpeg/readStoredFrame';
import { type Encoder, startEncoder } from '../../ffmpeg/startEncoder';
import { FlvReader } from './FlvReader';

/** What x264 is told; the true rate changes all the time. */
const NOMINAL_FRAME_RATE = 60;
const KEY_FRAME_EVERY = 100;

/**
 * How coarse pictures may be: nobody sees the finest. To keep to a bit rate by itself, x264 would need
 * half as much time again.
 */
const COARSENESS = { finest: 20, step: 4, coarsest: 36 };
/** So long is a film watched before a finer picture is tried. */
const WATCHED_SECONDS = 10;
/** So much more than its bit rate allows a film may need meanwhile. */
const SPARE_SECONDS = 3;

/** The colours that the browser gives the pictures of screens. */
const colourArgs = [
  ...['-colorspace', 'smpte170m', '-color_primaries', 'bt709'],
  ...['-color_trc', 'iec61966-2-1', '-color_range', 'tv'],
];

function buildArgs({ width, height }: FilmEncoderOptions, coarseness: number) {
  const megapixels = (width * height) / 1e6;
  return [
    ...['-hide_banner', '-loglevel', 'error', '-f', 'rawvideo', '-pix_fmt', 'yuv420p'],
    ...['-s:v', `${width}x${height}`, '-framerate', `${NOMINAL_FRAME_RATE}`, ...colourArgs],
    ...['-i', 'pipe:0', '-c:v', 'libx264', '-preset', 'ultrafast', '-tune', 'zerolatency'],
    ...['-qp', `${coarseness}`, '-g', `${KEY_FRAME_EVERY}`],
    ...['-threads', `${Math.ceil(megapixels / 1.5)}`],
    // One film can be made by several encoders, and has room for only one description.
    ...['-x264-params', `stitchable=1:level=${megapixels > 2.3 ? 5.2 : 4.2}`, ...colourArgs],
    ...['-f', 'flv', '-flush_packets', '1', 'pipe:1'],
  ];
}

const startX264 = (ffmpegPath: string, options: FilmEncoderOptions, coarseness: number) =>
  startEncoder(ffmpegPath, buildArgs(options, coarseness), { hasOutput: true, isLive: true });

/** x264 at work on a film while it is recorded. */
export class FilmEncoder {
  private readonly frame: Buffer;
  private encoded: EncodedPicture[] = [];
  /** Settles when the latest frame has been taken, or has failed. */
  private taking: Promise<unknown> = Promise.resolve();
  /** Settles when all encoders so far have ended. */
  private reading: Promise<void> = Promise.resolve();
  private coarseness = COARSENESS.finest;
  /** What has come since then. */
  private watched = { since: performance.now(), bytes: 0 };

  private constructor(
    private readonly ffmpegPath: string,
    private readonly file: FileHandle,
    private readonly options: FilmEncoderOptions,
    private encoder: Encoder,
  ) {
    this.frame = Buffer.allocUnsafeSlow(1.5 * options.width * options.height);
    this.follow(encoder);
  }

  /** The file is closed with the encoder. */
  static async open(ffmpegPath: string, file: FileHandle, options: FilmEncoderOptions) {
    const encoder = await startX264(ffmpegPath, options, COARSENESS.finest);
    return new FilmEncoder(ffmpegPath, file, options, encoder);
  }

  /** Settles when the frames have been taken, with the pictures that are ready by then. */
  encode(places: readonly number[]): Promise<EncodedPicture[]> {
    const taken = this.taking.then(() => this.take(places));
    this.taking = taken.catch(() => {});
    return taken;
  }

  /** Answers the last pictures. */
  async finish(): Promise<EncodedPicture[]> {
    await this.taking;
    await this.encoder.finish();
    await this.reading;
    return this.encoded.splice(0);
  }

  async close(): Promise<void> {
    await this.encoder.kill();
    await this.taking;
    // Meanwhile the next one may have taken its place.
    await this.encoder.kill();
    await this.file.close();
  }

  private async take(places: readonly number[]): Promise<EncodedPicture[]> {
    const coarseness = this.chooseCoarseness();
    if (coarseness !== this.coarseness) await this.changeTo(coarseness);
    for (const place of places) {
      await readStoredFrame(this.file, place, this.frame);
      await this.encoder.write(this.frame);
    }
    return this.encoded.splice(0);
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
    awaitedLater(this.encoder.finish());
    this.encoder = next;
    this.coarseness = coarseness;
    this.follow(next);
  }

  private follow({ output }: Encoder): void {
    this.reading = this.reading.then(async () => {
      const reader = new FlvReader();
      for await (const bytes of output!) {
        this.watched.bytes += bytes.length;
        this.encoded.push(...reader.add(bytes));
      }
    });
  }
}
