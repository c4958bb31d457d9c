/*
 * Shows an annotation's content as a picture, or a notice when an image or a figure has no data
 * yet. The picture is first drawn on a canvas outside the page, as finely as camera and screen
 * need, and copied to the visible one when the drawing is done. A change of annotation, size,
 * scale or font count starts a new drawing and makes the one under way obsolete.
 */
import { useEffect, useRef } from 'react';
import { useI18n } from '../../../locales/i18n';
import type { AnnotationRegion } from '../../../project/types';
import { annotationImageSource } from '../../../scene/annotations/annotationImages';
import { drawAnnotationContent } from '../../../scene/annotations/drawAnnotationContent';
import { enableHighQualitySmoothing } from '../../../scene/frame/canvas';
import type { Size } from '../../../scene/frame/frameLayout';
import { screenFineness } from '../../../ui/pageZoom';
import { useFontCount } from '../useFontCount';

interface AnnotationContentProps extends Size {
  annotation: AnnotationRegion;
  drawingScale: number;
  magnification: number;
}

/** What an annotation shows, or why there is nothing to show yet. */
export function AnnotationContent(props: AnnotationContentProps) {
  const { t } = useI18n();
  const { annotation } = props;
  if (annotation.type === 'image' && !annotationImageSource(annotation)) {
    return <EmptyAnnotation>{t('editor.annotations.noImage')}</EmptyAnnotation>;
  }
  if (annotation.type === 'figure' && !annotation.figureData) {
    return <EmptyAnnotation>{t('editor.annotations.noArrow')}</EmptyAnnotation>;
  }
  return <AnnotationPicture {...props} />;
}

function EmptyAnnotation({ children }: { children: string }) {
  return (
    <div className="grid size-full place-items-center rounded-[3px] border border-dashed border-white/50 bg-black/35 text-xs text-white/80">
      {children}
    </div>
  );
}

/** Browsers refuse much larger canvases. */
const LARGEST_CANVAS_PX = 4096;

/** Drawn by the function that draws it in exports, so that it looks the same there. */
function AnnotationPicture({
  annotation,
  width,
  height,
  drawingScale,
  magnification,
}: AnnotationContentProps) {
  const { t } = useI18n();
  const canvasRef = useRef<HTMLCanvasElement>(null);
  const fontCount = useFontCount();
  const wanted = magnification * screenFineness();
  // The longer side stays within the limit: at a width of 1600 and a wanted fineness of 4, this
  // gives 4096 / 1600 = 2.56. The 1 prevents a division by zero.
  const fineness = Math.min(wanted, LARGEST_CANVAS_PX / Math.max(width, height, 1));

  // biome-ignore lint/correctness/useExhaustiveDependencies: text is drawn anew in a font that has come
  useEffect(() => {
    let isCurrent = true;
    // At least one pixel each way, because `drawImage` throws for a canvas without any width or
    // height.
    const picture = new OffscreenCanvas(
      Math.max(1, Math.round(width * fineness)),
      Math.max(1, Math.round(height * fineness)),
    );
    const context = enableHighQualitySmoothing(picture.getContext('2d'));
    if (!context) return;
    const whole = { x: 0, y: 0, width: width * fineness, height: height * fineness };
    drawAnnotationContent(context, annotation, whole, drawingScale * fineness).then(() => {
      const canvas = canvasRef.current;
      // Drawings may finish out of order, so one that was overtaken, or whose canvas is gone, must
      // not be copied.
      if (!isCurrent || !canvas) return;
      // Setting the size empties the canvas. Doing it only now keeps the former picture visible
      // while the new one is drawn.
      canvas.width = picture.width;
      canvas.height = picture.height;
      canvas.getContext('2d')?.drawImage(picture, 0, 0);
    });
    return () => {
      isCurrent = false;
    };
  }, [annotation, width, height, drawingScale, fineness, fontCount]);

  return (
    <canvas
      ref={canvasRef}
      role="img"
      aria-label={annotation.type === 'text' ? annotation.content : t('timeline.annotation.label')}
      className="block size-full"
    />
  );
}
