/*
 * Finds, loads and draws the pictures of image annotations. An export calls
 * preloadAnnotationImages once and hands the result to drawImageAnnotation for each drawing;
 * without it, the image is loaded while drawing. Both get the data URL from annotationImageSource,
 * which is also the key of the cache, so they always look for the same entry. An image that can't
 * be loaded is left out without an error.
 */
import type { AnnotationRegion } from '../../project/types';
import type { DrawingContext } from '../frame/canvas';
import type { Rect } from '../geometry';

/** Made once for an export, so that no frame waits for an image. */
export interface AnnotationAssets {
  /** By data URL. */
  imageCache: Map<string, HTMLImageElement>;
}

/** Only images that the document carries itself are drawn. */
export function annotationImageSource(
  annotation: Pick<AnnotationRegion, 'imageContent' | 'content'>,
): string | null {
  // An empty imageContent falls through to content as well, which is why this isn't `??`.
  const source = annotation.imageContent || annotation.content;
  return source.startsWith('data:image') ? source : null;
}

async function loadAnnotationImage(dataUrl: string): Promise<HTMLImageElement | null> {
  const image = new Image();
  image.src = dataUrl;
  try {
    // Waits until the image can be drawn at once, and rejects if its data is broken.
    await image.decode();
    return image;
  } catch {
    return null;
  }
}

export async function preloadAnnotationImages(
  annotations: readonly AnnotationRegion[] = [],
): Promise<AnnotationAssets> {
  // A set, so that a picture used by several annotations is decoded once.
  const sources = new Set<string>();
  for (const annotation of annotations) {
    const source = annotation.type === 'image' ? annotationImageSource(annotation) : null;
    if (source) sources.add(source);
  }
  const imageCache: AnnotationAssets['imageCache'] = new Map();
  await Promise.all(
    Array.from(sources, async (source) => {
      const image = await loadAnnotationImage(source);
      if (image) imageCache.set(source, image);
    }),
  );
  return { imageCache };
}

/** The largest centred rectangle of the image's shape. */
export function containRect(imageWidth: number, imageHeight: number, room: Rect): Rect {
  // The smaller factor makes both sides fit. It may be above 1, so small images are enlarged.
  const scale = Math.min(room.width / imageWidth, room.height / imageHeight);
  const [width, height] = [imageWidth * scale, imageHeight * scale];
  return {
    x: room.x + (room.width - width) / 2,
    y: room.y + (room.height - height) / 2,
    width,
    height,
  };
}

export async function drawImageAnnotation(
  context: DrawingContext,
  annotation: AnnotationRegion,
  x: number,
  y: number,
  width: number,
  height: number,
  assets?: AnnotationAssets | null,
): Promise<void> {
  const source = annotationImageSource(annotation);
  if (!source) return;
  const image = assets?.imageCache.get(source) ?? (await loadAnnotationImage(source));
  // An image without a size of its own would make containRect divide by 0.
  if (!image || !(image.naturalWidth > 0 && image.naturalHeight > 0)) return;
  const place = containRect(image.naturalWidth, image.naturalHeight, { x, y, width, height });
  context.drawImage(image, place.x, place.y, place.width, place.height);
}
