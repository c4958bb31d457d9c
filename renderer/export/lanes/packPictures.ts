/*
 * Replaces the pictures in the frames' scripts with bitmaps, and returns new frames along with the
 * bitmaps to transfer. The frames passed in stay as they are.
 */
import type { LaneFrame } from './laneMessages';

/** Canvases can't leave their thread, copies of their pictures can. */
export async function packPictures(
  frames: readonly LaneFrame[],
): Promise<[LaneFrame[], ImageBitmap[]]> {
  const copies = new Map<CanvasImageSource, ImageBitmap>();
  const pack = async <Picture extends object>(picture: Picture): Promise<Picture> => {
    if (!('image' in picture)) return picture;
    const original = picture.image as OffscreenCanvas;
    // A caption that keeps the same canvas for 60 frames is copied once and listed once, as a
    // transfer list must not name anything twice.
    const image = copies.get(original) ?? (await createImageBitmap(original));
    copies.set(original, image);
    return { ...picture, image };
  };
  const packed: LaneFrame[] = [];
  for (const frame of frames) {
    const { annotations, caption } = frame.script;
    const script = {
      ...frame.script,
      annotations: await Promise.all(annotations.map(pack)),
      caption: caption && (await pack(caption)),
    };
    packed.push({ ...frame, script });
  }
  return [packed, [...copies.values()]];
}
