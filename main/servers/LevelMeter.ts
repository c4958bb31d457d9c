/** What is told of each stretch of a sound. */
export interface LoudnessRequest {
  /** Seconds. */
  startTime: number;
  /** Of each channel. */
  samplesPerLevel: number;
  /** The level of its mean power follows that of its loudest sample. */
  hasMeans: boolean;
}

const fullScale = 2 ** 15;
const channelCountAt = 22;

/** Tells how loud a WAV file with 16-bit samples is, piece by piece: levels from 0 to 1. */
export class LevelMeter {
  /** Of all channels together; 0 until the file's head has told how many there are. */
  private valuesPerLevel = 0;
  /** What came last and isn't complete: the head, or a sample. */
  private rest = Buffer.alloc(0);
  private count = 0;
  private peak = 0;
  private power = 0;

  constructor(private readonly request: Omit<LoudnessRequest, 'startTime'>) {}

  read(piece: Uint8Array): number[] {
    let bytes = Buffer.concat([this.rest, piece]);
    if (this.valuesPerLevel === 0) bytes = this.readHead(bytes);
    const length = this.valuesPerLevel > 0 ? bytes.length & ~1 : 0;
    this.rest = bytes.subarray(length);
    return this.measure(new Int16Array(bytes.buffer, bytes.byteOffset, length / 2));
  }

  /** The last level, of a stretch that may be shorter. */
  end(): number[] {
    return this.count > 0 ? this.endLevel() : [];
  }

  /** Answers what follows the head once that is complete. */
  private readHead(bytes: Buffer<ArrayBuffer>): Buffer<ArrayBuffer> {
    const dataAt = bytes.indexOf('data');
    if (dataAt < 0 || bytes.length < dataAt + 8) return bytes;
    this.valuesPerLevel = this.request.samplesPerLevel * bytes.readUInt16LE(channelCountAt);
    return bytes.subarray(dataAt + 8);
  }

  private measure(values: Int16Array): number[] {
    const levels: number[] = [];
    for (let from = 0; from < values.length; ) {
      const to = Math.min(values.length, from + this.valuesPerLevel - this.count);
      let { peak, power } = this;
      for (let i = from; i < to; i++) {
        const value = Math.abs(values[i]!);
        if (value > peak) peak = value;
        power += value * value;
      }
      this.peak = peak;
      this.power = power;
      this.count += to - from;
      if (this.count === this.valuesPerLevel) levels.push(...this.endLevel());
      from = to;
    }
    return levels;
  }

  private endLevel(): number[] {
    const mean = Math.sqrt(this.power / this.count);
    const levels = this.request.hasMeans ? [this.peak, mean] : [this.peak];
    this.count = 0;
    this.peak = 0;
    this.power = 0;
    return levels.map((level) => level / fullScale);
  }
}
