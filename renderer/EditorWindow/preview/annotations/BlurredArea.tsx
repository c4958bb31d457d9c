import { useLayoutEffect, useRef } from 'react';
import { findLongestWay } from '../../../export/pixels/CameraSmear';
import { DEFAULT_BLUR_INTENSITY } from '../../../project/annotationDefaults';
import type { AnnotationRegion } from '../../../project/types';
import { transformRect } from '../../../scene/annotations/annotationPlacement';
import type { Size } from '../../../scene/frame/frameLayout';
import { isCutBySquircle, squircleSvgPath } from '../../../scene/frame/squircle';
import type { Point, Rect } from '../../../scene/geometry';
import { findSeenArea, type PreviewView, type PreviewViewStore } from '../previewView';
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
 * By how much longer the camera's movement makes what lies at this place of the video. A graphics card smears
 * zooms outwards only, which reaches twice as far.
 */
function findSmearedLength({ camera, cameraBlur, layout }: PreviewView, place: Rect): Point {
  if (!cameraBlur || !layout) return { x: 0, y: 0 };
  const { motion, zoom } = cameraBlur;
  const growth = (2 * zoom.strength) / (1 - zoom.strength);
  const { x, y } = transformRect(layout.maskRect, camera);
  return findLongestWay(
    { move: motion.velocity, growth, center: zoom.center },
    { ...place, x: x + place.x, y: y + place.y },
  );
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
      const hidden = [
        (seen.y - position.y) / size.height,
        (position.x + size.width - seen.x - seen.width) / size.width,
        (position.y + size.height - seen.y - seen.height) / size.height,
        (seen.x - position.x) / size.width,
      ];
      const isCut = hidden.map((part) => part > 0);
      // One pixel more, because rounding could otherwise uncover a line of what is to be hidden.
      areaRef.current.style.inset = hidden
        .map((part, side) => (isCut[side] ? `calc(${100 * Math.min(part, 1)}% - 1px)` : '0'))
        .join(' ');
      const { scale } = state.camera;
      const toPx = (percent: number, length: number) => (percent / 100) * length * scale;
      const place = {
        x: toPx(position.x, width),
        y: toPx(position.y, height),
        width: toPx(size.width, width),
        height: toPx(size.height, height),
      };
      const smeared = findSmearedLength(state, place);
      areaRef.current.style.scale = `${1 + smeared.x / place.width} ${1 + smeared.y / place.height}`;
      const frame = { width: width * scale, height: height * scale, radius: cornerRadius * scale };
      const [left, top] = [3, 0].map((side) => (isCut[side] ? hidden[side]! : 0));
      const outline = {
        ...frame,
        x: -place.x - left! * place.width + (isCut[3] ? scale : 0),
        y: -place.y - top! * place.height + (isCut[0] ? scale : 0),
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
        borderRadius: isCut
          .map((isSideCut, side) => (isSideCut || isCut.at(side - 1) ? '0' : `${radius * scale}px`))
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
