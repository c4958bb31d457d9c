import { DEFAULT_BLUR_INTENSITY } from '../../project/annotationDefaults';
import type { AnnotationRegion } from '../../project/types';
import type { DrawingContext } from '../frame/canvas';
import { isCutBySquircle, traceSquircleCanvasPath } from '../frame/squircle';
import type { Rect, RoundedRect } from '../geometry';

/** Pixels further away than this many radii don't change the blurred picture. */
const BLUR_REACH = 3;

const canvases = new Map<string, OffscreenCanvas>();

/**
 * The same canvases serve all blurred areas of the page: each is drawn in one go, so two never need
 * them at once.
 */
function takeCanvas(name: string, width: number, height: number) {
  const canvas = canvases.get(name) ?? new OffscreenCanvas(1, 1);
  canvases.set(name, canvas);
  Object.assign(canvas, { width, height });
  return canvas.getContext('2d', { willReadFrequently: true })!;
}

/**
 * Blurs what is already on the canvas under the rectangle. What lies next to it gets no part in that,
 * or a white page would have a dirty rim. `video` is the rounded picture that the rectangle lies on.
 */
export function blurUnder(
  context: DrawingContext,
  { blurIntensity = DEFAULT_BLUR_INTENSITY, blurColor, style }: AnnotationRegion,
  rect: Rect,
  drawingScale: number,
  video?: RoundedRect,
): void {
  const inner = findWholePixels(rect, context.canvas);
  if (!inner) return;
  const radius = blurIntensity * drawingScale;
  const isCut = video !== undefined && isCutBySquircle(rect, video);
  context.save();
  if (isCut) {
    traceSquircleCanvasPath(context, video);
    context.clip();
  }
  context.beginPath();
  context.roundRect(
    rect.x,
    rect.y,
    rect.width,
    rect.height,
    (style.borderRadius ?? 0) * drawingScale,
  );
  context.clip();
  const picture = isCut
    ? { canvas: fillCorners(context.canvas, inner, video), x: 0, y: 0 }
    : { canvas: context.canvas, x: inner.x, y: inner.y };
  const margin = Math.ceil(BLUR_REACH * radius);
  const mirrored = mirrorAround({ ...inner, ...picture }, margin);
  context.filter = `blur(${radius}px)`;
  context.drawImage(mirrored, inner.x - margin, inner.y - margin);
  context.filter = 'none';
  if (blurColor && blurColor !== 'transparent') {
    context.fillStyle = blurColor;
    context.fillRect(rect.x, rect.y, rect.width, rect.height);
  }
  context.restore();
}

/** Those of the canvas that lie wholly in the rectangle; the others hold something of its neighbours. */
function findWholePixels(rect: Rect, canvas: DrawingContext['canvas']): Rect | null {
  const findStretch = (start: number, length: number, most: number) => {
    const from = Math.max(0, Math.min(Math.ceil(start - ROUNDING), Math.floor(start + length / 2)));
    const to = Math.min(most, Math.max(Math.floor(start + length + ROUNDING), from + 1));
    return [from, to - from] as const;
  };
  const [x, width] = findStretch(rect.x, rect.width, canvas.width);
  const [y, height] = findStretch(rect.y, rect.height, canvas.height);
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

/** Of a pixel. */
const ROUNDING = 0.01;

/** The part of the frame without what shows behind the video's round corners: there the video goes on. */
function fillCorners(frame: DrawingContext['canvas'], part: Rect, video: RoundedRect) {
  const { x, y, width, height } = part;
  const context = takeCanvas('corners', width, height);
  context.drawImage(frame, -x, -y);
  context.globalCompositeOperation = 'destination-in';
  traceSquircleCanvasPath(context, { ...video, x: video.x - x, y: video.y - y });
  context.fill();
  context.globalCompositeOperation = 'destination-over';
  const shift = Math.ceil(CORNER_DEPTH * video.radius) + 1;
  for (const shiftX of [-shift, shift]) {
    for (const shiftY of [-shift, shift]) context.drawImage(context.canvas, shiftX, shiftY);
  }
  // Nothing may stay open: the sharp picture would show through the blur.
  context.drawImage(frame, -x, -y);
  return context.canvas;
}

/** How far from its corner the outline of a squircle stays, in both directions; a share of the radius. */
const CORNER_DEPTH = 0.15;

interface Stretch {
  from: number;
  fromLength: number;
  to: number;
  toLength: number;
  isMirrored: boolean;
}

/**
 * Where a row of pixels goes to: in the middle it stays, and on both sides it comes again like in a
 * mirror, so that those at the edge count no more than others.
 */
function mirrorStretch(start: number, length: number, margin: number): Stretch[] {
  const seen = Math.min(length, margin);
  const beyond = { fromLength: seen, toLength: margin, isMirrored: true };
  return [
    { ...beyond, from: start, to: 0 },
    { from: start, fromLength: length, to: margin, toLength: length, isMirrored: false },
    { ...beyond, from: start + length - seen, to: margin + length },
  ];
}

/** A part of a canvas with its mirror pictures around it. */
function mirrorAround(
  { canvas, x, y, width, height }: Rect & { canvas: DrawingContext['canvas'] },
  margin: number,
): OffscreenCanvas {
  const context = takeCanvas('mirrored', width + 2 * margin, height + 2 * margin);
  const columns = mirrorStretch(x, width, margin);
  for (const row of mirrorStretch(y, height, margin)) {
    for (const column of columns) {
      context.setTransform(
        column.isMirrored ? -1 : 1,
        0,
        0,
        row.isMirrored ? -1 : 1,
        column.to + (column.isMirrored ? column.toLength : 0),
        row.to + (row.isMirrored ? row.toLength : 0),
      );
      context.drawImage(
        canvas,
        ...([column.from, row.from, column.fromLength, row.fromLength] as const),
        ...([0, 0, column.toLength, row.toLength] as const),
      );
    }
  }
  return context.canvas;
}
