import { changeCropOfPlace, isSameCrop } from '../../project/cropRegion';
import { REFERENCE_FRAME_WIDTH } from '../../project/frameDefaults';
import type { AnnotationRegion, CropRegion } from '../../project/types';
import type { CameraTransform } from '../camera/cameraTransform';
import type { MaskRect } from '../frame/frameLayout';
import type { Rect } from '../geometry';
import { MOST_EARLY_MS } from '../media/FramePicker';

/**
 * Both ends are included. Regions begin and end at whole milliseconds, but the picture that one begins
 * with may have come a fraction earlier. A blur begins as early as an export may show that picture.
 */
function isActiveAt({ type, startMs, endMs }: AnnotationRegion, timeMs: number): boolean {
  const wholeMs = Math.round(timeMs);
  const firstMs = type === 'blur' ? startMs - MOST_EARLY_MS : startMs;
  return (
    Number.isFinite(startMs) && Number.isFinite(endMs) && firstMs <= wholeMs && wholeMs <= endMs
  );
}

/**
 * The annotations on the screen, from bottom to top. Their spans must be on the same clock as the
 * times: source time, as the time projection's `effectiveAnnotationRegions` have them.
 *
 * An export may show a picture before its time `pictureMs`, or a little after it. What a blur hides of it
 * then is hidden there, too; a picture that stands still for longer is seen again when the blur ends.
 */
export function activeAnnotationsAt(
  annotations: readonly AnnotationRegion[],
  timeMs: number,
  pictureMs = timeMs,
): AnnotationRegion[] {
  const hiddenMs = Math.max(pictureMs, timeMs - MOST_EARLY_MS);
  const active = annotations.filter(
    (annotation) =>
      isActiveAt(annotation, timeMs) ||
      (annotation.type === 'blur' && isActiveAt(annotation, hiddenMs)),
  );
  return active
    .filter((annotation) => !isFollowed(annotation, active))
    .sort((a, b) => a.zIndex - b.zIndex);
}

/**
 * Where two blocks of a row touch, both texts would flash up over each other for one frame. What is
 * blurred stays hidden until the very end.
 */
const isFollowed = ({ type, trackIndex, endMs }: AnnotationRegion, active: AnnotationRegion[]) =>
  type !== 'blur' &&
  active.some((other) => other.trackIndex === trackIndex && other.startMs === endMs);

/**
 * The factor for all pixel sizes in an annotation's style. It keeps text at the same size relative
 * to the recording, in the preview, in every export and after another crop.
 */
export function annotationScale(
  { width, sourceCrop }: Pick<MaskRect, 'width' | 'sourceCrop'>,
  { placedIn }: Pick<AnnotationRegion, 'placedIn'>,
): number {
  const scale = width / REFERENCE_FRAME_WIDTH;
  return sourceCrop ? (scale * placedIn.width) / sourceCrop.width : scale;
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

/** Rounding may leave this much of a percent missing at an edge. */
const ROUNDING_PERCENT = 0.001;

/**
 * Cuts a stretch off at the picture's edges; the length isn't above 0 when nothing of it is in the
 * picture.
 */
function cutToPicture(start: number, length: number) {
  const from = Math.max(0, start);
  const to = Math.min(100, start + length);
  return { start: from, length: to - from, isCut: length - (to - from) > ROUNDING_PERCENT };
}

/**
 * Places the annotations in the picture that this crop shows, so that they lie over the same things
 * as before. Annotations over a part that was cropped away are left out.
 */
export function placeInCrop(
  annotations: readonly AnnotationRegion[],
  crop: CropRegion,
): AnnotationRegion[] {
  return annotations.flatMap((annotation) => {
    const { placedIn, style } = annotation;
    if (isSameCrop(placedIn, crop)) return annotation;
    const { position, size } = changeCropOfPlace(annotation, placedIn, crop);
    const across = cutToPicture(position.x, size.width);
    const down = cutToPicture(position.y, size.height);
    if (across.length <= 0 || down.length <= 0) return [];
    const isCutBlur = annotation.type === 'blur' && (across.isCut || down.isCut);
    if (!isCutBlur) return { ...annotation, position, size };
    return {
      ...annotation,
      // A blur that reached beyond the picture would blur the background, too.
      position: { x: across.start, y: down.start },
      size: { width: across.length, height: down.length },
      // Round corners at the picture's edge would show what is to be hidden.
      style: { ...style, borderRadius: 0 },
    };
  });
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
