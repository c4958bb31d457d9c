import { makeColorsEven } from '../../../../bridge/makeColorsEven';

/** As an encoder takes them: brightness from 16 to 235, colours from 16 to 240 in half the size. */
function toVideoPixels(
  colours: Uint8Array,
  pixels: Uint8Array,
  width: number,
  height: number,
): void {
  const chroma = width * height;
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const at = 4 * (y * width + x);
      const [red, green, blue] = [colours[at]!, colours[at + 1]!, colours[at + 2]!];
      pixels[y * width + x] = 16.5 + 0.2568 * red + 0.5041 * green + 0.0979 * blue;
      if (x % 2 || y % 2) continue;
      const place = chroma + (y / 2) * (width / 2) + x / 2;
      pixels[place] = 128.5 - 0.1482 * red - 0.291 * green + 0.4392 * blue;
      pixels[place + chroma / 4] = 128.5 + 0.4392 * red - 0.3678 * green - 0.0714 * blue;
    }
  }
}

/** Only the pictures of a window whose size has changed come in other colours than those of video. */
export async function readVideoPixels(
  frame: VideoFrame,
  pixels: Uint8Array<ArrayBuffer>,
): Promise<void> {
  if (frame.format === 'I420') {
    const [, colours] = await frame.copyTo(pixels);
    makeColorsEven(pixels.buffer, colours!.offset);
    return;
  }
  const { displayWidth: width, displayHeight: height } = frame;
  const colours = new Uint8Array(4 * width * height);
  await frame.copyTo(colours, { format: 'RGBA' });
  toVideoPixels(colours, pixels, width, height);
}
