/** Video encoders let a still picture tremble a little. */
const TOLERANCE = 1;

const isNear = (a: number, b: number, shift: number) =>
  Math.abs(((a >>> shift) & 255) - ((b >>> shift) & 255)) <= TOLERANCE;

/**
 * Clears every pixel that is still on the screen from an earlier frame: it needs no room in the file,
 * and a dithered area that stands still doesn't flicker. `shown` holds what each pixel was when it was
 * last drawn, and is brought up to date. Pixels are packed RGBA.
 */
export function keepUnchanged(pixels: Uint32Array, shown: Uint32Array): void {
  for (let index = 0; index < pixels.length; index++) {
    const pixel = pixels[index]!;
    const before = shown[index]!;
    if (
      pixel === before ||
      (isNear(pixel, before, 24) &&
        isNear(pixel, before, 16) &&
        isNear(pixel, before, 8) &&
        isNear(pixel, before, 0))
    ) {
      pixels[index] = 0;
    } else {
      shown[index] = pixel;
    }
  }
}
