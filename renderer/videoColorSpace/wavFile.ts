/*
 * Builds a WAV file in a single buffer whose size is fixed at the start. The header is written at
 * once from the expected number of samples, and each appended block then fills the space behind
 * it, left and right in turn.
 */
import type { Stereo } from './SoundFile';

const CHANNELS = 2;
const SAMPLE_BYTES = 2;
const HEADER_BYTES = 44;

function writeHeader(header: DataView, sampleCount: number, sampleRate: number): void {
  const blockBytes = CHANNELS * SAMPLE_BYTES;
  // A sample here is a pair of left and right: 48,000 of them take 192,000 bytes.
  const dataBytes = sampleCount * blockBytes;
  const writeText = (offset: number, text: string) => {
    for (const [i, letter] of [...text].entries())
      header.setUint8(offset + i, letter.charCodeAt(0));
  };
  writeText(0, 'RIFF');
  // The size leaves out the first 8 bytes, so 10 samples give 36 + 40 = 76.
  header.setUint32(4, HEADER_BYTES - 8 + dataBytes, true);
  writeText(8, 'WAVEfmt ');
  header.setUint32(16, 16, true);
  header.setUint16(20, 1, true);
  header.setUint16(22, CHANNELS, true);
  header.setUint32(24, sampleRate, true);
  header.setUint32(28, sampleRate * blockBytes, true);
  header.setUint16(32, blockBytes, true);
  header.setUint16(34, 8 * SAMPLE_BYTES, true);
  writeText(36, 'data');
  header.setUint32(40, dataBytes, true);
}

const toInteger = (sample: number) => {
  // Without the limit a loud sample would wrap round in 16 bits: 1.5 would become -16,386 instead
  // of 32,767.
  const clamped = Math.min(1, Math.max(-1, sample));
  return clamped * (clamped < 0 ? 32_768 : 32_767);
};

/** A WAV file of a known length that is filled block by block: 16 bits, two channels. */
export class WavFile {
  readonly bytes: Uint8Array<ArrayBuffer>;
  /** Little-endian like the file, as on every machine that runs a browser. */
  private readonly samples: Int16Array;
  private written = 0;

  constructor(sampleCount: number, sampleRate: number) {
    this.bytes = new Uint8Array(HEADER_BYTES + sampleCount * CHANNELS * SAMPLE_BYTES);
    // A view of the same buffer, so what is written here appears in `bytes`.
    this.samples = new Int16Array(this.bytes.buffer, HEADER_BYTES);
    writeHeader(new DataView(this.bytes.buffer), sampleCount, sampleRate);
  }

  /**
   * Samples beyond the promised count are dropped, as typed arrays ignore writes past their end;
   * if fewer come, the rest stays silent.
   */
  append([left, right]: Stereo): void {
    for (let i = 0; i < left.length; i++) {
      this.samples[this.written++] = toInteger(left[i]!);
      this.samples[this.written++] = toInteger(right[i]!);
    }
  }
}
