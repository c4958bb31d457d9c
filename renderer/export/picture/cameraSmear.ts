import type { CameraTransform } from '../../scene/camera/cameraTransform';
import type { Size } from '../../scene/frame/frameLayout';
import type { CameraBlur, CameraSample } from './frameContent';

/** Nearer to each other than this, more samples aren't seen. */
const SAMPLE_DISTANCE_PX = 4;
const MOST_SAMPLES = 9;

/**
 * The cameras whose pictures, laid over each other, show the blur that the filters of a graphics card
 * compute pixel by pixel.
 */
export function sampleCameraBlur(
  camera: CameraTransform,
  { motion, zoom }: CameraBlur,
  surface: Size,
): CameraSample[] {
  const length = Math.hypot(motion.velocity.x, motion.velocity.y);
  if (length > 0) {
    return spread(length, () => 1).map(({ part, weight }) => ({
      camera: {
        ...camera,
        x: camera.x + (part - 0.5) * motion.velocity.x,
        y: camera.y + (part - 0.5) * motion.velocity.y,
      },
      weight,
    }));
  }
  if (zoom.strength > 0) {
    const reach = (zoom.strength * Math.hypot(surface.width, surface.height)) / 2;
    // Only the corners move that far.
    return spread(reach / 2, (part) => part * (1 - part)).map(({ part, weight }) => {
      const growth = 1 / (1 - Math.min(0.9, zoom.strength * part));
      return {
        camera: {
          scale: camera.scale * growth,
          x: zoom.center.x + (camera.x - zoom.center.x) * growth,
          y: zoom.center.y + (camera.y - zoom.center.y) * growth,
        },
        weight,
      };
    });
  }
  return [{ camera, weight: 1 }];
}

/** Even parts of the way, from 0 to 1. */
function spread(lengthPx: number, weigh: (part: number) => number) {
  const count = Math.min(MOST_SAMPLES, Math.max(2, Math.ceil(lengthPx / SAMPLE_DISTANCE_PX)));
  const parts = Array.from({ length: count }, (_, index) => (index + 0.5) / count);
  const total = parts.reduce((sum, part) => sum + weigh(part), 0);
  return parts.map((part) => ({ part, weight: weigh(part) / total }));
}
