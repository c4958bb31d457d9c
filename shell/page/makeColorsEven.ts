/**
 * Encoders drop colours that are only one step away from grey, but only in the first picture and in
 * every key picture, so that the film would change its tint there. They keep even steps. The browser
 * has rounded all colours of a captured picture down, so this rounds odd ones up. `pixels` are in I420,
 * and their colours begin at `colorsStart`.
 */
export function makeColorsEven(pixels: ArrayBuffer, colorsStart: number): void {
  const start = Math.ceil(colorsStart / 4) * 4;
  const colors = new Uint32Array(pixels, start, Math.floor((pixels.byteLength - start) / 4));
  for (let index = 0; index < colors.length; index += 1) {
    const four = colors[index]!;
    colors[index] = four + (four & 0x01010101);
  }
}
