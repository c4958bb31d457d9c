import { GIFEncoder, type GifColor, quantize } from 'gifenc';
import { ditherToPalette } from './ditherToPalette';

export interface GifFrame {
  /** Packed RGBA. What is cleared shows the frame before. */
  pixels: Uint32Array;
  width: number;
  height: number;
  /** Hundredths of a second. */
  delay: number;
  /** Only for the first frame: how often the GIF is repeated; see `getGifRepeat`. */
  repeat?: number;
}

/** One colour of the 256 stands for "unchanged". */
const MOST_COLORS = 255;
/** More pixels don't make a better palette, only a slower one. */
const PALETTE_SAMPLES = 100_000;
const KEEP_FRAME = 1;

/** The bytes of one frame; those of the first begin the file. */
export function encodeGifFrame({ pixels, width, height, delay, repeat }: GifFrame) {
  const colors = choosePalette(pixels);
  const clearIndex = colors.length;
  const isFirst = repeat !== undefined;
  const encoder = GIFEncoder({ auto: false, initialCapacity: pixels.length });
  if (isFirst) encoder.writeHeader();
  encoder.writeFrame(ditherToPalette(pixels, width, colors, clearIndex), width, height, {
    palette: [...colors, [0, 0, 0]],
    delay: 10 * delay,
    first: isFirst,
    repeat,
    transparent: true,
    transparentIndex: clearIndex,
    dispose: KEEP_FRAME,
  });
  return encoder.bytes();
}

function choosePalette(pixels: Uint32Array): GifColor[] {
  const drawn = pixels.filter((pixel) => pixel !== 0);
  if (drawn.length === 0) return [[0, 0, 0]];
  const distance = Math.ceil(drawn.length / PALETTE_SAMPLES);
  const samples = distance === 1 ? drawn : drawn.filter((_, index) => index % distance === 0);
  return quantize(new Uint8Array(samples.buffer), MOST_COLORS);
}
