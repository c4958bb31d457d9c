/*
 * Connects the general element drag to the launch bar and to the window's mouse handling. A press
 * makes the window take the mouse, and a release outside the HUD lets it through again. Between
 * drags, a change in the size of the bar or the window shifts the stored offset so that the bar
 * stays in view.
 */
import { type RefObject, useEffect, useRef } from 'react';
import { findBridge } from '../../../bridge/page';
import { clampOffsetIntoViewport, type Offset, useElementDrag } from './elementDrag';

interface HudElements {
  /** Holds the bar and the webcam preview. */
  hudContentRef: RefObject<HTMLElement | null>;
  hudBarRef: RefObject<HTMLElement | null>;
  recordingWebcamPreviewContainerRef: RefObject<HTMLElement | null>;
}

/** Whether the point lies in the rectangle around all the elements. */
function isInsideUnion(point: Offset, elements: (HTMLElement | null)[]): boolean {
  // Missing elements drop out. With none left, Math.min gives Infinity and Math.max -Infinity, so
  // the answer is false.
  const boxes = elements.flatMap((element) => element?.getBoundingClientRect() ?? []);
  return (
    point.x >= Math.min(...boxes.map(({ left }) => left)) &&
    point.x <= Math.max(...boxes.map(({ right }) => right)) &&
    point.y >= Math.min(...boxes.map(({ top }) => top)) &&
    point.y <= Math.max(...boxes.map(({ bottom }) => bottom))
  );
}

/** Moves the launch bar inside its window, which covers the whole work area. */
export function useHudBarDrag(elements: HudElements) {
  const { hudContentRef, hudBarRef, recordingWebcamPreviewContainerRef } = elements;
  const hudBarTransformRef = useRef<HTMLDivElement>(null);
  const { style, setOffset, isDragging, isDraggingRef, handlers } = useElementDrag({
    boxRef: hudBarRef,
    movedRef: hudBarTransformRef,
    onPress: () => findBridge().hudOverlaySetIgnoreMouse?.(false),
    onRelease(_, pointer) {
      const parts = [hudContentRef, hudBarRef, recordingWebcamPreviewContainerRef];
      // Gaps between the elements count as inside, because one rectangle spans them all.
      const isOverHud = isInsideUnion(
        pointer,
        parts.map((ref) => ref.current),
      );
      if (!isOverHud) findBridge().hudOverlaySetIgnoreMouse?.(true);
    },
  });

  useEffect(() => {
    const keepInView = () => {
      const box = hudBarRef.current?.getBoundingClientRect();
      // During a drag the transform is written straight to the element, and the stored offset is
      // still the one from before the press, so correcting it would mix two positions.
      if (!box || isDraggingRef.current) return;
      const viewport = { width: window.innerWidth, height: window.innerHeight };
      // The box is measured with the current offset applied, so the overshoot is added to it: a
      // left edge at -30 raises x by 30. A bar that fits gets the same offset object back, and
      // React keeps the state.
      setOffset((offset) => clampOffsetIntoViewport(offset, box, viewport));
    };
    const observer = new ResizeObserver(keepInView);
    if (hudBarRef.current) observer.observe(hudBarRef.current);
    window.addEventListener('resize', keepInView);
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', keepInView);
    };
  }, [hudBarRef, isDraggingRef, setOffset]);

  return {
    hudBarTransformRef,
    hudBarTransform: style,
    isHudDragging: isDragging,
    isHudDraggingRef: isDraggingRef,
    gripHandlers: handlers,
  };
}
