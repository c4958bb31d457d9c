import type { Stereo } from '../../scene/audio/stereo';
import type { SoundBlock } from '../../scene/media/demuxerMessages';
import { MediaDemuxer, openMedia } from '../../scene/media/MediaDemuxer';
import { addressSoundCopy } from '../../scene/media/mediaReferences';
import { resolveStreamableMediaUrl } from '../../scene/media/mediaUrls';
import { Resampler } from './resample';

export const EXPORT_AUDIO_SAMPLE_RATE = 48_000;

/** Blocks follow each other without a break, although their times are rounded in some files. */
const CONTINUOUS_SECONDS = 0.03;
/** A decoder needs this much before a place until it is right there. */
const RUN_UP_SECONDS = 0.2;
/** Further ahead it is faster to start anew than to decode what lies between. */
const SKIPPED_SECONDS = 5;

/** The highest rate that a file with HE-AAC names. */
const HIGHEST_HALF_RATE = 24_000;

/** HE-AAC sounds at twice the rate that its file names, and often nothing but its decoder tells so. */
async function findRate(demuxer: MediaDemuxer): Promise<number | undefined> {
  const { codec = '', sampleRate } = demuxer.info.audio?.decoderConfig ?? {};
  if (!codec.startsWith('mp4a') || sampleRate! > HIGHEST_HALF_RATE) return sampleRate;
  for await (const block of demuxer.readSound(0)) return block.sampleRate;
  return sampleRate;
}

/** Sound of other formats is decoded from a copy that the main process makes. */
async function openDecodable(path: string): Promise<MediaDemuxer> {
  const demuxer = await openMedia(path);
  if (demuxer.info.audio?.canDecode !== false) return demuxer;
  demuxer.destroy();
  const copy = addressSoundCopy(await resolveStreamableMediaUrl(path), 'decodable');
  try {
    if (copy) return await MediaDemuxer.open(copy);
  } catch (error) {
    console.warn('The sound can’t be decoded by FFmpeg either:', error);
  }
  throw new Error('The format of the sound is unknown');
}

/** Gives any part of a sound file at the rate of the export, and holds only what lies around it. */
export class SoundFile {
  private blocks: AsyncGenerator<SoundBlock, void, undefined> | null = null;
  private rate = EXPORT_AUDIO_SAMPLE_RATE;
  private resampler: Resampler | null = null;
  /** Decoded samples at the file's own rate, from `start` on. */
  private decoded: Stereo = [new Float32Array(0), new Float32Array(0)];
  private start = 0;
  private end = 0;
  private isOver = false;

  private constructor(private readonly demuxer: MediaDemuxer) {}

  static async open(path: string): Promise<SoundFile> {
    const demuxer = await openDecodable(path);
    const file = new SoundFile(demuxer);
    const rate = await findRate(demuxer).catch((error) => {
      file.close();
      throw error;
    });
    if (rate && rate !== EXPORT_AUDIO_SAMPLE_RATE) {
      file.rate = rate;
      file.resampler = new Resampler(rate, EXPORT_AUDIO_SAMPLE_RATE);
    }
    return file;
  }

  /** Seconds. */
  get duration(): number {
    return this.demuxer.info.audio?.duration ?? 0;
  }

  /** Samples of the export's rate, from any place; silence where the file has none. */
  async read(start: number, count: number): Promise<Stereo> {
    const { resampler } = this;
    if (!resampler) return this.readDecoded(start, start + count);
    const range = resampler.rangeFor(start, count);
    const [left, right] = await this.readDecoded(...range);
    return [resampler.resample(left, start, count), resampler.resample(right, start, count)];
  }

  close(): void {
    this.demuxer.destroy();
  }

  private async readDecoded(start: number, end: number): Promise<Stereo> {
    const isAhead = !this.isOver && start > this.end + SKIPPED_SECONDS * this.rate;
    if (!this.blocks || start < this.start || isAhead) this.startAt(start);
    while (this.end < end) {
      const block = await this.blocks!.next();
      if (block.done) {
        this.isOver = true;
        break;
      }
      this.append(block.value, start);
    }
    return this.decoded.map((samples) => {
      const part = new Float32Array(end - start);
      const from = Math.max(start, this.start);
      const until = Math.min(end, this.end);
      if (until > from) {
        part.set(samples.subarray(from - this.start, until - this.start), from - start);
      }
      return part;
    }) as Stereo;
  }

  private startAt(sample: number): void {
    void this.blocks?.return();
    const startTime = sample / this.rate - RUN_UP_SECONDS;
    this.blocks = this.demuxer.readSound(startTime);
    this.isOver = false;
    this.start = this.end = Math.floor(startTime * this.rate);
    this.decoded = [new Float32Array(0), new Float32Array(0)];
  }

  /** `needed` is the first sample that will still be asked for, but for a look back. */
  private append({ timestamp, left, right }: SoundBlock, needed: number): void {
    const noted = Math.round(timestamp * this.rate);
    const isFirst = this.end === this.start;
    if (isFirst) this.start = this.end = Math.min(this.start, noted);
    const isContinuous = Math.abs(noted - this.end) < CONTINUOUS_SECONDS * this.rate;
    const place = !isFirst && isContinuous ? this.end : Math.max(this.start, noted);
    this.makeRoom(Math.min(needed, this.end) - this.rate, place + left.length);
    this.decoded[0].set(left, place - this.start);
    this.decoded[1].set(right, place - this.start);
    this.end = Math.max(this.end, place + left.length);
  }

  /** Forgets what lies before `needed` when there is no more room. */
  private makeRoom(needed: number, end: number): void {
    if (end - this.start <= this.decoded[0].length) return;
    const start = Math.max(this.start, needed);
    const length = Math.max(2 * (end - start), 4 * this.rate);
    this.decoded = this.decoded.map((samples) => {
      const roomier = new Float32Array(length);
      roomier.set(samples.subarray(start - this.start, this.end - this.start));
      return roomier;
    }) as Stereo;
    this.start = start;
  }
}
