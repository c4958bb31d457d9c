/*
 * Draws one annotation's own content into a rectangle that is already placed, by passing it on
 * according to its type. Only images are awaited, so a caller that paints several has to await
 * each call to keep their order.
 */
import { assertNever } from '../../assertNever';
import type { AnnotationRegion } from '../../project/types';
import type { DrawingContext } from '../frame/canvas';
import type { Rect } from '../geometry';
import { type AnnotationAssets, drawImageAnnotation } from './annotationImages';
import { drawArrow } from './drawArrow';
import { drawTextAnnotation } from './drawTextAnnotation';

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
      // A figure without its data leaves the canvas untouched.
      if (!figureData) return;
      const { arrowDirection, color, strokeWidth } = figureData;
      drawArrow(context, arrowDirection, color, strokeWidth, x, y, width, height, drawingScale);
      return;
    }
    case 'blur':
      return;
    default:
      // Every known type has returned by now, so a type added without a case no longer narrows to
      // never here.
      assertNever(type);
  }
}
