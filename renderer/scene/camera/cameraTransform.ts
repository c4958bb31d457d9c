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

/** Brings the focus to the middle of the stage, as far as the zoom has progressed. */
export function computeZoomTransform(input: ZoomTransformInput): CameraTransform {
  const { stageSize, baseMask, zoomScale, zoomProgress = 1 } = input;
  if (isEmptyScene(stageSize, baseMask)) return { ...identityCamera };
  const progress = Math.min(1, Math.max(0, zoomProgress));
  const focusX = baseMask.x + input.focusX * baseMask.width;
  const focusY = baseMask.y + input.focusY * baseMask.height;
  return {
    scale: 1 + (zoomScale - 1) * progress,
    x: (stageSize.width / 2 - focusX * zoomScale) * progress,
    y: (stageSize.height / 2 - focusY * zoomScale) * progress,
  };
}
