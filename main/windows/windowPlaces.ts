import type { Rect, Size } from '../../shell';

const barSize = { width: 860, height: 540 };
const toastSize = { width: 420, height: 196 };
const toastMargin = 16;

/** Large text leaves little room on a small screen. */
export function noLargerThan(area: Size, { width, height }: Size): Size {
  return { width: Math.min(width, area.width), height: Math.min(height, area.height) };
}

export function centredIn(area: Rect, size: Size, round = Math.round): Rect {
  const { width, height } = noLargerThan(area, size);
  return {
    x: round(area.x + (area.width - width) / 2),
    y: round(area.y + (area.height - height) / 2),
    width,
    height,
  };
}

/**
 * The whole work area where clicks pass through the launch bar's window. Elsewhere the window is cut
 * to what its page shows; it always has room for an open menu, because a window that grows shows its
 * old picture in the wrong place for a moment.
 */
export function computeHudBounds(workArea: Rect, passthroughSupported: boolean): Rect {
  if (passthroughSupported) return { ...workArea };
  const { width, height } = noLargerThan(workArea, barSize);
  return {
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + workArea.height - height),
    width,
    height,
  };
}

export function toastBoundsIn(workArea: Rect): Rect {
  return {
    ...toastSize,
    x: workArea.x + workArea.width - toastSize.width - toastMargin,
    y: workArea.y + toastMargin,
  };
}
