export type LoadedImage = HTMLImageElement | ImageBitmap;

/** Rejects when it can't be shown. The canvas on which it is drawn stays readable. */
export async function loadImage(url: string): Promise<LoadedImage> {
  try {
    // A bitmap is decoded only once. Drawing an image element decodes it anew for each canvas, and
    // the page waits meanwhile.
    return await createImageBitmap(await (await fetch(url)).blob());
  } catch {
    // SVG pictures can only be decoded by an image element.
    const image = new Image();
    image.crossOrigin = 'anonymous';
    image.src = url;
    await image.decode();
    return image;
  }
}
