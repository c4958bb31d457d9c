import {
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { useI18n } from '../../locales/i18n';
import { DEFAULT_BLUR_INTENSITY } from '../../project/annotationDefaults';
import type { AnnotationRegion } from '../../project/types';
import { annotationImageSource } from '../../scene/annotations/annotationImages';
import { annotationScale } from '../../scene/annotations/annotationPlacement';
import { drawAnnotationContent } from '../../scene/annotations/drawAnnotations';
import { enableHighQualitySmoothing } from '../../scene/frame/canvas';
import type { MaskRect, Size } from '../../scene/frame/frameLayout';
import { moveByKeys } from '../../ui/moveByKeys';
import { type AnnotationBox, type AnnotationGrip, moveAnnotation } from './moveAnnotation';
import { findSeenArea, type PreviewViewStore } from './previewView';

interface AnnotationOverlayBoxProps {
  annotation: AnnotationRegion;
  isSelected: boolean;
  /** The visible video in page pixels, without the camera. */
  video: MaskRect;
  /** How much the camera magnifies at most; the picture is drawn finely enough for it. */
  magnification: number;
  view: PreviewViewStore;
  /** Has the place of the video. */
  gripHost: HTMLElement | null;
  /** A press that moved nothing. */
  onClick(): void;
  /** Asked for with a double click. */
  onEdit(): void;
  /** Reported once, when the pointer lets go. */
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
  magnification,
  view,
  gripHost,
  onClick,
  onEdit,
  onChange,
}: AnnotationOverlayBoxProps) {
  const { t } = useI18n();
  const [moved, setMoved] = useState<AnnotationBox | null>(null);
  const gestureRef = useRef<Gesture | null>(null);
  const { position, size } = moved ?? annotation;

  const begin = (grip: AnnotationGrip) => (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0) return;
    event.stopPropagation();
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    gestureRef.current = { grip, startX: event.clientX, startY: event.clientY };
  };
  const move = (event: PointerEvent<HTMLDivElement>) => {
    const gesture = gestureRef.current;
    // The parent covers the video; on the screen it has the size that the camera gives it.
    const video = event.currentTarget.closest('[data-video]')?.getBoundingClientRect();
    if (!gesture || !isSelected || !video) return;
    const [dx, dy] = [event.clientX - gesture.startX, event.clientY - gesture.startY];
    if (!moved && Math.hypot(dx, dy) < CLICK_TOLERANCE_PX) return;
    const [dxPercent, dyPercent] = [(100 * dx) / video.width, (100 * dy) / video.height];
    setMoved(moveAnnotation(annotation, gesture.grip, dxPercent, dyPercent));
  };
  const end = () => {
    if (!gestureRef.current) return;
    gestureRef.current = null;
    if (moved) onChange(moved);
    else onClick();
    setMoved(null);
  };
  const cancel = () => {
    gestureRef.current = null;
    setMoved(null);
  };
  const isMoving = moved !== null;
  const cancelWithKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key === 'Escape') cancel();
  });
  useEffect(() => {
    if (!isMoving) return;
    const listen = (event: KeyboardEvent) => cancelWithKey(event);
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, [isMoving]);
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
    <div
      data-annotation={annotation.id}
      className={`pointer-events-auto absolute touch-none ${isSelected ? 'cursor-move' : ''}`}
      style={place}
      onPointerDown={begin('middle')}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={cancel}
      onDoubleClick={onEdit}
    >
      {annotation.type === 'blur' ? (
        <BlurredArea
          annotation={annotation}
          box={{ position, size }}
          drawingScale={annotationScale(video, annotation)}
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
              className="pointer-events-auto absolute inset-0 cursor-move touch-none rounded-[3px] border-2 border-accent bg-accent/5 shadow-[0_0_0_1px_rgb(0_0_0/0.25)]"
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

/** Ends where the preview ends: the dark editor around it would be blurred into the picture. */
function BlurredArea({
  annotation,
  box: { position, size },
  drawingScale,
  view,
}: Pick<AnnotationContentProps, 'annotation' | 'drawingScale'> & {
  box: AnnotationBox;
  view: PreviewViewStore;
}) {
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
        // A pixel more: it must not be rounded away over what is to be hidden.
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

interface AnnotationContentProps extends Size {
  annotation: AnnotationRegion;
  drawingScale: number;
  magnification: number;
}

function AnnotationContent(props: AnnotationContentProps) {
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

/** A number that grows whenever the page has loaded another font. */
function useFontCount(): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    const grow = () => setCount((current) => current + 1);
    document.fonts.addEventListener('loadingdone', grow);
    return () => document.fonts.removeEventListener('loadingdone', grow);
  }, []);
  return count;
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
  const wanted = magnification * (window.devicePixelRatio || 1);
  const fineness = Math.min(wanted, LARGEST_CANVAS_PX / Math.max(width, height, 1));

  // biome-ignore lint/correctness/useExhaustiveDependencies: text is drawn anew in a font that has come
  useEffect(() => {
    let isCurrent = true;
    const picture = new OffscreenCanvas(
      Math.max(1, Math.round(width * fineness)),
      Math.max(1, Math.round(height * fineness)),
    );
    const context = enableHighQualitySmoothing(picture.getContext('2d'));
    if (!context) return;
    const whole = { x: 0, y: 0, width: picture.width, height: picture.height };
    drawAnnotationContent(context, annotation, whole, drawingScale * fineness).then(() => {
      const canvas = canvasRef.current;
      if (!isCurrent || !canvas) return;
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
