import { changeCropOfPlace, isSameCrop } from '../../project/cropRegion';
import type { CropRegion, ZoomDepth, ZoomFocus, ZoomRegion } from '../../project/types';
import { clampZoomFocus, ZOOM_DEPTH_SCALES } from '../../project/zoomDefaults';

/** Reported while no zoom is active; the camera stands still then, wherever it points. */
export const defaultZoomFocus: Readonly<ZoomFocus> = { cx: 0.5, cy: 0.5 };

/** The focus points at which the zoomed window stays inside the video. */
function zoomFocusBounds(scale: number) {
  const half = 1 / (2 * Math.max(1, scale));
  return { minX: half, maxX: 1 - half, minY: half, maxY: 1 - half };
}

export function clampFocusForScale(focus: ZoomFocus, scale: number): ZoomFocus {
  const { minX, maxX, minY, maxY } = zoomFocusBounds(scale);
  return {
    cx: Math.min(maxX, Math.max(minX, focus.cx)),
    cy: Math.min(maxY, Math.max(minY, focus.cy)),
  };
}

export function clampRegionFocus(region: Pick<ZoomRegion, 'focus'>, scale: number): ZoomFocus {
  return clampFocusForScale(region.focus, scale);
}

export function clampFocusForDepth(focus: ZoomFocus, depth: ZoomDepth): ZoomFocus {
  return clampFocusForScale(clampZoomFocus(focus), ZOOM_DEPTH_SCALES[depth]);
}

/**
 * Converts the focus of the zooms to the picture that this crop shows, so that they still show the
 * same things.
 */
export function placeZoomsInCrop(zooms: readonly ZoomRegion[], crop: CropRegion): ZoomRegion[] {
  return zooms.map((zoom) => {
    if (isSameCrop(zoom.placedIn, crop)) return zoom;
    const { cx, cy } = zoom.focus;
    const place = { position: { x: 100 * cx, y: 100 * cy }, size: { width: 0, height: 0 } };
    const { position } = changeCropOfPlace(place, zoom.placedIn, crop);
    return { ...zoom, focus: clampZoomFocus({ cx: position.x / 100, cy: position.y / 100 }) };
  });
}
