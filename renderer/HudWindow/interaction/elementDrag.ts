import { type PointerEvent, type RefObject, useCallback, useEffect, useRef, useState } from 'react';

export interface Offset {
  x: number;
  y: number;
}

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;
type Viewport = { width: number; height: number };

/** What a drag needs to know from its press to its release. */
interface DragStart {
  pointerId: number;
  pointer: Offset;
  origin: Offset;
  box: Box;
  /** The pointer has moved far enough. */
  isDragging: boolean;
}

const windowSize = (): Viewport => ({ width: window.innerWidth, height: window.innerHeight });

const translation = ({ x, y }: Offset) => `translate3d(${x}px, ${y}px, 0)`;

const clamp = (value: number, max: number) => Math.min(Math.max(value, 0), Math.max(max, 0));

/** Follows the pointer as far as the whole element stays in view. */
export function dragOffset(start: DragStart, pointer: Offset, viewport: Viewport): Offset {
  const { box, origin } = start;
  const left = clamp(box.left + pointer.x - start.pointer.x, viewport.width - box.width);
  const top = clamp(box.top + pointer.y - start.pointer.y, viewport.height - box.height);
  return { x: origin.x + left - box.left, y: origin.y + top - box.top };
}

function correction(start: number, size: number, available: number): number {
  if (start < 0) return -start;
  return Math.min(0, available - start - size);
}

/** Brings back what has come to lie outside the window, by as much as it overshoots. */
export function clampOffsetIntoViewport(offset: Offset, box: Box, viewport: Viewport): Offset {
  const x = correction(box.left, box.width, viewport.width);
  const y = correction(box.top, box.height, viewport.height);
  return x === 0 && y === 0 ? offset : { x: offset.x + x, y: offset.y + y };
}

interface ElementDragOptions {
  /** Whose rectangle stays inside the window. */
  boxRef: RefObject<HTMLElement | null>;
  /** What is moved: the same element or one around it. */
  movedRef: RefObject<HTMLElement | null>;
  /** A press that moves less than this is a click. */
  thresholdPx?: number;
  onPress(): void;
  onRelease(wasDragged: boolean, pointer: Offset): void;
}

/** Lets the user move an element: one write of its transform a frame, one redraw at the end. */
export function useElementDrag(options: ElementDragOptions) {
  const { boxRef, movedRef, thresholdPx = 0, onPress, onRelease } = options;
  const [offset, setOffset] = useState<Offset>({ x: 0, y: 0 });
  const [isDragging, setDragging] = useState(false);
  const isDraggingRef = useRef(false);
  const startRef = useRef<DragStart | null>(null);
  const pointerRef = useRef<Offset | null>(null);
  const frameRef = useRef(0);

  const move = (to: Offset) => {
    if (movedRef.current) movedRef.current.style.transform = translation(to);
  };

  const forget = useCallback(() => {
    cancelAnimationFrame(frameRef.current);
    frameRef.current = 0;
    startRef.current = null;
    pointerRef.current = null;
    isDraggingRef.current = false;
  }, []);

  useEffect(() => forget, [forget]);

  function setActive(active: boolean) {
    isDraggingRef.current = active;
    setDragging(active);
  }

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return;
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    onPress();
    const box = boxRef.current?.getBoundingClientRect();
    if (!box) return;
    startRef.current = {
      pointerId: event.pointerId,
      pointer: { x: event.clientX, y: event.clientY },
      origin: offset,
      box,
      isDragging: thresholdPx === 0,
    };
    if (thresholdPx === 0) setActive(true);
  }

  function onPointerMove(event: PointerEvent<HTMLElement>) {
    const start = startRef.current;
    if (start?.pointerId !== event.pointerId) return;
    const pointer = { x: event.clientX, y: event.clientY };
    if (!start.isDragging) {
      const distance = Math.hypot(pointer.x - start.pointer.x, pointer.y - start.pointer.y);
      if (distance < thresholdPx) return;
      start.isDragging = true;
      setActive(true);
    }
    pointerRef.current = pointer;
    frameRef.current ||= requestAnimationFrame(() => {
      frameRef.current = 0;
      if (pointerRef.current) move(dragOffset(start, pointerRef.current, windowSize()));
    });
  }

  function onPointerUp(event: PointerEvent<HTMLElement>) {
    const start = startRef.current;
    if (start?.pointerId !== event.pointerId) return;
    const pointer = { x: event.clientX, y: event.clientY };
    const target = pointerRef.current ?? pointer;
    forget();
    setDragging(false);
    if (start.isDragging) {
      const end = dragOffset(start, target, windowSize());
      move(end);
      setOffset(end);
    }
    if (event.currentTarget.hasPointerCapture(event.pointerId)) {
      event.currentTarget.releasePointerCapture(event.pointerId);
    }
    onRelease(start.isDragging, pointer);
  }

  return {
    /** For the element that is moved. */
    style: { transform: translation(offset) },
    setOffset,
    forget,
    isDragging,
    isDraggingRef,
    startRef,
    handlers: {
      onPointerDown,
      onPointerMove,
      onPointerUp,
      onPointerCancel: onPointerUp,
    },
  };
}
