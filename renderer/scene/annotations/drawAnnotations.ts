import { assertNever } from '../../assertNever';
import { DEFAULT_BLUR_INTENSITY } from '../../project/annotationDefaults';
import type { AnnotationRegion } from '../../project/types';
import type { CameraTransform } from '../camera/cameraTransform';
import type { DrawingContext } from '../frame/canvas';
import type { MaskRect } from '../frame/frameLayout';
import type { Rect } from '../geometry';
import { type AnnotationAssets, drawImageAnnotation } from './annotationImages';
import {
  activeAnnotationsAt,
  annotationScale,
  placeAnnotation,
  transformRect,
} from './annotationPlacement';
import { drawArrow } from './drawArrow';
import { drawTextAnnotation } from './drawTextAnnotation';

let scratchCanvas: OffscreenCanvas | null = null;

/**
 * One canvas serves all blurred areas of the page: each is drawn in one go, so two never need it at
 * once.
 */
function getScratchCanvas(): OffscreenCanvas | null {
  if (typeof OffscreenCanvas === 'undefined') return null;
  scratchCanvas ??= new OffscreenCanvas(1, 1);
  return scratchCanvas;
}

/**
 * Draws all annotations of this time over a finished frame. `referenceRect` is the visible video on
 * the canvas, without the camera.
 */
export async function drawAnnotations(
  context: DrawingContext,
  annotations: readonly AnnotationRegion[],
  canvasWidth: number,
  canvasHeight: number,
  timeMs: number,
  scaleFactor?: number,
  assets?: AnnotationAssets | null,
  camera?: CameraTransform | null,
  referenceRect: MaskRect = { x: 0, y: 0, width: canvasWidth, height: canvasHeight },
): Promise<void> {
  for (const annotation of activeAnnotationsAt(annotations, timeMs)) {
    const scale = scaleFactor ?? annotationScale(referenceRect, annotation);
    const drawingScale = scale * (camera?.scale ?? 1);
    const rect = transformRect(placeAnnotation(annotation, referenceRect), camera);
    if (annotation.type === 'blur') blurUnder(context, annotation, rect, drawingScale);
    else await drawAnnotationContent(context, annotation, rect, drawingScale, assets);
  }
}

/** What an annotation itself shows in its rectangle. A blurred area shows what lies beneath it. */
export async function drawAnnotationContent(
  context: DrawingContext,
  annotation: AnnotationRegion,
  { x, y, width, height }: Rect,
  drawingScale: number,
  assets?: AnnotationAssets | null,
): Promise<void> {
  const { type, figureData } = annotation;
  switch (type) {
    case 'text':
      drawTextAnnotation(context, annotation, x, y, width, height, drawingScale);
      return;
    case 'image':
      await drawImageAnnotation(context, annotation, x, y, width, height, assets);
      return;
    case 'figure': {
      if (!figureData) return;
      const { arrowDirection, color, strokeWidth } = figureData;
      drawArrow(context, arrowDirection, color, strokeWidth, x, y, width, height, drawingScale);
      return;
    }
    case 'blur':
      return;
    default:
      assertNever(type);
  }
}

/** Pixels further away than this many radii don't change the blurred picture. */
const BLUR_REACH = 3;

const blurRadius = ({ blurIntensity }: AnnotationRegion, drawingScale: number) =>
  (blurIntensity ?? DEFAULT_BLUR_INTENSITY) * drawingScale;

/** How far beyond its rectangle a blurred area takes up what is there. */
export function blurReach(annotation: AnnotationRegion, drawingScale: number): number {
  return Math.ceil(BLUR_REACH * blurRadius(annotation, drawingScale));
}

/** Blurs what is already on the canvas under the rectangle. */
export function blurUnder(
  context: DrawingContext,
  annotation: AnnotationRegion,
  rect: Rect,
  drawingScale: number,
): void {
  const radius = blurRadius(annotation, drawingScale);
  const cornerRadius = (annotation.style.borderRadius ?? 0) * drawingScale;
  context.save();
  context.beginPath();
  context.roundRect(rect.x, rect.y, rect.width, rect.height, cornerRadius);
  context.clip();
  const source = copyAround(context.canvas, rect, blurReach(annotation, drawingScale));
  if (source) {
    context.filter = `blur(${radius}px)`;
    context.drawImage(source.copy, source.x, source.y);
    context.filter = 'none';
  }
  if (annotation.blurColor && annotation.blurColor !== 'transparent') {
    context.fillStyle = annotation.blurColor;
    context.fillRect(rect.x, rect.y, rect.width, rect.height);
  }
  context.restore();
}

/** Where a row of pixels comes from and where it goes to. */
interface Stretch {
  from: number;
  fromLength: number;
  to: number;
  toLength: number;
  isMirrored: boolean;
}

/**
 * A visible stretch, mirrored over what lies beyond the frame: nothing comes there from further away, and
 * one column at the edge counts no more than others.
 */
function reachBeyond(start: number, length: number, to: number, total: number): Stretch[] {
  const end = to + length;
  const [before, behind] = [Math.min(length, to), Math.min(length, total - end)];
  const all = [
    { from: start, fromLength: before, to: 0, toLength: to, isMirrored: true },
    { from: start, fromLength: length, to, toLength: length, isMirrored: false },
    {
      from: start + length - behind,
      fromLength: behind,
      to: end,
      toLength: total - end,
      isMirrored: true,
    },
  ];
  return all.filter(({ toLength }) => toLength > 0);
}

/**
 * Copies what is drawn under the rectangle and a margin around it. The copy is opaque wherever the
 * frame is, also beyond the frame's edge: where it weren't, the blur would let the sharp picture
 * through, which people blur in order to hide.
 */
function copyAround(frame: DrawingContext['canvas'], rect: Rect, margin: number) {
  const x = Math.floor(rect.x - margin);
  const y = Math.floor(rect.y - margin);
  const width = Math.ceil(rect.width) + 2 * margin + 1;
  const height = Math.ceil(rect.height) + 2 * margin + 1;
  const left = Math.max(0, x);
  const top = Math.max(0, y);
  const visibleWidth = Math.min(frame.width, x + width) - left;
  const visibleHeight = Math.min(frame.height, y + height) - top;
  const copy = getScratchCanvas();
  if (!copy || visibleWidth <= 0 || visibleHeight <= 0) return null;

  copy.width = width;
  copy.height = height;
  const context = copy.getContext('2d', { willReadFrequently: true });
  const columns = reachBeyond(left, visibleWidth, left - x, width);
  for (const row of reachBeyond(top, visibleHeight, top - y, height)) {
    for (const column of columns) {
      context?.setTransform(
        column.isMirrored ? -1 : 1,
        0,
        0,
        row.isMirrored ? -1 : 1,
        column.to + (column.isMirrored ? column.toLength : 0),
        row.to + (row.isMirrored ? row.toLength : 0),
      );
      context?.drawImage(
        frame,
        ...([column.from, row.from, column.fromLength, row.fromLength] as const),
        ...([0, 0, column.toLength, row.toLength] as const),
      );
    }
  }
  return { copy, x, y };
}
