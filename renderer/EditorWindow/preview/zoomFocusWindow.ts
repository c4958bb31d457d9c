/*
 * Converts between a zoom's focus, held as fractions of the picture, and pixels on the stage. Both
 * directions clamp the focus for the depth, so they agree at the edges.
 */
import type { ZoomFocus, ZoomRegion } from '../../project/types';
import { ZOOM_DEPTH_SCALES } from '../../project/zoomDefaults';
import { clampFocusForDepth } from '../../scene/camera/zoomFocus';
import type { Point, Rect } from '../../scene/geometry';

type Zoom = Pick<ZoomRegion, 'depth' | 'focus'>;

/** The part of the picture that a zoom will show, in the stage's pixels. */
export function zoomFocusWindow({ depth, focus }: Zoom, mask: Rect): Rect {
  const { cx, cy } = clampFocusForDepth(focus, depth);
  const width = mask.width / ZOOM_DEPTH_SCALES[depth];
  const height = mask.height / ZOOM_DEPTH_SCALES[depth];
  return {
    x: mask.x + cx * mask.width - width / 2,
    y: mask.y + cy * mask.height - height / 2,
    width,
    height,
  };
}

/**
 * A mask without width or height is divided by 1 instead of 0, so the fractions stay finite.
 */
export function focusAtPoint(point: Point, mask: Rect, depth: ZoomRegion['depth']): ZoomFocus {
  return clampFocusForDepth(
    {
      cx: (point.x - mask.x) / Math.max(1, mask.width),
      cy: (point.y - mask.y) / Math.max(1, mask.height),
    },
    depth,
  );
}
