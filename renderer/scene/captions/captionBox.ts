import type { OutputMs } from '../../mediaTiming/clocks';
import { getCaptionFontFamily } from '../../project/captionDefaults';
import type { AutoCaptionSettings, Span } from '../../project/types';
import type { Size } from '../frame/frameLayout';
import { traceSquircleCanvasPath } from '../frame/squircle';
import { captionLineText } from './breakCaptionLines';
import {
  captionBoxPadding,
  captionBoxRadius,
  captionFontSize,
  captionLineHeightRatio,
  captionMaxTextWidth,
} from './captionMetrics';
import { captionFont, getCaptionTextMeasurer } from './captionTextMeasurer';
import type { FilmCaption } from './filmCaptions';
import { type CaptionLayout, layoutCaptions, listCaptionPages } from './layoutCaptions';

/** The caption of one frame: everything that is needed to draw it, in pixels of the surface. */
export interface CaptionBox extends Size {
  layout: CaptionLayout;
  /** Changes when the box has to be drawn anew, not while it only fades or moves. */
  key: string;
  fontFamily: string;
  fontSize: number;
  lineHeight: number;
  padding: { x: number; y: number };
  radius: number;
  /** The widest that a line can be. */
  maxTextWidth: number;
  /** Before the animation's offset, `layout.translateY`. */
  centerX: number;
  centerY: number;
}

interface CaptionsInput {
  /** Of one passage of the film, on its clock. */
  cues: readonly FilmCaption[];
  settings: AutoCaptionSettings | null | undefined;
  surface: Size;
}

interface CaptionBoxInput extends CaptionsInput {
  timeMs: OutputMs;
}

/** The font and the room for the text. Null where no captions are shown. */
function prepareText({ cues, settings, surface }: CaptionsInput) {
  if (!settings?.enabled || cues.length === 0) return null;
  const fontFamily = settings.fontFamily || getCaptionFontFamily();
  const fontSize = captionFontSize(settings.fontSize, surface, settings.maxWidth);
  const measureText = getCaptionTextMeasurer(fontSize, fontFamily);
  const maxWidthPx = captionMaxTextWidth(surface.width, settings.maxWidth, fontSize);
  return measureText && { settings, fontFamily, fontSize, measureText, maxWidthPx };
}

/** What is shown one after another, in the lines in which it is shown. */
export function listShownTexts(input: CaptionsInput): (Span & { text: string })[] {
  const text = prepareText(input);
  if (!text) return [];
  return listCaptionPages({ cues: input.cues, ...text }).map(({ startMs, endMs, lines }) => ({
    startMs,
    endMs,
    text: lines.map(captionLineText).join('\n'),
  }));
}

export function computeCaptionBox(input: CaptionBoxInput): CaptionBox | null {
  const { cues, timeMs, surface } = input;
  const text = prepareText(input);
  if (!text) return null;
  const { settings, fontFamily, fontSize, maxWidthPx: maxTextWidth } = text;
  const layout = layoutCaptions({ cues, timeMs, ...text });
  if (!layout) return null;

  const padding = captionBoxPadding(fontSize);
  const lineHeight = captionLineHeightRatio * fontSize;
  const widestLine = Math.max(...layout.visibleLines.map((line) => line.width));
  const widestText = Math.min((surface.width * settings.maxWidth) / 100, widestLine);
  const height = layout.visibleLines.length * lineHeight + 2 * padding.y;
  const bottom = surface.height * (1 - settings.bottomOffset / 100);
  return {
    layout,
    key: `${layout.blockKey}:${layout.visiblePageIndex}`,
    fontFamily,
    fontSize,
    lineHeight,
    padding,
    radius: captionBoxRadius(settings.boxRadius, fontSize),
    maxTextWidth,
    width: widestText + 2 * padding.x,
    height,
    centerX: surface.width / 2,
    centerY: bottom - height / 2,
  };
}

type CaptionContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
type CaptionColors = Pick<AutoCaptionSettings, 'textColor' | 'backgroundOpacity'>;

/** Draws the box with its top left corner at the origin, at rest and at full opacity. */
export function drawCaptionBox(
  context: CaptionContext,
  box: CaptionBox,
  { textColor, backgroundOpacity }: CaptionColors,
): void {
  context.save();
  traceSquircleCanvasPath(context, {
    x: 0,
    y: 0,
    width: box.width,
    height: box.height,
    radius: box.radius,
  });
  context.fillStyle = `rgba(0, 0, 0, ${backgroundOpacity})`;
  context.fill();

  context.font = captionFont(box.fontSize, box.fontFamily);
  context.textAlign = 'center';
  context.fillStyle = textColor;
  // Where a page puts the letters of a line, so that the preview and exports agree.
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText('');
  const baseline = (Math.round(fontBoundingBoxAscent) - Math.round(fontBoundingBoxDescent)) / 2;
  for (const [row, line] of box.layout.visibleLines.entries()) {
    const y = box.padding.y + (row + 0.5) * box.lineHeight + baseline;
    // Not word by word: Arabic and Hebrew run from right to left.
    context.direction = line.direction;
    context.fillText(captionLineText(line), box.width / 2, y);
  }
  context.restore();
}
