import type { Platform, Rect, Size } from '../../shell';

const barWidth = 860;
const barHeight = 160;
const expandedBarHeight = 540;
const toastSize = { width: 420, height: 172 };
const toastMargin = 16;

/** Whether a window can let clicks through and still learn where the pointer is. */
export function isMousePassthroughSupported(platform: Platform): boolean {
  return platform !== 'linux';
}

export function centredIn(area: Rect, { width, height }: Size, round = Math.round): Rect {
  return {
    x: round(area.x + (area.width - width) / 2),
    y: round(area.y + (area.height - height) / 2),
    width,
    height,
  };
}

/** The whole work area where clicks pass through the launch bar's window, else only the bar. */
export function computeHudBounds(
  workArea: Rect,
  passthroughSupported: boolean,
  expanded: boolean,
): Rect {
  if (passthroughSupported) return { ...workArea };
  const width = Math.min(workArea.width, barWidth);
  const height = Math.min(workArea.height, expanded ? expandedBarHeight : barHeight);
  return {
    x: Math.round(workArea.x + (workArea.width - width) / 2),
    y: Math.round(workArea.y + workArea.height - height),
    width,
    height,
  };
}

function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(value, max));
}

/** Grows or shrinks the bar upwards from where the user has put it. */
export function resizeHudInPlace(current: Rect, workArea: Rect, expanded: boolean): Rect {
  const { width, height } = computeHudBounds(workArea, false, expanded);
  return {
    x: clamp(current.x, workArea.x, workArea.x + workArea.width - width),
    y: clamp(
      current.y + current.height - height,
      workArea.y,
      workArea.y + workArea.height - height,
    ),
    width,
    height,
  };
}

export function toastBoundsIn(workArea: Rect): Rect {
  return {
    ...toastSize,
    x: Math.round(workArea.x + (workArea.width - toastSize.width) / 2),
    y: Math.round(workArea.y + workArea.height - toastSize.height - toastMargin),
  };
}
