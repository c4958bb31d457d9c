/*
 * Paints the annotations of one moment onto a canvas that already holds the frame. Each is placed
 * in the reference rectangle, then moved by the camera, and drawn in that final rectangle. They
 * are painted one after another in the order they are returned, so later ones cover earlier ones.
 */
import { assertNever } from '../../assertNever';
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
import { blurUnder } from './blurUnder';
import { drawArrow } from './drawArrow';
import { drawTextAnnotation } from './drawTextAnnotation';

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
    // A given factor wins, even 0; only null or undefined falls back to the scale derived from the
    // reference rectangle.
    const scale = scaleFactor ?? annotationScale(referenceRect, annotation);
    // The rectangle below grows with the camera, so letters and strokes must too: a scale of 1.5
    // under a camera scale of 2 gives 3.
    const drawingScale = scale * (camera?.scale ?? 1);
    const rect = transformRect(placeAnnotation(annotation, referenceRect), camera);
    // Blurring works on what has been painted so far, so it needs the frame and the earlier
    // annotations to be there.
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
      // Without its data there is no direction, colour or width to draw with, so nothing is
      // painted.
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
