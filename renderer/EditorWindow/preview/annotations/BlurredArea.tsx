import { useLayoutEffect, useRef } from 'react';
import { findLongestWay } from '../../../export/pixels/CameraSmear';
import { DEFAULT_BLUR_INTENSITY } from '../../../project/annotationDefaults';
import type { AnnotationRegion } from '../../../project/types';
import { transformRect } from '../../../scene/annotations/annotationPlacement';
import type { Size } from '../../../scene/frame/frameLayout';
import { isCutBySquircle, squircleSvgPath } from '../../../scene/frame/squircle';
import type { Point, Rect } from '../../../scene/geometry';
import { findSeenArea, type PreviewView, type PreviewViewStore } from '../previewView';
import { findBlurInsets } from './findBlurInsets';
import type { AnnotationBox } from './moveAnnotation';

interface BlurredAreaProps {
  annotation: AnnotationRegion;
  box: AnnotationBox;
  drawingScale: number;
  /** The framed picture in which the area lies, without the camera. */
  video: Size;
  cornerRadius: number;
  view: PreviewViewStore;
}

/**
 * By how much longer the camera's movement makes what lies at this place of the video, in percent of it. A
 * graphics card smears zooms outwards only, which reaches twice as far.
 */
function findSmearedLength({ camera, cameraBlur, layout }: PreviewView, place: Rect): Point {
  if (!cameraBlur || !layout) return { x: 0, y: 0 };
  const { motion, zoom } = cameraBlur;
  const growth = (2 * zoom.strength) / (1 - zoom.strength);
  const video = transformRect(layout.maskRect, camera);
  const way = findLongestWay(
    { move: motion.velocity, growth, center: zoom.center },
    { ...place, x: video.x + place.x, y: video.y + place.y },
  );
  return { x: (100 * way.x) / video.width, y: (100 * way.y) / video.height };
}

/**
 * Blurs what lies beneath. The area ends where the preview ends, because the dark editor around it
 * would be blurred into the picture.
 */
export function BlurredArea({
  annotation,
  box: { position, size },
  drawingScale,
  video: { width, height },
  cornerRadius,
  view,
}: BlurredAreaProps) {
  const areaRef = useRef<HTMLDivElement>(null);
  const blurRef = useRef<HTMLDivElement>(null);
  const radius = (annotation.style.borderRadius ?? 0) * drawingScale;
  const blur = (annotation.blurIntensity ?? DEFAULT_BLUR_INTENSITY) * drawingScale;
  useLayoutEffect(() => {
    const follow = () => {
      const state = view.getState();
      const seen = findSeenArea(state);
      if (!areaRef.current || !blurRef.current || !seen) return;
      const { scale } = state.camera;
      const toPx = (percent: number, length: number) => (percent / 100) * length * scale;
      const place = {
        x: toPx(position.x, width),
        y: toPx(position.y, height),
        width: toPx(size.width, width),
        height: toPx(size.height, height),
      };
      const smeared = findSmearedLength(state, place);
      const insets = findBlurInsets({ position, size }, seen, smeared);
      // One pixel more, because rounding could otherwise uncover a line of what is to be hidden.
      areaRef.current.style.inset = insets
        .map(({ part, isCut }) => `calc(${100 * Math.min(part, 1)}% - ${isCut ? 1 : 0}px)`)
        .join(' ');
      const frame = { width: width * scale, height: height * scale, radius: cornerRadius * scale };
      const [top, , , left] = insets;
      const outline = {
        ...frame,
        x: -place.x - left!.part * place.width + (left!.isCut ? scale : 0),
        y: -place.y - top!.part * place.height + (top!.isCut ? scale : 0),
      };
      // Without a graphics card, a blur that the browser enlarges lets the sharp picture through at
      // two of its sides. So this element has the size that it has on the screen.
      Object.assign(blurRef.current.style, {
        width: `${100 * scale}%`,
        height: `${100 * scale}%`,
        transform: `scale(${1 / scale})`,
        backdropFilter: `blur(${blur * scale}px)`,
        clipPath: isCutBySquircle(place, { x: 0, y: 0, ...frame })
          ? `path("${squircleSvgPath(outline)}")`
          : '',
        borderRadius: insets
          .map(({ isCut }, side) =>
            isCut || insets.at(side - 1)!.isCut ? '0' : `${radius * scale}px`,
          )
          .join(' '),
      });
    };
    follow();
    return view.subscribe((state, previous) => {
      const parts = ['camera', 'cameraBlur', 'layout'] as const;
      if (parts.some((part) => state[part] !== previous[part])) follow();
    });
  }, [view, position, size, width, height, cornerRadius, radius, blur]);
  return (
    <div ref={areaRef} className="absolute inset-0">
      <div
        ref={blurRef}
        className="origin-top-left"
        style={{ backgroundColor: annotation.blurColor }}
      />
    </div>
  );
}
