import { DEFAULT_AUTO_CAPTION_SETTINGS } from '../../project/captionDefaults';
import { REFERENCE_FRAME_WIDTH } from '../../project/frameDefaults';
import type { Size } from '../frame/frameLayout';

/** All sizes are in pixels of the surface on which the caption is drawn. */

export const captionFontWeight = 400;
export const captionLineHeightRatio = 1.32;

const SMALLEST_FONT_PX = 14;

function captionMaxWidthPx(surfaceWidth: number, maxWidthPercent: number): number {
  return Math.max(1, (surfaceWidth * maxWidthPercent) / 100);
}

/** The width of a caption's box at which the font size is used as it is. */
const captionReferenceWidth = captionMaxWidthPx(
  REFERENCE_FRAME_WIDTH,
  DEFAULT_AUTO_CAPTION_SETTINGS.maxWidth,
);

/**
 * The font grows with the width of the captions and with the area of the surface. With the
 * surface's width alone, the captions of an upright film would be too small on a phone.
 */
export function captionFontSize(
  fontSize: number,
  { width, height }: Size,
  maxWidthPercent: number,
): number {
  const widthAtSixteenToNine = Math.sqrt((width * height * 16) / 9);
  const growth = captionMaxWidthPx(widthAtSixteenToNine, maxWidthPercent) / captionReferenceWidth;
  return Math.max(SMALLEST_FONT_PX, fontSize * growth);
}

export function captionBoxPadding(fontPx: number): { x: number; y: number } {
  return { x: 1.1 * fontPx, y: 0.78 * fontPx };
}

export function captionBoxRadius(boxRadius: number, fontPx: number): number {
  return Math.max(0, (boxRadius * fontPx) / DEFAULT_AUTO_CAPTION_SETTINGS.fontSize);
}

/** The room for one line of text. */
export function captionMaxTextWidth(
  surfaceWidth: number,
  maxWidthPercent: number,
  fontPx: number,
): number {
  const room = captionMaxWidthPx(surfaceWidth, maxWidthPercent) - 2 * captionBoxPadding(fontPx).x;
  return Math.max(4 * fontPx, room);
}
