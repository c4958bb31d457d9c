import type { AnnotationRegion } from '../../project/types';
import { quoteFontFamilies } from '../fontFamily';
import type { DrawingContext } from '../frame/canvas';

const PADDING_PX = 8;
const BOX_RADIUS_PX = 4;
/** As a multiple of the font size, like all measures here. */
const LINE_HEIGHT = 1.4;
const BOX_MARGIN = { x: 0.2, y: 0.1 };
/** Below the middle of the line; the letters stand about 0.32 below it. */
const UNDERLINE_OFFSET = 0.44;

export function drawTextAnnotation(
  context: DrawingContext,
  annotation: Pick<AnnotationRegion, 'content' | 'style'>,
  x: number,
  y: number,
  width: number,
  height: number,
  drawingScale: number,
): void {
  const { style } = annotation;
  const fontPx = style.fontSize * drawingScale;
  const padding = PADDING_PX * drawingScale;

  context.save();
  context.beginPath();
  context.rect(x, y, width, height);
  context.clip();
  context.font = `${style.fontStyle === 'italic' ? 'italic' : 'normal'} ${
    style.fontWeight === 'bold' ? 'bold' : 'normal'
  } ${fontPx}px ${quoteFontFamilies(style.fontFamily)}`;
  context.textBaseline = 'middle';
  context.textAlign = 'left';

  const measure = (text: string) => context.measureText(text).width;
  const lines = wrapText(annotation.content, width - 2 * padding, measure);
  const lineHeight = LINE_HEIGHT * fontPx;
  let middle = y + height / 2 - ((lines.length - 1) * lineHeight) / 2;
  for (const line of lines) {
    const lineWidth = measure(line);
    const left = alignLine(style.textAlign, x + padding, width - 2 * padding, lineWidth);
    if (style.backgroundColor && style.backgroundColor !== 'transparent') {
      const marginX = BOX_MARGIN.x * fontPx;
      const boxHeight = lineHeight + 2 * BOX_MARGIN.y * fontPx;
      context.fillStyle = style.backgroundColor;
      context.beginPath();
      context.roundRect(
        left - marginX,
        middle - boxHeight / 2,
        lineWidth + 2 * marginX,
        boxHeight,
        BOX_RADIUS_PX * drawingScale,
      );
      context.fill();
    }
    context.fillStyle = style.color;
    context.fillText(line, left, middle);
    if (style.textDecoration === 'underline') {
      const thickness = Math.max(1, fontPx / 16);
      context.fillRect(left, middle + UNDERLINE_OFFSET * fontPx, lineWidth, thickness);
    }
    middle += lineHeight;
  }
  context.restore();
}

function alignLine(
  align: AnnotationRegion['style']['textAlign'],
  left: number,
  room: number,
  width: number,
): number {
  if (align === 'center') return left + (room - width) / 2;
  return align === 'right' ? left + room - width : left;
}

/** Breaks at blanks, and inside a word only when it is too long for a line of its own. */
export function wrapText(
  text: string,
  maxWidth: number,
  measure: (text: string) => number,
): string[] {
  return text.split('\n').flatMap((paragraph) => {
    const lines: string[] = [];
    let line = '';
    for (const piece of paragraph.match(/\s+|\S+/g) ?? []) {
      if (!line || measure(line + piece) <= maxWidth) {
        line += piece;
      } else {
        lines.push(line.trimEnd());
        line = piece.trimStart();
      }
      while (measure(line.trimEnd()) > maxWidth && line.length > 1) {
        const fitting = longestFittingStart(line, maxWidth, measure);
        lines.push(line.slice(0, fitting));
        line = line.slice(fitting);
      }
    }
    return [...lines, line];
  });
}

function longestFittingStart(
  word: string,
  maxWidth: number,
  measure: (text: string) => number,
): number {
  let length = 1;
  while (length < word.length - 1 && measure(word.slice(0, length + 1)) <= maxWidth) length++;
  return length;
}
