import type { GifColor } from 'gifenc';

/** Colours are looked up with this many bits a channel. */
const BITS = 6;
const DROPPED = 8 - BITS;
/** Differences this small are ignored, so that flat areas stay flat. */
const INVISIBLE = 3;

/**
 * Gives each pixel a colour of the palette and makes up for the difference in its neighbours, as Floyd
 * and Steinberg do. Cleared pixels get `clearIndex`. Pixels are packed RGBA.
 */
export function ditherToPalette(
  pixels: Uint32Array,
  width: number,
  palette: readonly GifColor[],
  clearIndex: number,
): Uint8Array {
  const indexes = new Uint8Array(pixels.length);
  const findNearest = createLookup(palette);
  // With a pixel of margin on both sides.
  let here = new Float32Array(3 * (width + 2));
  let below = new Float32Array(3 * (width + 2));
  for (let start = 0; start < pixels.length; start += width) {
    for (let x = 0; x < width; x++) {
      const pixel = pixels[start + x]!;
      if (pixel === 0) {
        indexes[start + x] = clearIndex;
        continue;
      }
      const error = 3 * (x + 1);
      const red = clampByte((pixel & 255) + here[error]!);
      const green = clampByte(((pixel >>> 8) & 255) + here[error + 1]!);
      const blue = clampByte(((pixel >>> 16) & 255) + here[error + 2]!);
      const index = findNearest(red, green, blue);
      indexes[start + x] = index;
      const color = palette[index]!;
      spread(here, below, error, red - color[0]);
      spread(here, below, error + 1, green - color[1]);
      spread(here, below, error + 2, blue - color[2]);
    }
    [here, below] = [below, here];
    below.fill(0);
  }
  return indexes;
}

function clampByte(value: number): number {
  return Math.min(255, Math.max(0, value));
}

function spread(here: Float32Array, below: Float32Array, place: number, difference: number): void {
  if (Math.abs(difference) <= INVISIBLE) return;
  here[place + 3]! += (difference * 7) / 16;
  below[place - 3]! += (difference * 3) / 16;
  below[place]! += (difference * 5) / 16;
  below[place + 3]! += difference / 16;
}

function createLookup(palette: readonly GifColor[]) {
  const known = new Int16Array(1 << (3 * BITS)).fill(-1);
  return (red: number, green: number, blue: number): number => {
    const key = ((red >> DROPPED) << (2 * BITS)) | ((green >> DROPPED) << BITS) | (blue >> DROPPED);
    let index = known[key]!;
    if (index < 0) {
      index = nearestIndex(palette, red, green, blue);
      known[key] = index;
    }
    return index;
  };
}

function nearestIndex(
  palette: readonly GifColor[],
  red: number,
  green: number,
  blue: number,
): number {
  let nearest = 0;
  let smallest = Number.POSITIVE_INFINITY;
  for (let index = 0; index < palette.length; index++) {
    const color = palette[index]!;
    const distance = (color[0] - red) ** 2 + (color[1] - green) ** 2 + (color[2] - blue) ** 2;
    if (distance < smallest) {
      smallest = distance;
      nearest = index;
    }
  }
  return nearest;
}
