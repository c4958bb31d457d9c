import type { CropRegion, FramePadding } from './types';

/** The frame size against which settings in pixels are stated. */
export const REFERENCE_FRAME_WIDTH = 1920;
export const REFERENCE_FRAME_HEIGHT = 1080;

export const DEFAULT_PADDING: Readonly<FramePadding> = {
  top: 20,
  bottom: 20,
  left: 20,
  right: 20,
  linked: true,
};
export const MAX_PADDING = 100;
/** Top and bottom, while the sides aren't linked. */
export const MAX_VERTICAL_PADDING = 250;

export const DEFAULT_CROP_REGION: Readonly<CropRegion> = { x: 0, y: 0, width: 1, height: 1 };

export const DEFAULT_SHADOW_INTENSITY = 0.67;

export const DEFAULT_CAMERA_SPRING = {
  cameraSpringStiffnessMultiplier: 1,
  cameraSpringDampingMultiplier: 1.13,
  cameraSpringMassMultiplier: 1.12,
} as const;

/** macOS rounds the corners of its windows; a square frame around them looks wrong. */
export function getDefaultBorderRadius(
  platform: string = typeof navigator === 'undefined' ? '' : navigator.platform,
): number {
  return /mac/i.test(platform) ? 8 : 0;
}

/** Projects before version 2 store the radius in pixels of the reference frame. */
export function borderRadiusPxToPercent(px: number): number {
  return (px / REFERENCE_FRAME_HEIGHT) * 100;
}
