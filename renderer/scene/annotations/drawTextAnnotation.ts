import type { AnnotationRegion } from '../../project/types';
import { toFontStack } from '../fontFamily';
import type { DrawingContext } from '../frame/canvas';
import { splitAtLineBreaks } from '../lineBreaks';
import { textDirection } from '../textDirection';

/**
 * Lines break where they would in letters of this size, whatever size they are drawn in: a text that only
 * just fits would otherwise break elsewhere in the film than in the preview.
 */
const MEASURED_FONT_PX = 100;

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
  const slope = style.fontStyle === 'italic' ? 'italic' : 'normal';
  const weight = style.fontWeight === 'bold' ? 'bold' : 'normal';
  const setFontSize = (sizePx: number) => {
    context.font = `${slope} ${weight} ${sizePx}px ${toFontStack(style.fontFamily)}`;
  };
  context.textBaseline = 'middle';
  context.textAlign = 'left';

  const measure = (text: string) => context.measureText(text).width;
  setFontSize(MEASURED_FONT_PX);
  const room = Math.round(((width - 2 * padding) * MEASURED_FONT_PX) / fontPx);
  const lines = wrapText(annotation.content, room, measure);
  setFontSize(fontPx);
  const lineHeight = LINE_HEIGHT * fontPx;
  let middle = y + height / 2 - ((lines.length - 1) * lineHeight) / 2;
  for (const line of lines) {
    const isSeen = middle + lineHeight > y && middle - lineHeight < y + height;
    if (!isSeen) {
      middle += lineHeight;
      continue;
    }
    context.direction = line.direction;
    const lineWidth = measure(line.text);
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
    context.fillText(line.text, left, middle);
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

/** Several characters can make up one letter or emoji. */
const letters = new Intl.Segmenter();

interface TextLine {
  text: string;
  /** That of the whole line that was typed. */
  direction: 'ltr' | 'rtl';
}

/** Breaks inside a word only when it is too long for a line of its own. */
export function wrapText(
  text: string,
  maxWidth: number,
  measure: (text: string) => number,
): TextLine[] {
  const findFitting = (part: string) => countFittingLetters(part, maxWidth, measure);
  return text.split('\n').flatMap((paragraph) => {
    const lines: string[] = [];
    let line = '';
    for (const piece of splitAtLineBreaks(paragraph)) {
      const longer = (line + piece).trimEnd();
      if (!line || findFitting(longer) === longer.length) {
        line += piece;
      } else {
        lines.push(line.trimEnd());
        line = piece;
      }
      let fitting = findFitting(line.trimEnd());
      while (fitting < line.trimEnd().length) {
        const cut = letters.segment(line).containing(fitting)!;
        const end = cut.index || cut.segment.length;
        if (end === line.length) break;
        lines.push(line.slice(0, end));
        line = line.slice(end);
        fitting = findFitting(line.trimEnd());
      }
    }
    const direction = textDirection(paragraph);
    return [...lines, line].map((part) => ({ text: part, direction }));
  });
}

/**
 * How many of the first letters have room in a line. Measuring takes the longer the more letters there
 * are, so it never measures many more than a line holds.
 */
function countFittingLetters(
  text: string,
  maxWidth: number,
  measure: (text: string) => number,
): number {
  const isFitting = (length: number) => measure(text.slice(0, length)) <= maxWidth;
  let fitting = 0;
  let tooMany = Math.min(16, text.length);
  while (isFitting(tooMany)) {
    if (tooMany === text.length) return tooMany;
    fitting = tooMany;
    tooMany = Math.min(2 * tooMany, text.length);
  }
  while (tooMany - fitting > 1) {
    const middle = Math.floor((fitting + tooMany) / 2);
    if (isFitting(middle)) fitting = middle;
    else tooMany = middle;
  }
  return fitting;
}
