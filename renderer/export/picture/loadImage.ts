export type LoadedImage = HTMLImageElement | ImageBitmap;

/** Rejects when it can't be shown. The canvas on which it is drawn stays readable. */
export async function loadImage(url: string): Promise<LoadedImage> {
  try {
    // The page would have to wait for an element's picture: each canvas decodes it anew.
    return await createImageBitmap(await (await fetch(url)).blob());
  } catch {
    // Only an element shows pictures that are made of shapes.
    const image = new Image();
    image.crossOrigin = 'anonymous';
    image.src = url;
    await image.decode();
    return image;
  }
}
