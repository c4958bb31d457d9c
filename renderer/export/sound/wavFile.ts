import type { Stereo } from '../../scene/audio/stereo';

const CHANNELS = 2;
const SAMPLE_BYTES = 2;
const HEADER_BYTES = 44;

/** The sizes in a WAV file can't be larger. FFmpeg then reads on to the end of the file. */
const LARGEST_SIZE = 0xffff_ffff;

/** The start of a WAV file of two channels with 16 bits a sample. */
export function createWavHeader(sampleCount: number, sampleRate: number): Uint8Array {
  const header = new DataView(new ArrayBuffer(HEADER_BYTES));
  const blockBytes = CHANNELS * SAMPLE_BYTES;
  const dataBytes = sampleCount * blockBytes;
  const writeText = (offset: number, text: string) => {
    for (const [i, letter] of [...text].entries())
      header.setUint8(offset + i, letter.charCodeAt(0));
  };
  writeText(0, 'RIFF');
  header.setUint32(4, Math.min(LARGEST_SIZE, HEADER_BYTES - 8 + dataBytes), true);
  writeText(8, 'WAVEfmt ');
  header.setUint32(16, 16, true);
  header.setUint16(20, 1, true);
  header.setUint16(22, CHANNELS, true);
  header.setUint32(24, sampleRate, true);
  header.setUint32(28, sampleRate * blockBytes, true);
  header.setUint16(32, blockBytes, true);
  header.setUint16(34, 8 * SAMPLE_BYTES, true);
  writeText(36, 'data');
  header.setUint32(40, Math.min(LARGEST_SIZE, dataBytes), true);
  return new Uint8Array(header.buffer);
}

const toInteger = (sample: number) => {
  const clamped = Math.min(1, Math.max(-1, sample));
  return clamped * (clamped < 0 ? 32_768 : 32_767);
};

/** Little-endian like the file, as on every machine that runs a browser. */
export function toPcm([left, right]: Stereo): Uint8Array {
  const samples = new Int16Array(CHANNELS * left.length);
  for (let i = 0; i < left.length; i++) {
    samples[2 * i] = toInteger(left[i]!);
    samples[2 * i + 1] = toInteger(right[i]!);
  }
  return new Uint8Array(samples.buffer);
}
