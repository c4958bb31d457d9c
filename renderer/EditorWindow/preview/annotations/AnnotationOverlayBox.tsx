import { type MouseEvent, type PointerEvent, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useI18n } from '../../../locales/i18n';
import type { AnnotationRegion } from '../../../project/types';
import { annotationScale } from '../../../scene/annotations/annotationPlacement';
import type { MaskRect } from '../../../scene/frame/frameLayout';
import { moveByKeys } from '../../../ui/moveByKeys';
import { useDrag } from '../../../ui/useDrag';
import type { PreviewViewStore } from '../previewView';
import { AnnotationContent } from './AnnotationContent';
import { BlurredArea } from './BlurredArea';
import { type AnnotationBox, type AnnotationGrip, moveAnnotation } from './moveAnnotation';

interface AnnotationOverlayBoxProps {
  annotation: AnnotationRegion;
  isSelected: boolean;
  /** The visible video in page pixels, without the camera. */
  video: MaskRect;
  /** Of the video. */
  cornerRadius: number;
  /** How much the camera magnifies at most; the picture is drawn finely enough for it. */
  magnification: number;
  view: PreviewViewStore;
  /** The element for the grips, which has the place of the video. */
  gripHost: HTMLElement | null;
  /** Not called for a grip, nor at the end of a drag. */
  onClick(event: MouseEvent): void;
  /** Called once, when the pointer is released. */
  onChange(box: AnnotationBox): void;
}

interface Gesture {
  grip: AnnotationGrip;
  startX: number;
  startY: number;
}

const CORNERS = {
  'top-left': 'top-0 left-0 cursor-nwse-resize',
  'top-right': 'top-0 left-full cursor-nesw-resize',
  'bottom-left': 'top-full left-0 cursor-nesw-resize',
  'bottom-right': 'top-full left-full cursor-nwse-resize',
} as const satisfies Partial<Record<AnnotationGrip, string>>;

/** When the pointer moves less than this, the press counts as a click. */
const CLICK_TOLERANCE_PX = 3;

export function AnnotationOverlayBox({
  annotation,
  isSelected,
  video,
  cornerRadius,
  magnification,
  view,
  gripHost,
  onClick,
  onChange,
}: AnnotationOverlayBoxProps) {
  const { t } = useI18n();
  const [moved, setMoved] = useState<AnnotationBox | null>(null);
  const drag = useDrag<Gesture>();
  /** To the browser, the end of a drag is a click, too. */
  const isClick = useRef(false);
  const { position, size } = moved ?? annotation;

  const begin = (grip: AnnotationGrip) => (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0) return;
    event.stopPropagation();
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.begin({ grip, startX: event.clientX, startY: event.clientY }, () => setMoved(null));
  };
  const move = (event: PointerEvent<HTMLDivElement>) => {
    const gesture = drag.getStart();
    // The parent covers the video; on the screen it has the size that the camera gives it.
    const video = event.currentTarget.closest('[data-video]')?.getBoundingClientRect();
    if (!gesture || !isSelected || !video) return;
    const [dx, dy] = [event.clientX - gesture.startX, event.clientY - gesture.startY];
    if (!moved && Math.hypot(dx, dy) < CLICK_TOLERANCE_PX) return;
    const [dxPercent, dyPercent] = [(100 * dx) / video.width, (100 * dy) / video.height];
    setMoved(moveAnnotation(annotation, gesture.grip, dxPercent, dyPercent));
  };
  const end = () => {
    const gesture = drag.getStart();
    if (!gesture) return;
    drag.end();
    if (moved) onChange(moved);
    isClick.current = !moved && gesture.grip === 'middle';
    setMoved(null);
  };
  const cancel = () => {
    drag.end();
    setMoved(null);
  };
  /** Each grip is a slider, so that the arrow keys can move it. */
  const gripProps = (grip: AnnotationGrip, name: string, x: number, y: number) => ({
    role: 'slider',
    tabIndex: 0,
    'aria-label': `${t('timeline.annotation.label')}: ${name}`,
    'aria-valuenow': Math.round(x),
    'aria-valuetext': `${Math.round(x)}%, ${Math.round(y)}%`,
    onKeyDown: moveByKeys((dx, dy) =>
      onChange(moveAnnotation(annotation, grip, 100 * dx, 100 * dy)),
    ),
  });
  const place = {
    left: `${position.x}%`,
    top: `${position.y}%`,
    width: `${size.width}%`,
    height: `${size.height}%`,
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: with keys it is chosen on the timeline and edited in its panel
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same
    <div
      data-annotation={annotation.id}
      className={`pointer-events-auto absolute touch-none ${isSelected ? 'cursor-move' : ''}`}
      style={place}
      onPointerDown={begin('middle')}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={cancel}
      onClick={(event) => isClick.current && onClick(event)}
    >
      {annotation.type === 'blur' ? (
        <BlurredArea
          annotation={annotation}
          box={{ position, size }}
          drawingScale={annotationScale(video, annotation)}
          video={video}
          cornerRadius={cornerRadius}
          view={view}
        />
      ) : (
        <AnnotationContent
          annotation={annotation}
          width={(size.width / 100) * video.width}
          height={(size.height / 100) * video.height}
          drawingScale={annotationScale(video, annotation)}
          magnification={magnification}
        />
      )}
      {isSelected &&
        gripHost &&
        // Drawn elsewhere in the page, but React passes its events on to this component.
        createPortal(
          <div className="absolute" style={place}>
            <div
              {...gripProps('middle', t('settings.effects.webcamPosition'), position.x, position.y)}
              // This frame can be grabbed also where other annotations lie over the selected one.
              className="pointer-events-auto absolute inset-0 cursor-move touch-none rounded-[3px] border-2 border-accent bg-accent/5 ring-1 ring-accent/50"
            />
            {Object.entries(CORNERS).map(([corner, cornerPlace]) => (
              <div
                key={corner}
                {...(corner === 'bottom-right' &&
                  gripProps(corner, t('editor.annotations.size'), size.width, size.height))}
                className={`pointer-events-auto absolute grid size-6 -translate-1/2 touch-none place-items-center rounded-full before:size-3 before:rounded-full before:border-2 before:border-accent before:bg-white before:shadow-[0_1px_3px_rgb(0_0_0/0.4)] ${cornerPlace}`}
                onPointerDown={begin(corner as AnnotationGrip)}
              />
            ))}
          </div>,
          gripHost,
        )}
    </div>
  );
}
