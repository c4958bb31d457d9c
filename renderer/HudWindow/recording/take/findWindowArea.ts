import type { PictureArea } from '../../../../bridge/records/recording';

/** In the pixels of a video. */
const black = 16;
/** A shadow lies a little lower than its window, so that there is less room for it above. */
const leastRoomAbove = 0.6;

/** How many lines there are until one isn't wholly black. */
function countBlackLines(count: number, isBlack: (line: number) => boolean): number {
  let lines = 0;
  while (lines < count && isBlack(lines)) lines += 1;
  return lines;
}

/**
 * Where the window is in a picture that has room for its shadow on all sides: Wayland desktops deliver
 * that room in black. Null when there is none. `brightness` has a byte for each pixel.
 */
export function findWindowArea(
  brightness: Uint8Array,
  width: number,
  height: number,
): PictureArea | null {
  const isRowBlack = (y: number) =>
    brightness.subarray(y * width, (y + 1) * width).every((value) => value <= black);
  const isColumnBlack = (x: number) => {
    for (let at = x; at < width * height; at += width) if (brightness[at]! > black) return false;
    return true;
  };
  const top = countBlackLines(height, isRowBlack);
  if (top === 0 || top === height) return null;
  const left = countBlackLines(width, isColumnBlack);
  const right = countBlackLines(width, (x) => isColumnBlack(width - 1 - x));
  const blackBelow = countBlackLines(height, (y) => isRowBlack(height - 1 - y));
  // What the room lacks above it has more below, but for a line or two in some programs. Further black
  // lines there belong to the window.
  const roomBelow = 2 * left - top;
  const bottom = blackBelow <= roomBelow + 2 ? blackBelow : roomBelow;
  // The last line or column of a picture with an odd size isn't in the take.
  const surrounds = right <= left && right >= left - 1 && bottom >= roomBelow - 1;
  if (!surrounds || top > left || top < leastRoomAbove * left) return null;
  return {
    x: left / width,
    y: top / height,
    width: (width - left - right) / width,
    height: (height - top - bottom) / height,
  };
}
