import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { createPortal, flushSync } from 'react-dom';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/shallow';
import type { ByPassage } from '../../../mediaTiming/film';
import type { AnnotationPosition, AnnotationRegion, AnnotationSize } from '../../../project/types';
import { activeAnnotationsAt } from '../../../scene/annotations/annotationPlacement';
import type { SceneLayout } from '../../../scene/frame/frameLayout';
import { cornerRadiusFromPercent } from '../../../scene/frame/squircle';
import { CameraFollower } from '../CameraFollower';
import type { PreviewViewStore } from '../previewView';
import { AnnotationOverlayBox } from './AnnotationOverlayBox';

interface AnnotationLayerProps {
  /** The time projection's `effectiveAnnotationRegions`. */
  annotations: ByPassage<AnnotationRegion>;
  selectedId: string | null;
  layout: SceneLayout;
  /** Of the video's corners, in percent. */
  borderRadius: number;
  view: PreviewViewStore;
  /**
   * The layer for the grips of the selected annotation, above everything that covers annotations.
   */
  gripLayer: HTMLElement | null;
  onSelect(id: string): void;
  /** The selected one's text is to be changed. */
  onEdit(): void;
  /** The time has moved on: the selected annotation is no longer on the screen. */
  onSelectedGone?(): void;
  onPositionChange(id: string, position: AnnotationPosition): void;
  onSizeChange(id: string, size: AnnotationSize): void;
}

/** From the uppermost down. */
const listAnnotationsAt = ({ clientX, clientY }: MouseEvent): string[] =>
  document
    .elementsFromPoint(clientX, clientY)
    .flatMap((element) => (element as HTMLElement).dataset.annotation ?? []);

/** The annotations over the picture, where they are selected, moved and resized. */
export function AnnotationLayer({
  annotations,
  selectedId,
  layout,
  borderRadius,
  view,
  gripLayer,
  onSelect,
  onEdit,
  onSelectedGone,
  onPositionChange,
  onSizeChange,
}: AnnotationLayerProps) {
  const active = useStore(
    view,
    useShallow((state) =>
      activeAnnotationsAt(annotations[state.passage] ?? [], state.currentTimeMs),
    ),
  );
  const [gripHost, setGripHost] = useState<HTMLElement | null>(null);
  const magnification = useStore(view, (state) => Math.ceil(state.camera.scale - 0.01));

  const isSelectionGone =
    annotations.flat().some(({ id }) => id === selectedId) &&
    !active.some(({ id }) => id === selectedId);
  useEffect(() => {
    if (isSelectionGone) onSelectedGone?.();
  }, [isSelectionGone, onSelectedGone]);

  const firstClicked = useRef<string | null>(null);
  /** Clicking again goes through the annotations under the pointer; a double click edits the one it began on. */
  const click = (id: string, event: MouseEvent) => {
    if (event.detail > 1) {
      flushSync(() => onSelect(firstClicked.current ?? id));
      onEdit();
      return;
    }
    firstClicked.current = id;
    const below = listAnnotationsAt(event);
    onSelect(id === selectedId ? (below[below.indexOf(id) + 1] ?? below[0] ?? id) : id);
  };

  const { x, y, width, height } = layout.maskRect;
  const place = { left: x, top: y, width, height };
  return (
    <>
      <CameraFollower view={view}>
        <div data-video className="absolute" style={place}>
          {active.map((annotation) => (
            <AnnotationOverlayBox
              key={annotation.id}
              annotation={annotation}
              isSelected={annotation.id === selectedId}
              video={layout.maskRect}
              cornerRadius={cornerRadiusFromPercent(width, height, borderRadius)}
              magnification={magnification}
              view={view}
              gripHost={gripHost}
              onClick={(event) => click(annotation.id, event)}
              onChange={({ position, size }) => {
                onPositionChange(annotation.id, position);
                if (size !== annotation.size) onSizeChange(annotation.id, size);
              }}
            />
          ))}
        </div>
      </CameraFollower>
      {gripLayer &&
        createPortal(
          <CameraFollower view={view}>
            <div ref={setGripHost} className="absolute" style={place} />
          </CameraFollower>,
          gripLayer,
        )}
    </>
  );
}
