/** More than the photos of most cameras have. Each pixel costs time and memory at every redraw. */
const MOST_PIXELS = 50_000_000;
/** Enough for a film of 4K, also when the picture has another shape. */
const SHRUNK_PIXELS = 2 * 3840 * 2160;

/** Reads only the file's header: nothing is decoded. */
async function readPictureSize(picture: Blob): Promise<{ width: number; height: number }> {
  const url = URL.createObjectURL(picture);
  try {
    return await new Promise((resolve, reject) => {
      const image = new Image();
      image.onload = () => resolve({ width: image.naturalWidth, height: image.naturalHeight });
      image.onerror = reject;
      image.src = url;
    });
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** The same picture, or a smaller one when it has more pixels than any film shows. */
export async function shrinkPicture(picture: Blob): Promise<Blob> {
  try {
    const { width, height } = await readPictureSize(picture);
    if (!(width * height > MOST_PIXELS)) return picture;
    const scale = Math.sqrt(SHRUNK_PIXELS / (width * height));
    const bitmap = await createImageBitmap(picture, {
      resizeWidth: Math.max(1, Math.floor(width * scale)),
      resizeHeight: Math.max(1, Math.floor(height * scale)),
      resizeQuality: 'medium',
    });
    const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
    canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap);
    return await canvas.convertToBlob({ type: picture.type, quality: 0.92 });
  } catch {
    // The component that shows the picture reports that it is damaged.
    return picture;
  }
}
