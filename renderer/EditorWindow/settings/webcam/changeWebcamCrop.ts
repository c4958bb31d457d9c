import type { CropRegion, WebcamOverlaySettings } from '../../../project/types';
import { getWebcamHeightPercentForCrop } from '../../../project/webcamOverlay';
import type { Size } from '../../../scene/frame/frameLayout';

/**
 * The webcam with another crop. A bubble that had the shape of its old crop takes that of the new
 * one; one that the user has shaped keeps its height.
 */
export function changeWebcamCrop(
  webcam: WebcamOverlaySettings,
  cropRegion: CropRegion,
  footage: Size | null,
): WebcamOverlaySettings {
  if (!footage) return { ...webcam, cropRegion };
  const { width, height } = webcam;
  const heightFor = (crop: CropRegion) =>
    getWebcamHeightPercentForCrop(width, width, footage.width, footage.height, crop);
  const hadShapeOfCrop = Math.abs(height - heightFor(webcam.cropRegion)) < 0.001;
  return {
    ...webcam,
    cropRegion,
    height: hadShapeOfCrop || width === height ? heightFor(cropRegion) : height,
  };
}
