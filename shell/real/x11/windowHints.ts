import type { Rect, Size, WindowOptions } from '../../index';
import type { AtomName } from './connection';

/** The properties by which a window tells the window manager how to treat it. */

const userPosition = 1;
const userSize = 2;
const minSizeGiven = 16;
const maxSizeGiven = 32;

/** WM_NORMAL_HINTS: eighteen numbers, of which only the flagged ones count. */
export function sizeHints(place: Rect, minSize: Size | null, maxSize: Size | null): number[] {
  const flags =
    userPosition | userSize | (minSize ? minSizeGiven : 0) | (maxSize ? maxSizeGiven : 0);
  const { x, y, width, height } = place;
  return [
    flags,
    x,
    y,
    width,
    height,
    minSize?.width ?? 0,
    minSize?.height ?? 0,
    maxSize?.width ?? 0,
    maxSize?.height ?? 0,
    ...Array<number>(9).fill(0),
  ];
}

/** _MOTIF_WM_HINTS: "decorations are given" and which; 0 leaves a bare window. */
export function decorationHints(hasFrame: boolean): number[] {
  return [2, 0, hasFrame ? 1 : 0, 0, 0];
}

/** WM_HINTS: "input is given" and whether the window wants the keyboard. */
export function focusHints(isFocusable: boolean): number[] {
  return [1, isFocusable ? 1 : 0, 0, 0, 0, 0, 0, 0, 0];
}

export function initialStates(
  options: Pick<WindowOptions, 'allWorkspaces' | 'alwaysOnTop' | 'skipTaskbar'>,
): AtomName[] {
  const states: AtomName[] = [];
  if (options.alwaysOnTop) states.push('_NET_WM_STATE_ABOVE');
  if (options.allWorkspaces) states.push('_NET_WM_STATE_STICKY');
  if (options.skipTaskbar) {
    states.push('_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER');
  }
  return states;
}

/** The rows of a rounded rectangle, as few rectangles as its corners allow. */
export function roundedRows({ x, y, width, height, radius }: Rect & { radius: number }): Rect[] {
  const corner = Math.min(Math.round(radius), Math.floor(width / 2), Math.floor(height / 2));
  const rows: Rect[] = [];
  for (let row = 0; row < corner; row += 1) {
    const distance = corner - row - 0.5;
    const inset = Math.round(corner - Math.sqrt(corner * corner - distance * distance));
    const wide = { x: x + inset, width: width - 2 * inset, height: 1 };
    rows.push({ ...wide, y: y + row }, { ...wide, y: y + height - 1 - row });
  }
  rows.push({ x, y: y + corner, width, height: height - 2 * corner });
  return rows.filter((rect) => rect.width > 0 && rect.height > 0);
}
