/*
 * Lays out the webcam bubble for one frame from the overlay settings, the surface size and the
 * webcam's own size. The bubble's size is computed first, because its position and corner radius
 * depend on it; the picture is then scaled so that its crop covers that size.
 */
import { getCropSourceRect } from '../../project/cropRegion';
import type { WebcamOverlaySettings } from '../../project/types';
import {
  computeWebcamOverlayPosition,
  computeWebcamOverlaySize,
  getWebcamCornerRadius,
  getWebcamHeightPercentForCrop,
  scalePxToFrameWidth,
} from '../../project/webcamOverlay';
import type { Rect, RoundedRect } from '../geometry';
import type { Size } from './frameLayout';

/** The webcam of one frame, in pixels of the surface. */
interface WebcamBubble extends RoundedRect {
  /** Where the whole webcam picture lies inside the bubble, so that its crop fills it. */
  picture: Rect | null;
}

/** `zoomScale` is the scale that the camera really has. */
export function layoutWebcamBubble(
  webcam: WebcamOverlaySettings,
  surface: Size,
  webcamSize: Size | null,
  zoomScale: number,
): WebcamBubble {
  // Size and position are computed from this one object, so both use the same surface and the same
  // scaled margin.
  const container = {
    containerWidth: surface.width,
    containerHeight: surface.height,
    margin: scalePxToFrameWidth(webcam.margin, surface.width),
  };
  const { width, height } = computeWebcamOverlaySize({
    ...container,
    widthPercent: webcam.width,
    heightPercent: getWebcamHeightPercentForCrop(
      webcam.width,
      webcam.height,
      webcamSize?.width,
      webcamSize?.height,
      webcam.cropRegion,
    ),
    zoomScale,
    reactToZoom: webcam.reactToZoom,
  });
  const { x, y } = computeWebcamOverlayPosition({
    ...container,
    width,
    height,
    positionPreset: webcam.positionPreset,
    positionX: webcam.positionX,
    positionY: webcam.positionY,
    legacyCorner: webcam.corner,
  });
  return {
    x,
    y,
    width,
    height,
    radius: getWebcamCornerRadius(webcam.roundness, width, height),
    picture: webcamSize && coverWithCrop(webcam, { width, height }, webcamSize),
  };
}

/**
 * The result is relative to the bubble's own corner. The larger of the two ratios leaves no gap,
 * and the surplus is split evenly. With a 200x200 bubble, a 640x480 source and a crop of 400x480
 * at (120, 0), the scale is 0.5 and the picture is 320x240 at (-60, -20).
 */
function coverWithCrop(webcam: WebcamOverlaySettings, bubble: Size, source: Size): Rect {
  const { sx, sy, sw, sh } = getCropSourceRect(webcam.cropRegion, source.width, source.height);
  const scale = Math.max(bubble.width / sw, bubble.height / sh);
  return {
    x: (bubble.width - sw * scale) / 2 - sx * scale,
    y: (bubble.height - sh * scale) / 2 - sy * scale,
    width: source.width * scale,
    height: source.height * scale,
  };
}
