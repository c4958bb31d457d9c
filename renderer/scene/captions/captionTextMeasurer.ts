import { toFontStack } from '../fontFamily';
import type { MeasureText } from './breakCaptionLines';
import { captionFontWeight } from './captionMetrics';

export function captionFont(fontPx: number, fontFamily: string): string {
  return `${captionFontWeight} ${fontPx}px ${toFontStack(fontFamily)}`;
}

/** A preview being resized asks for a new font size at every step; only the last few matter. */
const KEPT_FONTS = 8;
const measurers = new Map<string, MeasureText>();

/** To be called when a font has been loaded: until then another one was measured in its place. */
export function forgetTextWidths(): void {
  measurers.clear();
}

/**
 * Measures text in the caption font. The same font gives the same function, by which the layout
 * knows that nothing has changed. Null where there is nothing to measure with.
 */
export function getCaptionTextMeasurer(fontPx: number, fontFamily: string): MeasureText | null {
  const font = captionFont(fontPx, fontFamily);
  const known = measurers.get(font);
  if (known) return known;
  const context = createMeasuringContext(font);
  if (!context) return null;

  const widths = new Map<string, number>();
  const measureText: MeasureText = (text) => {
    let width = widths.get(text);
    if (width === undefined) {
      width = context.measureText(text).width;
      widths.set(text, width);
    }
    return width;
  };
  measurers.set(font, measureText);
  if (measurers.size > KEPT_FONTS) measurers.delete(measurers.keys().next().value!);
  return measureText;
}

function createMeasuringContext(font: string): OffscreenCanvasRenderingContext2D | null {
  if (typeof OffscreenCanvas === 'undefined') return null;
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  if (context) context.font = font;
  return context;
}
