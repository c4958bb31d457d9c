import { REFERENCE_FRAME_WIDTH } from '../../project/frameDefaults';
import type { MaskRect, Size } from '../frame/frameLayout';

/** The camera container's scale and position, in stage pixels. */
export interface CameraTransform {
  scale: number;
  x: number;
  y: number;
}

export const identityCamera: Readonly<CameraTransform> = { scale: 1, x: 0, y: 0 };

export interface ZoomTransformInput {
  stageSize: Size;
  baseMask: MaskRect;
  zoomScale: number;
  zoomProgress?: number;
  focusX: number;
  focusY: number;
}

export function isEmptyScene(stageSize: Size, mask: Size): boolean {
  return !(stageSize.width > 0 && stageSize.height > 0 && mask.width > 0 && mask.height > 0);
}

/**
 * A thinner strip of background than this beside the picture looks like a mistake. Pixels in a film
 * of the reference width.
 */
const THIN_STRIP_PX = 12;

/** The offset on one axis of a full zoom; a thin strip of background at an edge is closed. */
function placeFocus(
  focus: number,
  scale: number,
  stageLength: number,
  picture: { start: number; length: number },
  thin: number,
): number {
  const offset = stageLength / 2 - focus * scale;
  const before = offset + picture.start * scale;
  const after = stageLength - before - picture.length * scale;
  // A picture that doesn't fill the stage has background on both sides.
  if (before + after > 0) return offset;
  if (before > 0 && before < thin) return offset - before;
  return after > 0 && after < thin ? offset + after : offset;
}

/** Brings the focus to the middle of the stage, as far as the zoom has progressed. */
export function computeZoomTransform(input: ZoomTransformInput): CameraTransform {
  const { stageSize, baseMask, zoomScale, zoomProgress = 1 } = input;
  if (isEmptyScene(stageSize, baseMask)) return { ...identityCamera };
  const progress = Math.min(1, Math.max(0, zoomProgress));
  const focusX = baseMask.x + input.focusX * baseMask.width;
  const focusY = baseMask.y + input.focusY * baseMask.height;
  const { width, height } = stageSize;
  const thin = (THIN_STRIP_PX * Math.max(width, height)) / REFERENCE_FRAME_WIDTH;
  const columns = { start: baseMask.x, length: baseMask.width };
  const rows = { start: baseMask.y, length: baseMask.height };
  return {
    scale: 1 + (zoomScale - 1) * progress,
    x: placeFocus(focusX, zoomScale, width, columns, thin) * progress,
    y: placeFocus(focusY, zoomScale, height, rows, thin) * progress,
  };
}
