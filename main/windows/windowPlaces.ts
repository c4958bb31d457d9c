import type { Display, Rect, Size } from '../../shell';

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

/** The launch bar stands at the lower edge of its window, which therefore has to fit wherever it is moved. */
export function findBarSize(displays: Display[]): Size {
  return displays.reduce((size, { workArea }) => noLargerThan(workArea, size), barSize);
}

/**
 * The whole work area where clicks pass through the launch bar's window. Elsewhere the window is cut
 * to what its page shows; it always has room for an open menu, because a window that grows shows its
 * old picture in the wrong place for a moment.
 */
export function computeHudBounds(
  workArea: Rect,
  passthroughSupported: boolean,
  { width, height }: Size,
): Rect {
  if (passthroughSupported) return { ...workArea };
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
