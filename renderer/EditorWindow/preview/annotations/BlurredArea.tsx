import { useLayoutEffect, useRef } from 'react';
import { DEFAULT_BLUR_INTENSITY } from '../../../project/annotationDefaults';
import type { AnnotationRegion } from '../../../project/types';
import { findSeenArea, type PreviewViewStore } from '../previewView';
import type { AnnotationBox } from './moveAnnotation';

interface BlurredAreaProps {
  annotation: AnnotationRegion;
  box: AnnotationBox;
  drawingScale: number;
  view: PreviewViewStore;
}

/**
 * Blurs what lies beneath. The area ends where the preview ends, because the dark editor around it
 * would be blurred into the picture.
 */
export function BlurredArea({
  annotation,
  box: { position, size },
  drawingScale,
  view,
}: BlurredAreaProps) {
  const ref = useRef<HTMLDivElement>(null);
  const radius = (annotation.style.borderRadius ?? 0) * drawingScale;
  useLayoutEffect(() => {
    const follow = () => {
      const seen = findSeenArea(view.getState());
      if (!ref.current || !seen) return;
      const hidden = [
        (seen.y - position.y) / size.height,
        (position.x + size.width - seen.x - seen.width) / size.width,
        (position.y + size.height - seen.y - seen.height) / size.height,
        (seen.x - position.x) / size.width,
      ];
      const isCut = hidden.map((part) => part > 0);
      Object.assign(ref.current.style, {
        // One pixel more, because rounding could otherwise uncover a line of what is to be hidden.
        inset: hidden
          .map((part, side) => (isCut[side] ? `calc(${100 * Math.min(part, 1)}% - 1px)` : '0'))
          .join(' '),
        borderRadius: isCut
          .map((isSideCut, side) => (isSideCut || isCut.at(side - 1) ? '0' : `${radius}px`))
          .join(' '),
      });
    };
    follow();
    return view.subscribe(({ camera, layout }, previous) => {
      if (camera !== previous.camera || layout !== previous.layout) follow();
    });
  }, [view, position, size, radius]);
  const intensity = annotation.blurIntensity ?? DEFAULT_BLUR_INTENSITY;
  return (
    <div
      ref={ref}
      className="absolute inset-0"
      style={{
        backdropFilter: `blur(${intensity * drawingScale}px)`,
        backgroundColor: annotation.blurColor,
      }}
    />
  );
}
