import { REFERENCE_FRAME_WIDTH } from '../../project/frameDefaults';
import type { AnnotationRegion, Span } from '../../project/types';
import type { CameraTransform } from '../camera/cameraTransform';
import type { Rect } from '../geometry';

/** Both ends are included. */
export function isRegionActiveAt({ startMs, endMs }: Span, timeMs: number): boolean {
  return Number.isFinite(startMs) && Number.isFinite(endMs) && startMs <= timeMs && timeMs <= endMs;
}

/**
 * The annotations on the screen, from bottom to top. Their spans must be on the same clock as the
 * time: source time, as the time projection's `effectiveAnnotationRegions` have them.
 */
export function activeAnnotationsAt(
  annotations: readonly AnnotationRegion[],
  timeMs: number,
): AnnotationRegion[] {
  return annotations
    .filter((annotation) => isRegionActiveAt(annotation, timeMs))
    .sort((a, b) => a.zIndex - b.zIndex);
}

/**
 * What the pixels of an annotation's style are multiplied with on a surface: text has the same size
 * relative to the video in the preview and in every export.
 */
export function annotationScale(videoRect: Pick<Rect, 'width'>): number {
  return videoRect.width / REFERENCE_FRAME_WIDTH;
}

/** Position and size are percentages of the visible video. */
export function placeAnnotation(
  { position, size }: Pick<AnnotationRegion, 'position' | 'size'>,
  videoRect: Rect,
): Rect {
  return {
    x: videoRect.x + (position.x / 100) * videoRect.width,
    y: videoRect.y + (position.y / 100) * videoRect.height,
    width: (size.width / 100) * videoRect.width,
    height: (size.height / 100) * videoRect.height,
  };
}

export function transformRect(rect: Rect, camera?: CameraTransform | null): Rect {
  if (!camera) return rect;
  return {
    x: rect.x * camera.scale + camera.x,
    y: rect.y * camera.scale + camera.y,
    width: rect.width * camera.scale,
    height: rect.height * camera.scale,
  };
}
