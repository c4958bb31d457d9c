import type { CropRegion } from '../../project/types';
import type { Size } from '../../scene/frame/frameLayout';

/** The shape of the recording as the crop leaves it, for the aspect ratio "native". */
export function previewAspectRatio(video: Size | null, crop?: CropRegion | null): number {
  if (!video || !(video.width > 0 && video.height > 0)) return 16 / 9;
  const width = video.width * (crop?.width ?? 1);
  const height = video.height * (crop?.height ?? 1);
  return width > 0 && height > 0 ? width / height : video.width / video.height;
}
